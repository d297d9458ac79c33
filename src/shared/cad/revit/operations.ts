/*
 * What Revit is asked to change, and what came of it. Ids are Revit's own numbers, though the pages name
 * elements by the same digits as texts. Lengths are metres and angles degrees.
 */

/** A list of operations that Revit carries out together or not at all. */
export interface RevitOpsBatch {
  /** New for every batch; Revit does nothing twice under the same one. */
  readonly key: string;
  /** For the journal alone; Revit never sees it. */
  readonly label?: string;
  /** The state that the edits were made against; Revit refuses when one of their elements has changed since. */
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

/** What Revit's bridge can make. */
export type RevitCreateKind =
  | ('Wall' | 'Door' | 'Window' | 'Column' | 'Beam' | 'Floor' | 'Ceiling' | 'Roof' | 'Railing' | 'Stairs')
  | ('FamilyInstance' | 'MechanicalEquipment' | 'Duct' | 'Pipe' | 'CableTray' | 'Conduit' | 'Fitting')
  | ('Level' | 'Grid' | 'Room' | 'Space' | 'Text' | 'DetailLine' | 'FilledRegion' | 'RevisionCloud')
  | ('Dimension' | 'SpotElevation' | 'Tag' | 'Keynote');

export interface RevitCreateOp {
  readonly op: 'revit.create';
  /** Kept when the same placement is sent again. */
  readonly key: string;
  readonly kind: RevitCreateKind;
  /** The fields of its kind, with a `RevitOpRef` wherever it builds on another operation. */
  readonly data: Fields;
  /** What the new element has to read back as. */
  readonly expected: Fields;
  /** How many elements it makes. */
  readonly count?: number;
}

/** An element that another operation of the same batch makes. */
export interface RevitOpRef {
  readonly ref: string;
  readonly index: number;
  readonly connector?: 'start' | 'end';
}

export interface RevitUpdateOp {
  readonly op: 'revit.update';
  readonly key: string;
  readonly element_ids: readonly number[];
  /** A record an element, in the same order. */
  readonly before_expected: readonly RevitStateBefore[];
  readonly changes: RevitChanges;
  /** A record an element; null where its state can't be told beforehand. */
  readonly expected?: readonly (RevitStateAfter | null)[];
  readonly tolerance: number;
}

export interface RevitDeleteOp {
  readonly op: 'revit.delete';
  readonly key: string;
  readonly element_ids: readonly number[];
  readonly before_expected: readonly RevitStateBefore[];
  /** Whether elements that hang on these may go with them. */
  readonly cascade: 'refuse' | 'allow';
}

/** Only reads, so it may run while the agent works in the document. */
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

/** One kind of change, the same for all elements of the operation. */
export type RevitChanges =
  /** Parameters by their built-in names; one that holds an element takes its id. */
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

/** What came of one operation. */
export interface RevitOpOutcome {
  readonly status?: string;
  readonly created?: readonly number[];
  readonly element_ids?: readonly number[];
  /** The elements as Revit has them after the change. */
  readonly readback?: readonly (Partial<RevitElementDetails> & { readonly id: number })[];
  readonly warnings?: readonly RevitWarning[];
  readonly error?: {
    readonly code?: string;
    readonly message?: string;
    readonly detail?: {
      /** What would go with the deleted elements. */
      readonly cascade?: readonly number[];
      readonly problems?: readonly { readonly path?: string }[];
      readonly candidates?: readonly string[];
    } | null;
  };
  readonly result?: {
    /** Made beside what was asked for, such as fittings. */
    readonly secondary?: readonly { readonly id: number }[];
    readonly deleted?: readonly number[];
    readonly items?: readonly { readonly id: number; readonly name: string }[];
  };
}

/** Revit's own answer to a batch, an undo or a save. */
export interface RevitOpsReply {
  /** False when nothing was changed, though Revit answered. */
  readonly applied?: boolean;
  /** The batch had been carried out before. */
  readonly replayed?: boolean;
  readonly results?: readonly RevitOpOutcome[];
  readonly warnings?: readonly RevitWarning[];
  readonly revision_before?: string | null;
  readonly revision_after?: string | null;
  readonly revision?: string | null;
  /** Of an undo or redo: Revit does it when it next has time. */
  readonly posted?: boolean;
  readonly saved?: boolean;
  readonly synced?: boolean;
}

export type RevitOpsResult =
  | { readonly status: 'ok'; readonly port: number; readonly result: RevitOpsReply }
  /** Unknown: it was sent and its answer got lost, so that it may have been done or not. */
  | { readonly status: 'busy' | 'offline' | 'unauthorized' | 'unknown'; readonly message: string }
  | {
      readonly status: 'stale';
      readonly message: string;
      readonly expected: string | null;
      readonly current: string | null;
    }
  /** Rolled back as a whole. */
  | {
      readonly status: 'rejected';
      readonly message: string;
      readonly result: Pick<RevitOpsReply, 'results' | 'warnings'> & { readonly failed_index?: number };
    }
  | { readonly status: 'dialog'; readonly message: string; readonly title: string | null }
  | {
      readonly status: 'failed';
      readonly code: string;
      /** 0 when no answer came. */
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
  /** The value as Revit writes it. */
  readonly display?: string;
  readonly read_only?: boolean;
  readonly is_type?: boolean;
}

/** Everything that Revit tells of one element. */
export interface RevitElementDetails {
  readonly id: number;
  readonly unique_id: string;
  readonly category: { readonly builtin: string; readonly name: string } | null;
  readonly family: string | null;
  readonly type: { readonly id: number; readonly name: string } | null;
  readonly pinned: boolean;
  /** By their built-in names. */
  readonly parameters: Readonly<Record<string, RevitParameter>>;
  readonly type_parameters: Readonly<Record<string, RevitParameter>>;
  readonly location: RevitLocation | null;
  /** Absent for elements without a body. */
  readonly bbox?: { readonly min: Coordinates; readonly max: Coordinates } | null;
}
