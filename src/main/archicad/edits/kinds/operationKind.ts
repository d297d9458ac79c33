import type { ArchicadOp, ArchicadOpKind, RefusedElement } from '../../../../shared/cad/archicad/operations';

type Fields = Readonly<Record<string, unknown>>;
type Ids = readonly string[];

/**
 * The Archicad in which an edit runs. No other requests interfere with it, and the right window is active.
 */
export interface EditedArchicad {
  readonly port: number;
  /** Whether a worksheet is active instead of the floor plan. */
  readonly isWorksheet: boolean;
  /**
   * Whether an undo or redo is running. Unlike an edit, it has no dialog from which the user could try again.
   */
  readonly isStep: boolean;
  /** Runs a command of the add-on. Throws `ArchicadBridgeError` if the whole command is refused. */
  tapir(name: string, parameters?: Fields, timeoutMs?: number): Promise<Fields>;
  /** Runs one of Archicad's own commands. */
  official(name: string, parameters?: Fields): Promise<Fields>;
  /** Runs another operation as part of this one. */
  run(op: ArchicadOp): Promise<OpResult>;
  /** Activates a worksheet while the task runs. */
  inWorksheet<Result>(
    databaseId: string,
    task: (worksheet: EditedArchicad) => Promise<Result>,
  ): Promise<Result>;
}

export interface CreatedAttribute {
  readonly attributeType:
    | 'ZoneCategory'
    | 'BuildingMaterial'
    | 'Surface'
    | 'PropertyGroup'
    | 'Property'
    | 'ClassificationItem'
    | 'DesignOptionSet'
    | 'DesignOption'
    | 'DesignOptionCombination';
  readonly guid: string;
}

/** The result of one operation. */
export interface OpResult {
  readonly ok: Ids;
  /** Refused elements. Items that could not be created are listed by name, or as "new:" and their index. */
  readonly failed: readonly RefusedElement[];
  readonly created: Ids;
  /**
   * Whether `created` was found by comparing the project before and after the edit, so that its order has no
   * meaning.
   */
  readonly createdUnordered: boolean;
  /** For creations: the id of each requested item, or null if it was not created. */
  readonly createdByItem: readonly (string | null)[] | null;
  readonly createdGroups: Ids;
  readonly createdNavigatorItems: Ids;
  readonly createdAttributes: readonly CreatedAttribute[];
  /**
   * Elements whose lock was really changed. Archicad also accepts elements that are already locked or unlocked.
   */
  readonly relocked: Ids;
  /** Elements of a new worksheet, if it was created as a copy. */
  readonly copiedElements: Ids;
  readonly warnings: readonly string[];
  /** Elements that were recreated under another id. */
  readonly replaced: readonly (readonly [old: string, now: string])[];
  readonly trimsMade: readonly { readonly id: string; readonly trimmer: string }[];
  /** Whether no piece has kept the id of the element that was cut. */
  readonly originalGone: boolean;
  /** Indexes of the moved edges in the request. One element can have both moved and refused edges. */
  readonly movedEdges: readonly number[];
  /**
   * Indexes of the refused links between solids in the request. One element can have both accepted and
   * refused links.
   */
  readonly refusedLinks: readonly number[];
}

export const NOTHING_DONE: OpResult = {
  ok: [],
  failed: [],
  created: [],
  createdUnordered: false,
  createdByItem: null,
  createdGroups: [],
  createdNavigatorItems: [],
  createdAttributes: [],
  relocked: [],
  copiedElements: [],
  warnings: [],
  replaced: [],
  trimsMade: [],
  originalGone: false,
  movedEdges: [],
  refusedLinks: [],
};

/** Whether the operation has changed or created anything that can be listed. */
export const hasEffect = (result: OpResult): boolean => {
  const { ok, created, createdGroups, createdNavigatorItems, createdAttributes } = result;
  return [ok, created, createdGroups, createdNavigatorItems, createdAttributes].some(
    (list) => list.length > 0,
  );
};

/**
 * Returns the ids of what an operation created, in the order of its request, so that a redo can match its new
 * elements with the old ones. Returns null if the order is unknown.
 */
export function createdIdsForUndo(result: OpResult): readonly (string | null)[] | null {
  const { created, createdByItem, createdGroups, createdNavigatorItems, createdAttributes } = result;
  if (createdByItem) return createdByItem;
  if (result.createdUnordered) return created.length === 1 ? created : null;
  const attributes = createdAttributes.map(({ guid }) => guid);
  return [...created, ...createdGroups, ...createdNavigatorItems, ...attributes];
}

/** How to undo one operation, based on data that was read before it ran. */
export interface Undoing {
  /**
   * Returns the operations that undo this one. The list is empty if there is nothing to undo. Returns null if
   * it can't be undone.
   */
  undo(result: OpResult): readonly ArchicadOp[] | null;
  /** Operations that delete data stored for the undo. They run once the step has left the history. */
  readonly cleanup?: readonly ArchicadOp[];
}

/** Position of an operation in a request. */
export interface OpPosition {
  /** First eight characters of the request's key. */
  readonly key8: string;
  readonly index: number;
}

/** Describes one kind of operation. */
export interface OperationKind<Kind extends ArchicadOpKind = ArchicadOpKind> {
  /**
   * Returns the elements that others must not have changed in the meantime. By default, these are the
   * operation's `ids`.
   */
  readonly touches?: (op: ArchicadOp<Kind>) => Ids;
  /** Set if the operation creates, changes or deletes elements, so that they show whether it was done. */
  readonly showsInElements?: true;
  /**
   * Set if the ids of new elements aren't known beforehand. The journal then attributes all changes to the
   * editor while the operation runs.
   */
  readonly makesUnknownIds?: true;
  /** Set if there is nothing to undo or redo. */
  readonly leavesNoStep?: true;
  /**
   * Returns the part of the operation that was carried out, for a redo. By default, a redo repeats the whole
   * operation.
   */
  readonly withoutRefused?: (op: ArchicadOp<Kind>, result: OpResult) => ArchicadOp<Kind>;
  /**
   * Runs the operation and returns the fields that differ from `NOTHING_DONE`. Throws if Archicad refuses the
   * whole operation.
   */
  run(archicad: EditedArchicad, op: ArchicadOp<Kind>): Promise<Partial<OpResult>>;
  /**
   * Called before the operation runs, to read the data that it will change. Throws if Archicad can't be read.
   * Returns null if the data can't be restored. The field itself is null if the operation can never be
   * undone.
   */
  readonly inverse:
    | ((
        op: ArchicadOp<Kind>,
        archicad: EditedArchicad,
        position: OpPosition,
      ) => Undoing | null | Promise<Undoing | null>)
    | null;
}

/** All kinds of operations. Each file defines one family of them. */
export type OperationKinds = { readonly [Kind in ArchicadOpKind]: OperationKind<Kind> };
