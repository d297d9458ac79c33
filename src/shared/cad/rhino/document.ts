/*
 * A Rhino document as its panels show it. The names are those of Rhino's plug-in, which answers with the same
 * records; what is marked as optional only a running Rhino tells. Lengths are in units of the model, Z is up.
 */

export type RhinoPoint = readonly [x: number, y: number, z: number];

/** From 0 to 255. */
export type RhinoColor = readonly [red: number, green: number, blue: number];

export interface RhinoLayer {
  readonly id: string;
  readonly index: number;
  readonly name: string;
  /** Its own name after those of the layers above it, joined by "::". */
  readonly path: string;
  readonly parent: string | null;
  readonly color: RhinoColor;
  readonly visible: boolean;
  readonly locked: boolean;
  /** New objects go there; of a file that nobody has open it isn't known. */
  readonly current: boolean;
  readonly expanded?: boolean;
  readonly plot_color?: RhinoColor;
  /** In millimetres; 0 for the default, below 0 for what isn't printed. */
  readonly plot_weight?: number;
  readonly material_id?: string | null;
  /** The index of a linetype; -1 for a continuous line. */
  readonly linetype?: number;
  /** The name of its section style. */
  readonly section?: string | null;
  /** On unless told otherwise. */
  readonly new_detail_visible?: boolean;
  readonly model_visible?: boolean;
}

export interface RhinoMaterial {
  readonly id: string;
  readonly index: number;
  readonly name: string;
  readonly color: RhinoColor;
  readonly transparency: number;
}

export interface RhinoBlock {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  /** How many objects it is made of. */
  readonly objects: number;
  /** How often it is placed; 0 when read from the file. */
  readonly instances: number;
}

export interface RhinoCatalog {
  /** Names the document within its Rhino; null when read from the file, as are revision and session. */
  readonly document: number | null;
  readonly path: string;
  readonly title: string;
  readonly revision: string | null;
  readonly counter: number;
  readonly session: string | null;
  /** Such as "Millimeters", or "None". */
  readonly units: string;
  /** Metres for each unit of the model. */
  readonly unit_scale_m: number;
  readonly tolerance: number;
  readonly angle_tolerance_deg: number;
  readonly layers: readonly RhinoLayer[];
  readonly materials: readonly RhinoMaterial[];
  readonly blocks: readonly RhinoBlock[];
  readonly groups: readonly unknown[];
  readonly named_views: readonly string[];
  readonly views: readonly unknown[];
  readonly display_modes: readonly { readonly id: string; readonly name: string }[];
  readonly linetypes?: readonly { readonly index: number; readonly name: string }[];
  readonly render_materials?: readonly RhinoRenderMaterial[];
  /** The names of all commands that can be typed. */
  readonly commands?: readonly string[];
}

export interface RhinoRenderMaterial {
  readonly id: string;
  readonly name: string;
  readonly color: RhinoColor;
}

export interface RhinoObject {
  readonly id: string;
  /** Such as "Brep", "Curve" or "InstanceReference". */
  readonly type: string;
  /** The type as people read it. */
  readonly description: string;
  /** Empty for most. */
  readonly name: string;
  readonly layer: string | null;
  readonly layer_path: string | null;
  /** In which it is drawn, wherever that colour comes from. */
  readonly color: RhinoColor;
  readonly color_source: string;
  readonly material_index: number;
  readonly material_source: string;
  readonly hidden: boolean;
  readonly locked: boolean;
  readonly groups: readonly number[];
  /** They change with the object; 0 when read from the file. */
  readonly geometry_crc: number;
  readonly attributes_crc: number;
  /** The name of the block that it places. */
  readonly block: string | null;
  readonly bounds: readonly [min: RhinoPoint, max: RhinoPoint] | null;
  readonly user_text: Readonly<Record<string, string>>;
}

/** A document as a whole: from a running Rhino, or from the saved file. */
export interface RhinoPackage {
  readonly tier: 'live' | 'file';
  /** State of the document before it was read, made of its session and counter; null when read from the file. */
  readonly revision: string | null;
  readonly catalog: RhinoCatalog;
  readonly objects: readonly RhinoObject[];
}

export type RhinoPackageAnswer =
  | { readonly status: 'ready'; readonly package: RhinoPackage }
  | { readonly status: 'failed'; readonly message: string };

/** Where an attribute of an object comes from; "object" when it has one of its own. */
export type RhinoSource = 'layer' | 'parent' | 'object';

export interface RhinoObjectDetails {
  readonly id: string;
  /** Several lines for people to read. */
  readonly report: string;
  readonly attributes: {
    readonly color_source: RhinoSource | 'material';
    readonly object_color: RhinoColor;
    /** Null for that of the view. */
    readonly display_mode: string | null;
    readonly linetype_source: RhinoSource;
    readonly linetype: number;
    readonly linetype_scale: number;
    readonly plot_color_source: RhinoSource | 'display';
    readonly plot_color: RhinoColor;
    readonly plot_weight_source: RhinoSource;
    /** In millimetres; 0 for the default, -1 for what isn't printed. */
    readonly plot_weight: number;
    readonly section_source: RhinoSource | 'sectioner';
    readonly url: string;
    readonly custom_mesh: boolean;
    readonly casts_shadows: boolean;
    readonly receives_shadows: boolean;
    /** -1 hides the isocurves of its surfaces. */
    readonly wire_density: number;
    readonly material_source: RhinoSource;
    readonly render_material: string | null;
    readonly layer_material_name: string | null;
  };
}

export type RhinoSnapKind = 'end' | 'mid' | 'center' | 'quad' | 'knot' | 'vertex' | 'near' | 'perp' | 'point';

export interface RhinoSnapPoints {
  readonly id: string;
  readonly points: readonly { readonly kind: RhinoSnapKind; readonly p: RhinoPoint }[];
}
