import type { RhinoColor, RhinoPoint, RhinoSource } from './document';
import type { RhinoPanels } from './panels';

/* Changes requested from Rhino, and their results. Points and lengths are in model coordinates and units. */

/** A list of operations that Rhino carries out either completely or not at all. */
export interface RhinoOpsBatch {
  /** New for each batch. Rhino carries out a key only once, so that a batch can safely be sent again. */
  readonly key: string;
  /** Name of the edit in Rhino's undo list and in the journal, worded for users. */
  readonly label: string;
  readonly operations: readonly RhinoOp[];
  /** State that the edit is based on. Rhino refuses the edit if one of the objects has changed since. */
  readonly expected?: RhinoExpectation;
}

export interface RhinoExpectation {
  readonly session: string | null;
  readonly counter: number;
}

export type RhinoOp =
  RhinoCreateOp | RhinoObjectOp | RhinoLayerOp | RhinoNamedItemOp | RhinoDocumentOp | RhinoRenderingOp;

/** Axes of a construction plane, whose normal is x × y. */
export interface RhinoPlaneAxes {
  readonly x: RhinoPoint;
  readonly y: RhinoPoint;
}

export type RhinoCreateOp = { readonly op: 'rh.create' } & (
  | { readonly kind: 'point'; readonly point: RhinoPoint }
  | { readonly kind: 'line'; readonly from: RhinoPoint; readonly to: RhinoPoint }
  | { readonly kind: 'polyline'; readonly points: readonly RhinoPoint[]; readonly closed?: boolean }
  /** A curve that passes through all its points. */
  | { readonly kind: 'curve'; readonly points: readonly RhinoPoint[]; readonly interpolate: true }
  | {
      readonly kind: 'circle';
      readonly center: RhinoPoint;
      readonly radius: number;
      readonly plane: RhinoPlaneAxes;
    }
  | {
      readonly kind: 'arc';
      readonly start: RhinoPoint;
      readonly through: RhinoPoint;
      readonly end: RhinoPoint;
    }
  | { readonly kind: 'box'; readonly min: RhinoPoint; readonly max: RhinoPoint }
  | { readonly kind: 'sphere'; readonly center: RhinoPoint; readonly radius: number }
  | {
      readonly kind: 'cylinder' | 'cone';
      /** Centre of the base. The shape extends along the plane's normal. */
      readonly center: RhinoPoint;
      readonly radius: number;
      readonly height: number;
      readonly plane: RhinoPlaneAxes;
    }
  | { readonly kind: 'extrude'; readonly curve: string; readonly vector: RhinoPoint }
);

type ObjectIds = { readonly ids: readonly string[] };

export type RhinoObjectOp =
  | (ObjectIds & {
      readonly op: 'rh.transform';
      /** Sixteen numbers, row by row. */
      readonly matrix: readonly number[];
      /** Whether to transform a copy and leave the original in place. */
      readonly copy?: boolean;
    })
  | (ObjectIds & { readonly op: 'rh.delete' | 'rh.group' | 'rh.ungroup' })
  | (ObjectIds & { readonly op: 'rh.visibility'; readonly hidden?: boolean; readonly locked?: boolean })
  | (ObjectIds & { readonly op: 'rh.attributes'; readonly set: RhinoAttributeChanges })
  | (ObjectIds & { readonly op: 'rh.copy_to_layer'; readonly layer: string })
  | (ObjectIds & { readonly op: 'rh.render_mesh'; readonly custom: boolean })
  | (ObjectIds & {
      readonly op: 'rh.usertext';
      readonly set?: Readonly<Record<string, string>>;
      readonly remove?: readonly string[];
    })
  | (ObjectIds & { readonly op: 'rh.match'; readonly source: string; readonly what: 'all' | 'material' });

/**
 * Changes to the attributes of an object. An attribute that is set no longer comes from the layer or parent.
 */
export interface RhinoAttributeChanges {
  readonly name?: string;
  readonly layer?: string;
  readonly color?: RhinoColor;
  readonly color_source?: RhinoSource | 'material';
  readonly display_mode?: string | null;
  readonly linetype?: number;
  /** Name of one of Rhino's standard linetypes, which is added to the document if it is missing. */
  readonly linetype_name?: string;
  readonly linetype_source?: RhinoSource;
  readonly linetype_scale?: number;
  readonly plot_color?: RhinoColor;
  readonly plot_color_source?: RhinoSource | 'display';
  readonly plot_weight?: number;
  readonly plot_weight_source?: RhinoSource;
  readonly section_source?: RhinoSource | 'sectioner';
  readonly url?: string;
  readonly casts_shadows?: boolean;
  readonly receives_shadows?: boolean;
  readonly wire_density?: number;
  readonly render_material?: string;
  readonly material_source?: RhinoSource;
}

export interface RhinoLayerChanges {
  readonly name?: string;
  readonly current?: true;
  readonly visible?: boolean;
  readonly locked?: boolean;
  readonly color?: RhinoColor;
  readonly render_material?: string | null;
  readonly linetype?: number;
  readonly linetype_name?: string;
  readonly plot_color?: RhinoColor;
  readonly plot_weight?: number;
  readonly new_detail_visible?: boolean;
  readonly model_visible?: boolean;
}

export type RhinoLayerOp =
  | { readonly op: 'rh.layer.create'; readonly name: string; readonly parent?: string }
  | ({ readonly op: 'rh.layer.update'; readonly id: string } & RhinoLayerChanges)
  | { readonly op: 'rh.layer.delete' | 'rh.layer.one_on'; readonly id: string }
  | { readonly op: 'rh.layer.duplicate'; readonly id: string; readonly objects?: true }
  | { readonly op: 'rh.layer.all_on' }
  | { readonly op: 'rh.layer.match'; readonly source: string; readonly targets: readonly string[] }
  | { readonly op: 'rh.layer.move'; readonly id: string; readonly direction: 'up' | 'down' | 'out' };

export type RhinoNamedItemOp =
  | { readonly op: 'rh.namedview.save' | 'rh.namedcplane.save'; readonly name: string }
  | { readonly op: 'rh.namedview.restore' | 'rh.namedcplane.restore'; readonly index: number }
  | {
      readonly op: 'rh.namedview.rename' | 'rh.namedcplane.rename';
      readonly index: number;
      readonly name: string;
    }
  | { readonly op: 'rh.namedview.delete' | 'rh.namedcplane.delete'; readonly index: number }
  | (ObjectIds & { readonly op: 'rh.namedposition.save'; readonly name: string })
  | {
      readonly op: 'rh.namedposition.restore' | 'rh.namedposition.update' | 'rh.namedposition.delete';
      readonly id: string;
    }
  | { readonly op: 'rh.namedposition.rename'; readonly id: string; readonly name: string }
  | {
      readonly op: 'rh.layerstate.save' | 'rh.layerstate.restore' | 'rh.layerstate.delete';
      readonly name: string;
    }
  | { readonly op: 'rh.layerstate.rename'; readonly name: string; readonly to: string };

export type RhinoDocumentOp =
  | { readonly op: 'rh.linetype.create'; readonly name: string; readonly pattern: string }
  | { readonly op: 'rh.linetype.defaults' }
  | { readonly op: 'rh.linetype.current' | 'rh.linetype.delete'; readonly index: number }
  | { readonly op: 'rh.material.create'; readonly name: string }
  | {
      readonly op: 'rh.material.update';
      readonly id: string;
      readonly name?: string;
      readonly color?: RhinoColor;
    }
  | { readonly op: 'rh.material.delete' | 'rh.block.delete'; readonly id: string }
  | { readonly op: 'rh.block.rename'; readonly id: string; readonly name: string }
  | { readonly op: 'rh.notes'; readonly text: string }
  | {
      readonly op: 'rh.doctext';
      readonly set?: Readonly<Record<string, string>>;
      readonly remove?: readonly string[];
    };

/** Changes to lights and other rendering settings. Only the changed fields are given. */
export type RhinoRenderingOp =
  | ({ readonly op: 'rh.light.update'; readonly id: string } & Partial<
      Pick<RhinoPanels['lights'][number], 'enabled' | 'intensity' | 'color'>
    >)
  | ({ readonly op: 'rh.sun' } & Partial<RhinoPanels['sun']>)
  | ({ readonly op: 'rh.groundplane' } & Partial<RhinoPanels['ground_plane']>)
  | ({ readonly op: 'rh.safeframe' } & Partial<RhinoPanels['safe_frame']>)
  | ({ readonly op: 'rh.focalblur' } & Partial<Omit<RhinoPanels['focal_blur'], 'view'>>);

/** Rhino's response to a batch. */
export interface RhinoOpsReply {
  /** One result for each operation. */
  readonly results?: readonly {
    /** Ids of the new objects. */
    readonly created?: readonly string[];
    /** Id of the new layer. */
    readonly layer?: string;
  }[];
  /** Whether the batch had already been carried out before. */
  readonly replayed?: boolean;
  readonly counter?: number;
  readonly revision?: string;
}

/** Result of any request to a running Rhino. */
export type RhinoOpsResult<Result = unknown> =
  | { readonly status: 'ok'; readonly result: Result }
  /**
   * "busy": a run of the agent is working in the document. "dialog": Rhino is busy, or the user has to close
   * a dialog there first.
   */
  | { readonly status: 'offline' | 'busy' | 'dialog'; readonly message: string }
  /** The request was sent but the response was lost, so it isn't known whether Rhino carried it out. */
  | { readonly status: 'unknown'; readonly message: string }
  /** These objects have changed since the state that the edit was based on. */
  | { readonly status: 'stale'; readonly message: string; readonly ids: readonly string[] }
  | { readonly status: 'command_running'; readonly message: string; readonly prompt: string }
  | { readonly status: 'rejected' | 'failed'; readonly code: string; readonly message: string };
