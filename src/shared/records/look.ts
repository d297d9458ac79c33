/*
 * Requests of the agent to see a model or drawings, and the results. Lengths are in metres, with x to the
 * east, y to the north and z up, unless a field says otherwise.
 */

export const LOOK_VIEWS = ['3d', 'plan', 'elevation', 'section', 'drawing'] as const;
export type LookView = (typeof LOOK_VIEWS)[number];

export const LOOK_STYLES = ['shaded', 'by_type', 'xray', 'wireframe'] as const;
export type LookStyle = (typeof LOOK_STYLES)[number];

export const LOOK_SIDES = ['north', 'south', 'east', 'west'] as const;
export type LookSide = (typeof LOOK_SIDES)[number];

export const LOOK_LIMITS = {
  maxShots: 6,
  defaultWidth: 1024,
  minWidth: 512,
  maxWidth: 1600,
  /** Height divided by width. */
  aspect: 0.75,
  defaultLabels: 30,
  maxLabels: 80,
  defaultCutHeight: 1.2,
  maxIds: 200,
} as const;

export interface CameraPreset {
  /** Angle from east towards north, in degrees. */
  readonly azimuth: number;
  /** Angle above the horizon, in degrees. */
  readonly elevation: number;
  readonly label: string;
}

/** Positions of the camera, as seen from the model. */
export const CAMERA_PRESETS = {
  iso_ne: { azimuth: 45, elevation: 30, label: 'from north-east' },
  iso_nw: { azimuth: 135, elevation: 30, label: 'from north-west' },
  iso_se: { azimuth: 315, elevation: 30, label: 'from south-east' },
  iso_sw: { azimuth: 225, elevation: 30, label: 'from south-west' },
  north: { azimuth: 90, elevation: 12, label: 'from north' },
  south: { azimuth: 270, elevation: 12, label: 'from south' },
  east: { azimuth: 0, elevation: 12, label: 'from east' },
  west: { azimuth: 180, elevation: 12, label: 'from west' },
  top: { azimuth: 270, elevation: 89, label: 'from above' },
} as const satisfies Readonly<Record<string, CameraPreset>>;
export type CameraPresetName = keyof typeof CAMERA_PRESETS;

export type Point3 = readonly [x: number, y: number, z: number];

export interface ShotCamera {
  readonly preset?: CameraPresetName;
  /** Angle in degrees that is added to the preset's azimuth. */
  readonly orbit?: number;
  /** Angle in degrees that replaces the preset's elevation. */
  readonly tilt?: number;
  readonly zoom?: number;
  /** `position` and `look_at` are given together or not at all. */
  readonly position?: Point3;
  readonly look_at?: Point3;
}

/** A vertical cut. Only one of `x` and `y` may be given. */
export interface ShotSection {
  readonly x?: number;
  readonly y?: number;
  readonly look?: LookSide;
}

/** Description of one requested image. */
export interface LookShot {
  readonly view: LookView;
  readonly camera?: ShotCamera;
  /** Index in the list of drawings, or the drawing's id, reference or name. */
  readonly drawing?: string | number;
  /**
   * Centre of the enlarged area: in the drawing's own coordinates, or in fractions of its size if the drawing
   * is an image.
   */
  readonly center?: readonly [x: number, y: number];
  /** Magnification of a drawing. */
  readonly zoom?: number;
  /** Name or index of a storey. */
  readonly level?: string | number;
  /** Height of the cut above the level, in metres. */
  readonly cut_height?: number;
  readonly side?: LookSide;
  readonly section?: ShotSection;
  /** Element ids or types. `show_only` and `hide` take the same. */
  readonly focus?: readonly string[];
  readonly show_only?: readonly string[];
  readonly hide?: readonly string[];
  /** All minima, followed by all maxima: four numbers for a rectangle, six for a box. */
  readonly area?: readonly number[];
  readonly style?: LookStyle;
  readonly labels?: boolean;
  readonly max_labels?: number;
}

export interface LookRequest {
  readonly id: string;
  /** Absolute path of the model or drawing. */
  readonly path: string;
  /** Whether to prepare the model again even if it is cached. */
  readonly refresh: boolean;
  /** Width of each image in pixels. */
  readonly width: number;
  readonly height: number;
  readonly shots: readonly LookShot[];
}

export type LookResult =
  | {
      readonly id: string;
      readonly ok: true;
      readonly model?: ModelSummary;
      readonly drawings?: DrawingsSummary;
      /** One result for each requested shot, in the same order. */
      readonly shots: readonly ShotResult[];
    }
  | { readonly id: string; readonly ok: false; readonly error: string };

export type CountsByType = Readonly<Record<string, number>>;

export interface ModelSummary {
  readonly path: string;
  /** File that was actually loaded. */
  readonly source_path: string;
  readonly source?: unknown;
  readonly app?: string;
  readonly approximate?: true;
  /** Description of the coordinate system, in words. */
  readonly frame: string;
  /** Coordinates in the project, such as those of the model index, of the zero point of all others here. */
  readonly frame_origin?: Point3;
  /** Says where north lies if it isn't in the direction of y. */
  readonly north?: string;
  readonly bounds: { readonly min: Point3; readonly max: Point3 };
  /** Names the elements that lie so far from the rest that the bounds leave them out. */
  readonly bounds_note?: string;
  readonly levels: readonly { readonly index: number; readonly name: string; readonly elevation: number }[];
  /** Says which storeys of the file are missing in the list, and whether the levels are guessed. */
  readonly levels_note?: string;
  readonly element_count: number;
  /** Also counts rooms and elements that aren't drawn. Their keys give the reason. */
  readonly types: CountsByType;
  readonly warnings: readonly string[];
}

export interface ListedDrawing {
  readonly id: string;
  readonly kind: string;
  readonly name: string;
  readonly level?: string;
  /** Reference of a view, or the number of its sheet. */
  readonly ref?: string;
  /** Individual elements can be identified in vector drawings only. */
  readonly drawn: 'vector' | 'picture';
}

export interface DrawingsSummary {
  readonly app: string;
  readonly drawings: readonly ListedDrawing[];
  /** Number of pages of a PDF, which are named 1, 2 and so on. */
  readonly page_count?: number;
  readonly types?: CountsByType;
  readonly warnings: readonly string[];
}

export interface LegendEntry {
  readonly type: string;
  /** CSS colour. */
  readonly color: string;
}

/** An element that is tagged with a number in the image. */
export interface ShotElement {
  readonly tag: number;
  readonly id: string;
  readonly name?: string;
  readonly type?: string;
  readonly level?: string;
  /** Archicad's id of an element in a 3D model. */
  readonly guid?: string;
  /** Percentage of the image that shows the element. */
  readonly share: number;
  /** Pixel that lies on the element. */
  readonly at: readonly [x: number, y: number];
  readonly focus?: true;
}

export interface ShotResult {
  /** Number of the shot in the request, starting at 1. */
  readonly shot: number;
  readonly view: LookView;
  readonly title: string;
  readonly width: number;
  readonly height: number;
  readonly camera?: {
    readonly projection: 'perspective' | 'orthographic';
    readonly position: Point3;
    readonly look_at: Point3;
    readonly fov?: number;
    readonly metres_per_pixel?: number;
  };
  readonly drawing?: Pick<ListedDrawing, 'id' | 'kind' | 'name'>;
  readonly frame?: {
    readonly area: readonly number[];
    readonly units: 'm' | 'fraction';
    readonly metres_per_pixel?: number;
  };
  /** Explains in words what the cut keeps and removes. */
  readonly cut?: string;
  readonly elements: readonly ShotElement[];
  readonly visible_elements: number;
  readonly visible_by_type: CountsByType;
  readonly hidden_by_filter: number;
  readonly focus_missing?: readonly string[];
  readonly focus_not_visible?: readonly string[];
  readonly legend?: readonly LegendEntry[];
  readonly notes?: readonly string[];
  /** Data URL of the image; empty if the shot failed. */
  readonly png: string;
}
