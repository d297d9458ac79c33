import type { RhinoColor, RhinoPoint, RhinoSource } from './document';
import type { RhinoPanels } from './panels';

/*
 * What Rhino is asked to change, and what came of it. Points and lengths are those of the model, in its units.
 */

/** A list of operations that Rhino carries out together or not at all. */
export interface RhinoOpsBatch {
  /** New for every batch; Rhino does nothing twice under the same one. */
  readonly key: string;
  /** As the user knows the edit, for Rhino's undo list and the journal. */
  readonly label: string;
  readonly operations: readonly RhinoOp[];
  /** The state that the edit was made against; Rhino refuses when one of its objects has changed since. */
  readonly expected?: RhinoExpectation;
}

export interface RhinoExpectation {
  readonly session: string | null;
  readonly counter: number;
}

export type RhinoOp =
  RhinoCreateOp | RhinoObjectOp | RhinoLayerOp | RhinoNamedItemOp | RhinoDocumentOp | RhinoRenderingOp;

/** Directions of a construction plane; its normal is x × y. */
export interface RhinoPlaneAxes {
  readonly x: RhinoPoint;
  readonly y: RhinoPoint;
}

export type RhinoCreateOp = { readonly op: 'rh.create' } & (
  | { readonly kind: 'point'; readonly point: RhinoPoint }
  | { readonly kind: 'line'; readonly from: RhinoPoint; readonly to: RhinoPoint }
  | { readonly kind: 'polyline'; readonly points: readonly RhinoPoint[]; readonly closed?: boolean }
  /** Runs through its points. */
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
      /** Of its base, from which it rises along the plane's normal. */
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
      /** Leaves the objects where they are. */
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

/** An attribute that is set comes from the object itself from then on. */
export interface RhinoAttributeChanges {
  readonly name?: string;
  readonly layer?: string;
  readonly color?: RhinoColor;
  readonly color_source?: RhinoSource | 'material';
  readonly display_mode?: string | null;
  readonly linetype?: number;
  /** One of Rhino's own, which the document need not have yet. */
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

/** Each with the fields that change. */
export type RhinoRenderingOp =
  | ({ readonly op: 'rh.light.update'; readonly id: string } & Partial<
      Pick<RhinoPanels['lights'][number], 'enabled' | 'intensity' | 'color'>
    >)
  | ({ readonly op: 'rh.sun' } & Partial<RhinoPanels['sun']>)
  | ({ readonly op: 'rh.groundplane' } & Partial<RhinoPanels['ground_plane']>)
  | ({ readonly op: 'rh.safeframe' } & Partial<RhinoPanels['safe_frame']>)
  | ({ readonly op: 'rh.focalblur' } & Partial<Omit<RhinoPanels['focal_blur'], 'view'>>);

/** Rhino's own answer to a batch. */
export interface RhinoOpsReply {
  /** One for each operation. */
  readonly results?: readonly {
    /** The objects that it made. */
    readonly created?: readonly string[];
    /** The layer that it made. */
    readonly layer?: string;
  }[];
  /** The batch had been carried out before. */
  readonly replayed?: boolean;
  readonly counter?: number;
  readonly revision?: string;
}

/** What came of anything that was asked of a running Rhino. */
export type RhinoOpsResult<Result = unknown> =
  | { readonly status: 'ok'; readonly result: Result }
  /** Busy: a run of the agent works in the document. Dialog: the user has to close one in Rhino first. */
  | { readonly status: 'offline' | 'busy' | 'dialog'; readonly message: string }
  /** It was sent and its answer got lost, so that it may have been done or not. */
  | { readonly status: 'unknown'; readonly message: string }
  /** These objects have changed since the state that the edit was made against. */
  | { readonly status: 'stale'; readonly message: string; readonly ids: readonly string[] }
  | { readonly status: 'command_running'; readonly message: string; readonly prompt: string }
  | { readonly status: 'rejected' | 'failed'; readonly code: string; readonly message: string };
