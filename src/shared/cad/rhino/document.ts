/*
 * Rhino documents as their panels show them. The records and their names match the responses of Rhino's
 * plug-in. Optional fields are known only while Rhino has the document open. Lengths are in model units, with
 * Z up.
 */

export type RhinoPoint = readonly [x: number, y: number, z: number];

/** Components from 0 to 255. */
export type RhinoColor = readonly [red: number, green: number, blue: number];

export interface RhinoLayer {
  readonly id: string;
  readonly index: number;
  readonly name: string;
  /** Names of the parent layers and of the layer itself, joined by "::". */
  readonly path: string;
  readonly parent: string | null;
  readonly color: RhinoColor;
  readonly visible: boolean;
  readonly locked: boolean;
  /** Whether new objects are created on this layer. Not known for a document that isn't open in Rhino. */
  readonly current: boolean;
  readonly expanded?: boolean;
  readonly plot_color?: RhinoColor;
  /**
   * Line width for printing in millimetres. 0 is the default, and lines with a negative value aren't printed.
   */
  readonly plot_weight?: number;
  readonly material_id?: string | null;
  /** Index of a linetype; -1 for a continuous line. */
  readonly linetype?: number;
  /** Name of the section style. */
  readonly section?: string | null;
  /** Whether the layer is visible in new details; true by default. */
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
  /** Number of objects in the block definition. */
  readonly objects: number;
  /** Number of instances in the document; 0 if it was read from the file. */
  readonly instances: number;
}

export interface RhinoCatalog {
  /**
   * Serial number of the document in its Rhino instance. Null if the document was read from the file, as are
   * the revision and the session.
   */
  readonly document: number | null;
  readonly path: string;
  readonly title: string;
  readonly revision: string | null;
  readonly counter: number;
  readonly session: string | null;
  /** Unit of length, such as "Millimeters", or "None". */
  readonly units: string;
  /** Length of one model unit in metres. */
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
  /** Names of all commands that can be typed. */
  readonly commands?: readonly string[];
}

export interface RhinoRenderMaterial {
  readonly id: string;
  readonly name: string;
  readonly color: RhinoColor;
}

export interface RhinoObject {
  readonly id: string;
  /** Type of the object, such as "Brep", "Curve" or "InstanceReference". */
  readonly type: string;
  /** Type of the object, worded for users. */
  readonly description: string;
  /** Most objects have an empty name. */
  readonly name: string;
  readonly layer: string | null;
  readonly layer_path: string | null;
  /** Colour in which the object is drawn, whatever its source. */
  readonly color: RhinoColor;
  readonly color_source: string;
  readonly material_index: number;
  readonly material_source: string;
  readonly hidden: boolean;
  readonly locked: boolean;
  readonly groups: readonly number[];
  /** Checksums that change with the object; 0 if it was read from the file. */
  readonly geometry_crc: number;
  readonly attributes_crc: number;
  /** Name of the block, if the object is an instance of one. */
  readonly block: string | null;
  readonly bounds: readonly [min: RhinoPoint, max: RhinoPoint] | null;
  readonly user_text: Readonly<Record<string, string>>;
}

/** A complete document, read from a running Rhino or from the saved file. */
export interface RhinoPackage {
  readonly tier: 'live' | 'file';
  /**
   * Revision before the document was read, made of session and counter; null if it was read from the file.
   */
  readonly revision: string | null;
  readonly catalog: RhinoCatalog;
  readonly objects: readonly RhinoObject[];
}

export type RhinoPackageAnswer =
  | { readonly status: 'ready'; readonly package: RhinoPackage }
  | { readonly status: 'failed'; readonly message: string };

/** Source of an object's attribute; "object" if the object defines the attribute itself. */
export type RhinoSource = 'layer' | 'parent' | 'object';

export interface RhinoObjectDetails {
  readonly id: string;
  /** Description of several lines, worded for users. */
  readonly report: string;
  readonly attributes: {
    readonly color_source: RhinoSource | 'material';
    readonly object_color: RhinoColor;
    /** Null if the object uses the display mode of the view. */
    readonly display_mode: string | null;
    readonly linetype_source: RhinoSource;
    readonly linetype: number;
    readonly linetype_scale: number;
    readonly plot_color_source: RhinoSource | 'display';
    readonly plot_color: RhinoColor;
    readonly plot_weight_source: RhinoSource;
    /**
     * Line width for printing in millimetres; 0 is the default, and -1 means that the object isn't printed.
     */
    readonly plot_weight: number;
    readonly section_source: RhinoSource | 'sectioner';
    readonly url: string;
    readonly custom_mesh: boolean;
    readonly casts_shadows: boolean;
    readonly receives_shadows: boolean;
    /** Density of the isocurves on surfaces; -1 hides them. */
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
