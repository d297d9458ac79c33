import type { RhinoColor, RhinoLayer, RhinoObjectDetails, RhinoPoint } from '../../shared/cad/rhino/document';
import type { RhinoPanels } from '../../shared/cad/rhino/panels';
import type { Matrix } from './matrix';
import type { Shape } from './shapes';

export type Attributes = RhinoObjectDetails['attributes'];

/** An object of the document. */
export interface Thing {
  readonly id: string;
  readonly shape: Shape;
  readonly name: string;
  /** Id of the layer. */
  readonly layer: string;
  readonly hidden: boolean;
  readonly locked: boolean;
  readonly groups: readonly number[];
  readonly userText: Readonly<Record<string, string>>;
  readonly attributes: Attributes;
}

export type Layer = Omit<RhinoLayer, 'index' | 'path' | 'current'>;

export interface Block {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  readonly shapes: readonly Shape[];
}

export interface Material {
  readonly id: string;
  readonly name: string;
  readonly type: string;
  readonly color: RhinoColor;
  readonly transparency: number;
}

/** All contents of a document that undo restores. A state is never modified, only replaced. */
export interface State {
  /** The unit of all lengths, with its length in metres. */
  readonly units: { readonly name: string; readonly scale: number };
  readonly objects: ReadonlyMap<string, Thing>;
  readonly layers: readonly Layer[];
  readonly currentLayer: string;
  readonly blocks: readonly Block[];
  readonly materials: readonly Material[];
  readonly linetypes: readonly { readonly name: string; readonly pattern: string }[];
  readonly currentLinetype: number;
  readonly views: readonly Omit<RhinoPanels['named_views'][number], 'index'>[];
  readonly planes: readonly Omit<RhinoPanels['named_cplanes'][number], 'index'>[];
  readonly positions: readonly {
    readonly id: string;
    readonly name: string;
    readonly places: Readonly<Record<string, Matrix>>;
  }[];
  readonly layerStates: readonly {
    readonly name: string;
    readonly layers: readonly Pick<Layer, 'id' | 'visible' | 'locked'>[];
  }[];
  /** Data of the panels that only show settings. */
  readonly settings: Pick<
    RhinoPanels,
    'notes' | 'document_text' | 'lights' | 'layouts' | 'sun' | 'ground_plane' | 'safe_frame' | 'focal_blur'
  >;
}

export const plainAttributes: Attributes = {
  color_source: 'layer',
  object_color: [0, 0, 0],
  display_mode: null,
  linetype_source: 'layer',
  linetype: -1,
  linetype_scale: 1,
  plot_color_source: 'display',
  plot_color: [0, 0, 0],
  plot_weight_source: 'layer',
  plot_weight: 0,
  section_source: 'layer',
  url: '',
  custom_mesh: false,
  casts_shadows: true,
  receives_shadows: true,
  wire_density: 1,
  material_source: 'layer',
  render_material: null,
  layer_material_name: null,
};

const ORIGIN: RhinoPoint = [0, 0, 0];

export const emptyState: State = {
  units: { name: 'Millimeters', scale: 0.001 },
  objects: new Map(),
  layers: [],
  currentLayer: '',
  blocks: [],
  materials: [],
  linetypes: [],
  currentLinetype: -1,
  positions: [],
  layerStates: [],
  views: [
    { name: 'South East', parallel: false, lens_mm: 50, camera: [24_000, -18_000, 14_000], target: ORIGIN },
    { name: 'Roof Plan', parallel: true, lens_mm: 50, camera: [0, 0, 50_000], target: ORIGIN },
  ],
  planes: [{ name: 'Upper Floor', origin: [0, 0, 2900] }],
  settings: {
    notes: { text: 'Checked by the structural engineer.', locked: false },
    document_text: [{ key: 'Project', value: 'House' }],
    layouts: [{ id: 'a3', name: 'Floor Plans', width: 420, height: 297 }],
    lights: [
      { id: 'terrace', name: 'Terrace', style: 'Point', enabled: true, intensity: 1, color: [255, 244, 214] },
    ],
    sun: {
      enabled: true,
      manual: false,
      intensity: 1,
      azimuth: 180,
      altitude: 45,
      latitude: 47.3769,
      longitude: 8.5417,
      north: 90,
    },
    ground_plane: {
      enabled: false,
      auto_altitude: true,
      altitude: 0,
      shadow_only: false,
      show_underside: false,
    },
    safe_frame: {
      enabled: false,
      perspective_only: true,
      live: true,
      fields: false,
      action: true,
      action_x: 0.9,
      action_y: 0.9,
      action_linked: true,
      title: true,
      title_x: 0.8,
      title_y: 0.8,
      title_linked: true,
    },
    focal_blur: { view: 'Perspective', on: false, distance: 10_000, aperture: 8, samples: 8, jitter: 0.1 },
  },
};
