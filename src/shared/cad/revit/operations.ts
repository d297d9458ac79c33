/*
 * Changes requested from Revit, and their results. Ids are Revit's own numbers; the pages use the same digits
 * as strings. Lengths are in metres and angles in degrees.
 */

/** A list of operations that Revit carries out either completely or not at all. */
export interface RevitOpsBatch {
  /** New for each batch. Revit carries out a key only once, so that a batch can safely be sent again. */
  readonly key: string;
  /** Name of the edit in the journal. It isn't sent to Revit. */
  readonly label?: string;
  /** Revision that the edits are based on. Revit refuses them if one of the elements has changed since. */
  readonly expected?: { readonly revision: string | null };
  readonly mode: 'apply';
  readonly operations: readonly RevitOp[];
  readonly options?: {
    readonly failure_policy?: 'rollback_all';
    readonly source?: 'editor';
    readonly insert_fittings?: boolean;
    readonly keep_connections?: boolean;
    readonly tolerance?: number;
  };
}

type Fields = Readonly<Record<string, unknown>>;

export type RevitOp = RevitCreateOp | RevitUpdateOp | RevitDeleteOp | RevitLookupOp;

/** Types of elements that Revit's bridge can create. */
export type RevitCreateKind =
  | ('Wall' | 'Door' | 'Window' | 'Column' | 'Beam' | 'Floor' | 'Ceiling' | 'Roof' | 'Railing' | 'Stairs')
  | ('FamilyInstance' | 'MechanicalEquipment' | 'Duct' | 'Pipe' | 'CableTray' | 'Conduit' | 'Fitting')
  | ('Level' | 'Grid' | 'Room' | 'Space' | 'Text' | 'DetailLine' | 'FilledRegion' | 'RevisionCloud')
  | ('Dimension' | 'SpotElevation' | 'Tag' | 'Keynote');

export interface RevitCreateOp {
  readonly op: 'revit.create';
  /** Stays the same if the same placement is sent again. */
  readonly key: string;
  readonly kind: RevitCreateKind;
  /** Fields for this kind of element. A `RevitOpRef` stands for an element that another operation creates. */
  readonly data: Fields;
  /** Values that the new element must have when it is read back. */
  readonly expected: Fields;
  /** Number of elements that the operation creates. */
  readonly count?: number;
}

/** Refers to an element that another operation in the same batch creates. */
export interface RevitOpRef {
  readonly ref: string;
  readonly index: number;
  readonly connector?: 'start' | 'end';
}

export interface RevitUpdateOp {
  readonly op: 'revit.update';
  readonly key: string;
  readonly element_ids: readonly number[];
  /** One record for each element, in the same order. */
  readonly before_expected: readonly RevitStateBefore[];
  readonly changes: RevitChanges;
  /** One record for each element; null if the new state can't be predicted. */
  readonly expected?: readonly (RevitStateAfter | null)[];
  readonly tolerance: number;
}

export interface RevitDeleteOp {
  readonly op: 'revit.delete';
  readonly key: string;
  readonly element_ids: readonly number[];
  readonly before_expected: readonly RevitStateBefore[];
  /** Whether elements that depend on the deleted ones may be deleted as well. */
  readonly cascade: 'refuse' | 'allow';
}

/** Only reads, so it is allowed while the agent is working in the document. */
export interface RevitLookupOp {
  readonly op: 'revit.lookup';
  readonly what: 'phases' | 'worksets' | 'line_styles' | 'systems';
  /** For systems: "duct" or "pipe". */
  readonly category?: string;
}

type Coordinates = readonly [x: number, y: number, z: number];

export type RevitLocation =
  | { readonly kind: 'point'; readonly point: Coordinates }
  | { readonly kind: string; readonly a: Coordinates; readonly b: Coordinates };

type ParameterValues = Readonly<Record<string, { readonly value: unknown }>>;

export interface RevitStateBefore {
  readonly unique_id?: string;
  readonly parameters?: ParameterValues;
  readonly location?: RevitLocation;
  readonly type?: { readonly id: number };
  readonly pinned?: boolean;
}

export interface RevitStateAfter {
  readonly parameters?: ParameterValues;
  readonly type?: { readonly id: number };
  readonly pinned?: boolean;
  readonly annotation?: { readonly text: string };
  readonly location?: { readonly point: Coordinates } | { readonly a: Coordinates; readonly b: Coordinates };
}

/** One kind of change, which is applied to all elements of the operation. */
export type RevitChanges =
  /** Parameters keyed by their built-in names. A parameter that refers to an element takes its id. */
  | { readonly set: Readonly<Record<string, number | string | { readonly id: number }>> }
  | { readonly type: { readonly id: number } }
  | { readonly move: { readonly by: Coordinates } }
  | {
      readonly rotate: {
        readonly angle_deg: number;
        readonly axis: { readonly origin: Coordinates; readonly direction: Coordinates };
      };
    }
  | { readonly pin: boolean }
  | { readonly workset: { readonly id: number } }
  | { readonly text: string };

export type RevitWarning = string | { readonly code?: string; readonly text?: string };

/** Result of one operation. */
export interface RevitOpOutcome {
  readonly status?: string;
  readonly created?: readonly number[];
  readonly element_ids?: readonly number[];
  /** Elements as Revit reads them after the change. */
  readonly readback?: readonly (Partial<RevitElementDetails> & { readonly id: number })[];
  readonly warnings?: readonly RevitWarning[];
  readonly error?: {
    readonly code?: string;
    readonly message?: string;
    readonly detail?: {
      /** Elements that would be deleted together with the requested ones. */
      readonly cascade?: readonly number[];
      readonly problems?: readonly { readonly path?: string }[];
      readonly candidates?: readonly string[];
    } | null;
  };
  readonly result?: {
    /** Elements that Revit created in addition, such as fittings. */
    readonly secondary?: readonly { readonly id: number }[];
    readonly deleted?: readonly number[];
    readonly items?: readonly { readonly id: number; readonly name: string }[];
  };
}

/** Revit's response to a batch, an undo or a save. */
export interface RevitOpsReply {
  /** False if Revit responded but changed nothing. */
  readonly applied?: boolean;
  /** Whether the batch had already been carried out before. */
  readonly replayed?: boolean;
  readonly results?: readonly RevitOpOutcome[];
  readonly warnings?: readonly RevitWarning[];
  readonly revision_before?: string | null;
  readonly revision_after?: string | null;
  readonly revision?: string | null;
  /** Whether an undo or redo is only queued. Revit carries it out when it is idle. */
  readonly posted?: boolean;
  readonly saved?: boolean;
  readonly synced?: boolean;
}

export type RevitOpsResult =
  | { readonly status: 'ok'; readonly port: number; readonly result: RevitOpsReply }
  /**
   * "unknown": the batch was sent but the response was lost, so it isn't known whether Revit carried it out.
   */
  | { readonly status: 'busy' | 'offline' | 'unauthorized' | 'unknown'; readonly message: string }
  | {
      readonly status: 'stale';
      readonly message: string;
      readonly expected: string | null;
      readonly current: string | null;
    }
  /** Revit refused an operation and rolled back the whole batch. */
  | {
      readonly status: 'rejected';
      readonly message: string;
      readonly result: Pick<RevitOpsReply, 'results' | 'warnings'> & { readonly failed_index?: number };
    }
  | { readonly status: 'dialog'; readonly message: string; readonly title: string | null }
  | {
      readonly status: 'failed';
      readonly code: string;
      /** HTTP status, or 0 if there was no response. */
      readonly httpStatus: number;
      readonly message: string;
      readonly detail?: unknown;
    };

export interface RevitParameter {
  readonly name: string;
  readonly group?: string;
  readonly storage?: string;
  readonly unit?: string | null;
  readonly value?: unknown;
  /** Value formatted by Revit. */
  readonly display?: string;
  readonly read_only?: boolean;
  readonly is_type?: boolean;
}

/** All details of one element that Revit provides. */
export interface RevitElementDetails {
  readonly id: number;
  readonly unique_id: string;
  readonly category: { readonly builtin: string; readonly name: string } | null;
  readonly family: string | null;
  readonly type: { readonly id: number; readonly name: string } | null;
  readonly pinned: boolean;
  /** Parameters keyed by their built-in names. */
  readonly parameters: Readonly<Record<string, RevitParameter>>;
  readonly type_parameters: Readonly<Record<string, RevitParameter>>;
  readonly location: RevitLocation | null;
  /** Bounding box; missing for elements without geometry. */
  readonly bbox?: { readonly min: Coordinates; readonly max: Coordinates } | null;
}
