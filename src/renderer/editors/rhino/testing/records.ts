import type {
  RhinoCatalog,
  RhinoLayer,
  RhinoObject,
  RhinoPackage,
} from '../../../../shared/cad/rhino/document';
import type { RhinoLiveState, RhinoPatch } from '../../../../shared/cad/rhino/link';

export const PATH = '/House.3dm';

export const rhinoObject = (id: string, changes: Partial<RhinoObject> = {}): RhinoObject => ({
  id,
  type: 'Brep',
  description: 'closed polysurface',
  name: '',
  layer: 'walls',
  layer_path: 'Walls',
  color: [0, 0, 0],
  color_source: 'ColorFromLayer',
  material_index: -1,
  material_source: 'layer',
  hidden: false,
  locked: false,
  groups: [],
  geometry_crc: 0,
  attributes_crc: 0,
  block: null,
  bounds: null,
  user_text: {},
  ...changes,
});

export const rhinoLayer = (id: string, changes: Partial<RhinoLayer> = {}): RhinoLayer => ({
  id,
  index: 0,
  name: id,
  path: id,
  parent: null,
  color: [0, 0, 0],
  visible: true,
  locked: false,
  current: false,
  ...changes,
});

export const rhinoCatalog = (changes: Partial<RhinoCatalog> = {}): RhinoCatalog => ({
  document: null,
  path: PATH,
  title: 'House',
  revision: null,
  counter: 0,
  session: null,
  units: 'Meters',
  unit_scale_m: 1,
  tolerance: 0.001,
  angle_tolerance_deg: 1,
  layers: [rhinoLayer('walls')],
  materials: [],
  blocks: [],
  groups: [],
  named_views: [],
  views: [],
  display_modes: [],
  ...changes,
});

export const rhinoPackage = (
  tier: RhinoPackage['tier'],
  objects: readonly RhinoObject[],
  counter = 0,
): RhinoPackage => ({
  tier,
  revision: tier === 'live' ? `one.${counter}` : null,
  catalog: rhinoCatalog({ counter }),
  objects,
});

export const rhinoLive = (changes: Partial<RhinoLiveState> = {}): RhinoLiveState => ({
  path: PATH,
  state: 'live',
  message: 'Following Rhino',
  port: 48910,
  serial: 1,
  session: 'one',
  revision: 'one.1.a',
  patchedTo: 'one.1',
  counter: 1,
  agentBusy: false,
  modified: false,
  savedTo: 'one.1',
  command: null,
  busy: false,
  outdated: false,
  ...changes,
});

export const rhinoPatch = (changes: Partial<RhinoPatch> = {}): RhinoPatch => ({
  path: PATH,
  objects: [],
  removed: [],
  reach: { from: 'one.1', to: 'one.2' },
  has3d: false,
  ...changes,
});
