/*
 * What the agent asks to see of a model or of drawings, and what it gets. Lengths are metres, x to the east, y to
 * the north and z up, unless a field says otherwise.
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
  /** Height by width. */
  aspect: 0.75,
  defaultLabels: 30,
  maxLabels: 80,
  defaultCutHeight: 1.2,
  maxIds: 200,
} as const;

export interface CameraPreset {
  /** From east towards north, in degrees. */
  readonly azimuth: number;
  /** Above the horizon, in degrees. */
  readonly elevation: number;
  readonly label: string;
}

/** Where the eye stands, seen from the model. */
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
  /** Added to the preset's azimuth, in degrees. */
  readonly orbit?: number;
  /** In place of the preset's elevation, in degrees. */
  readonly tilt?: number;
  readonly zoom?: number;
  /** Given together or not at all. */
  readonly position?: Point3;
  readonly look_at?: Point3;
}

/** A vertical cut; at most one of `x` and `y` is given. */
export interface ShotSection {
  readonly x?: number;
  readonly y?: number;
  readonly look?: LookSide;
}

/** One wanted picture. */
export interface LookShot {
  readonly view: LookView;
  readonly camera?: ShotCamera;
  /** Its place in the list of drawings, or its id, reference or name. */
  readonly drawing?: string | number;
  /** In the drawing's own coordinates; in fractions of a drawing that is a picture. */
  readonly center?: readonly [x: number, y: number];
  /** Magnifies a drawing. */
  readonly zoom?: number;
  /** A storey by its name or its place. */
  readonly level?: string | number;
  /** Above the level. */
  readonly cut_height?: number;
  readonly side?: LookSide;
  readonly section?: ShotSection;
  /** Ids or types, as in the next two. */
  readonly focus?: readonly string[];
  readonly show_only?: readonly string[];
  readonly hide?: readonly string[];
  /** All minima first, then all maxima: four numbers for a rectangle, six for a box. */
  readonly area?: readonly number[];
  readonly style?: LookStyle;
  readonly labels?: boolean;
  readonly max_labels?: number;
}

export interface LookRequest {
  readonly id: string;
  /** Absolute. */
  readonly path: string;
  /** What was prepared before is prepared again. */
  readonly refresh: boolean;
  /** Of each picture, in pixels. */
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
      /** One for each wanted, in their order. */
      readonly shots: readonly ShotResult[];
    }
  | { readonly id: string; readonly ok: false; readonly error: string };

export type CountsByType = Readonly<Record<string, number>>;

export interface ModelSummary {
  readonly path: string;
  /** The file that was loaded. */
  readonly source_path: string;
  readonly source?: unknown;
  readonly app?: string;
  readonly approximate?: true;
  /** Says in words how the coordinates lie. */
  readonly frame: string;
  readonly bounds: { readonly min: Point3; readonly max: Point3 };
  readonly levels: readonly { readonly index: number; readonly name: string; readonly elevation: number }[];
  readonly element_count: number;
  readonly types: CountsByType;
  readonly warnings: readonly string[];
}

export interface ListedDrawing {
  readonly id: string;
  readonly kind: string;
  readonly name: string;
  readonly level?: string;
  /** The reference of a view, or the number of its sheet. */
  readonly ref?: string;
  /** Elements can be told apart in vector drawings only. */
  readonly drawn: 'vector' | 'picture';
}

export interface DrawingsSummary {
  readonly app: string;
  readonly drawings: readonly ListedDrawing[];
  readonly types?: CountsByType;
  readonly warnings: readonly string[];
}

export interface LegendEntry {
  readonly type: string;
  /** As CSS writes it. */
  readonly color: string;
}

/** An element that has a number on the picture. */
export interface ShotElement {
  readonly tag: number;
  readonly id: string;
  readonly name?: string;
  readonly type?: string;
  readonly level?: string;
  /** Archicad's own id of an element in 3D. */
  readonly guid?: string;
  /** How much of the picture shows it, in per cent. */
  readonly share: number;
  /** A pixel on it. */
  readonly at: readonly [x: number, y: number];
  readonly focus?: true;
}

export interface ShotResult {
  /** Its place in the request, from 1. */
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
  /** What a cut keeps and removes, in words. */
  readonly cut?: string;
  readonly elements: readonly ShotElement[];
  readonly visible_elements: number;
  readonly visible_by_type: CountsByType;
  readonly hidden_by_filter: number;
  readonly focus_missing?: readonly string[];
  readonly focus_not_visible?: readonly string[];
  readonly legend?: readonly LegendEntry[];
  readonly notes?: readonly string[];
  /** A data address; empty when the shot failed. */
  readonly png: string;
}
