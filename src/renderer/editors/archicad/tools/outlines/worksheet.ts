import { EMPTY_BOUNDS, extendBounds } from '../../../../../shared/geometry/bounds';
import { filledText, flag, number } from '../../../../../shared/read';
import { nextElementName } from '../../../../plans/rooms/nextElementName';
import { WorksheetToolIcon } from '../../chrome/icons/tools';
import type { ArchicadToolContext } from '../../editorTypes';
import { noPluginCommandText } from '../../fields/choices';
import { centreOf } from '../../geometry/outlines';
import { roundPoint } from '../../geometry/points';
import { drawingScale } from '../../store/readers';
import {
  isWorksheetIdTaken,
  nextWorksheetId,
  uniqueWorksheetId,
  worksheetIdTakenText,
} from '../../views/worksheetIds';
import { layerAndFavorite, polygonPayload } from '../creating/payloads';
import { drawTool } from '../drawTool';
import { LAYER_SETTING, toolSetting } from '../settings/toolSettings';
import { POLYLINE_METHODS } from './methods';
import { type OutlineKind, outlineTool } from './outlineTool';

const MARKER_MM = 3;
const USUAL_NAME = 'Worksheet';

export const worksheetTool = drawTool({
  tool: 'worksheet',
  label: 'Worksheet',
  draws: {
    icon: WorksheetToolIcon,
    kind: 'Worksheet',
    defaultsType: null,
    methods: POLYLINE_METHODS,
    defaultMethod: 'rectangle',
    worksheets: 'Worksheet: Dolva places worksheet markers on floor plans only for now.',
    settings: [
      LAYER_SETTING,
      toolSetting('text', 'referenceId', 'ID', {
        info: true,
        unset: ({ databases = [] }) => nextWorksheetId(databases),
      }),
      toolSetting('text', 'worksheetName', 'Name', { info: true, unset: () => USUAL_NAME }),
      toolSetting('select', 'markerType', 'Marker Type', {
        info: true,
        options: () => [
          { value: 'viewpoint', label: 'Create new worksheet viewpoint' },
          ...['Place linked marker', 'Place unlinked marker'].map((label) => ({
            value: label,
            label,
            disabled: true,
            title: noPluginCommandText(label),
          })),
        ],
      }),
      toolSetting('angle', 'angle', 'Marker Angle'),
      toolSetting('bool', 'isHorizontalMarker', 'Fixed Angle to Screen'),
    ],
  },
  create: outlineTool(marksWorksheets),
});

/** Every worksheet needs an ID of its own. This includes worksheets that Archicad is still creating. */
function marksWorksheets(context: ArchicadToolContext): OutlineKind {
  const { store } = context;
  const reserved = new Set<string>();
  /** Maps each ID chosen by the user to the one that was suggested after it. */
  const following = new Map<string, string>();
  const databases = () => store.getState().plan?.databases ?? [];
  const chosenId = () => filledText(context.settings().values.referenceId)?.trim() || undefined;

  function setChosenId(referenceId: string): void {
    const { method, values } = context.settings();
    store.getState().setDrawSettings('worksheet', { method, values: { ...values, referenceId } });
  }

  return {
    noun: 'worksheet',
    label: 'Worksheet',
    curves: true,
    isDashed: true,
    markPrompt: 'Enter Anchor Point of Worksheet.',
    prompt(method, points) {
      if (method !== 'rectangle') return undefined;
      return points === 0
        ? 'Enter First Corner of Rectangle Worksheet Polygon.'
        : 'Complete Rectangle Worksheet Polygon.';
    },
    refuse() {
      const id = chosenId();
      return id && isWorksheetIdTaken(databases(), id, [...reserved]) ? worksheetIdTakenText(id) : null;
    },
    payload(payload, { points, arcs, mark }) {
      const { story, values } = payload;
      const chosen = chosenId();
      const referenceId = chosen ?? nextWorksheetId(databases(), [...reserved]);
      reserved.add(referenceId);
      if (chosen) {
        const next = uniqueWorksheetId(databases(), nextElementName(chosen), [...reserved]);
        following.set(chosen, next);
        setChosenId(next);
      }
      return {
        position: roundPoint(centreOf(extendBounds(EMPTY_BOUNDS, points))),
        markerPosition: mark && roundPoint(mark),
        ...polygonPayload(points, arcs),
        floorIndex: story.index,
        name: filledText(values.worksheetName) ?? USUAL_NAME,
        referenceId,
        angle: number(values.angle),
        isHorizontalMarker: flag(values.isHorizontalMarker),
        ...layerAndFavorite(payload),
      };
    },
    made(status, { referenceId }) {
      if (typeof referenceId !== 'string') return;
      if (status !== 'failed') {
        store
          .getState()
          .setCanvasNotice(
            `Worksheet ${referenceId} starts empty: the Archicad plugin cannot copy the source into it.`,
          );
        return;
      }
      reserved.delete(referenceId);
      if (following.has(referenceId) && chosenId() === following.get(referenceId)) setChosenId(referenceId);
    },
    extras: ({ mark }) =>
      mark ? [{ kind: 'circle', center: mark, r: (MARKER_MM * drawingScale(store.getState())) / 1000 }] : [],
  };
}
