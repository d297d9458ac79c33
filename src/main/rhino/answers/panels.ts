import type { RhinoColor, RhinoPoint } from '../../../shared/cad/rhino/document';
import type { RhinoOpsResult } from '../../../shared/cad/rhino/operations';
import type { RhinoPanelData, RhinoPanelName, RhinoPanels } from '../../../shared/cad/rhino/panels';
import { fieldsOf, flag, listOf, number, or, type Read, recordOf, text } from '../../../shared/read';
import { rhinoPointOf } from './document';

const name = or(text, '');
const amount = or(number, 0);
const isOn = or(flag, false);
const point: Read<RhinoPoint | RhinoColor> = rhinoPointOf;

/** Reads the data of each panel. Entries without an id, index or key are left out. */
const READERS: { readonly [Name in RhinoPanelName]: Read<RhinoPanels[Name]> } = {
  named_views: listOf(
    recordOf({ index: number, name, parallel: isOn, lens_mm: or(number, 50), camera: point, target: point }),
  ),
  named_cplanes: listOf(recordOf({ index: number, name, origin: point })),
  named_positions: listOf(recordOf({ id: text, name, objects: amount })),
  layer_states: listOf(text),
  linetypes: listOf(recordOf({ index: number, name, pattern: name, current: isOn })),
  materials: listOf(recordOf({ id: text, name, color: point, type: name })),
  blocks: listOf(recordOf({ id: text, name, instances: amount })),
  layouts: listOf(recordOf({ id: text, name, width: amount, height: amount })),
  // There is no default for unreadable notes: an empty text would later be saved over them.
  notes: recordOf({ text, locked: isOn }),
  document_text: listOf(recordOf({ key: text, value: name })),
  history: text,
  lights: listOf(
    recordOf({ id: text, name, style: name, enabled: isOn, intensity: or(number, 1), color: point }),
  ),
  sun: recordOf({
    enabled: isOn,
    manual: isOn,
    intensity: or(number, 1),
    azimuth: amount,
    altitude: amount,
    latitude: amount,
    longitude: amount,
    north: amount,
  }),
  ground_plane: recordOf({
    enabled: isOn,
    auto_altitude: isOn,
    altitude: amount,
    shadow_only: isOn,
    show_underside: isOn,
  }),
  safe_frame: recordOf({
    enabled: isOn,
    perspective_only: isOn,
    live: isOn,
    action: isOn,
    action_x: amount,
    action_y: amount,
    action_linked: isOn,
    title: isOn,
    title_x: amount,
    title_y: amount,
    title_linked: isOn,
    fields: isOn,
  }),
  focal_blur: recordOf({
    view: name,
    on: isOn,
    distance: amount,
    aperture: amount,
    samples: amount,
    jitter: amount,
  }),
};

/** Returns the response about a panel with data that is safe to draw. */
export function withPanelData(
  answer: RhinoOpsResult,
  panel: RhinoPanelName,
): RhinoOpsResult<{ readonly data?: RhinoPanelData }> {
  if (answer.status !== 'ok') return answer;
  const { data } = fieldsOf(answer.result);
  const read = Object.hasOwn(READERS, panel) ? READERS[panel](data) : undefined;
  return { status: 'ok', result: read === undefined ? {} : { data: read } };
}
