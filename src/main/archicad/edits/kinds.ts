import type { ArchicadOp, ArchicadOpKind, RefusedElement } from '../../../shared/cad/archicad/operations';

type Fields = Readonly<Record<string, unknown>>;
type Ids = readonly string[];

/** The Archicad that edits run in: nothing else happens there meanwhile, and the right window is in front. */
export interface EditedArchicad {
  readonly port: number;
  /** A worksheet is in front, not the floor plan. */
  readonly isWorksheet: boolean;
  /** An undo or redo runs, not an edit that a dialog could try again. */
  readonly isStep: boolean;
  /** A command of the add-on. Throws `ArchicadBridgeError` when it is refused as a whole. */
  tapir(name: string, parameters?: Fields, timeoutMs?: number): Promise<Fields>;
  /** One of Archicad's own. */
  official(name: string, parameters?: Fields): Promise<Fields>;
  /** Another operation as a part of this one. */
  run(op: ArchicadOp): Promise<OpResult>;
  /** Brings a worksheet to the front for the task. */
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

/** What one operation did. */
export interface OpResult {
  readonly ok: Ids;
  /** Beside elements also what could not be made, as "new:" and its place, or by its name. */
  readonly failed: readonly RefusedElement[];
  readonly created: Ids;
  /** `created` was found by comparing the project before and after, so that places in it mean nothing. */
  readonly createdUnordered: boolean;
  /** Of a creation: an entry an item, null where it failed. */
  readonly createdByItem: readonly (string | null)[] | null;
  readonly createdGroups: Ids;
  readonly createdNavigatorItems: Ids;
  readonly createdAttributes: readonly CreatedAttribute[];
  readonly warnings: readonly string[];
  /** Elements that were made again under another id. */
  readonly replaced: readonly (readonly [old: string, now: string])[];
  readonly trimsMade: readonly { readonly id: string; readonly trimmer: string }[];
  /** No piece kept the id of the element that was cut. */
  readonly originalGone: boolean;
  /** Places in the list of edges to move: an element can have both moved and refused ones. */
  readonly movedEdges: readonly number[];
  /** Places in the list of solids to link or part: the same holds for them. */
  readonly refusedLinks: readonly number[];
  /** Why no later try can do it either: what it names was deleted, or changed by others. Null if one can. */
  readonly lapsed: string | null;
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
  warnings: [],
  replaced: [],
  trimsMade: [],
  originalGone: false,
  movedEdges: [],
  refusedLinks: [],
  lapsed: null,
};

/** Whether it changed or made anything that can be listed. */
export const hasEffect = (result: OpResult): boolean => {
  const { ok, created, createdGroups, createdNavigatorItems, createdAttributes } = result;
  return [ok, created, createdGroups, createdNavigatorItems, createdAttributes].some(
    (list) => list.length > 0,
  );
};

/**
 * Returns the ids of what an operation created, in the order of its request, so that a redo can match its new elements
 * with the old ones. Returns null if the order is unknown.
 */
export function createdIdsForUndo(result: OpResult): readonly (string | null)[] | null {
  const { created, createdByItem, createdGroups, createdNavigatorItems, createdAttributes } = result;
  if (createdByItem) return createdByItem;
  if (result.createdUnordered) return created.length === 1 ? created : null;
  const attributes = createdAttributes.map(({ guid }) => guid);
  return [...created, ...createdGroups, ...createdNavigatorItems, ...attributes];
}

/** How to take one operation back, as far as Archicad had to be asked before it ran. */
export interface Undoing {
  /** An empty list when there is nothing to take back; null when nobody can. */
  undo(result: OpResult): readonly ArchicadOp[] | null;
  /** What the way back needs in the project until its step has left the history. */
  readonly cleanup?: readonly ArchicadOp[];
}

/** Where in a request an operation stands. */
export interface OpPlace {
  /** The first characters of the request's key. */
  readonly key8: string;
  readonly index: number;
}

/** Everything that Dolva knows about one kind of operation. */
export interface OperationKind<Kind extends ArchicadOpKind = ArchicadOpKind> {
  /** The elements whose changes by others would make it wrong: its `ids`, unless told otherwise. */
  readonly touches?: (op: ArchicadOp<Kind>) => Ids;
  /** Its elements are made, moved, changed or deleted, so that they tell whether it was done. */
  readonly showsInElements?: true;
  /** One command does all of it: once its elements have changed, it is done. */
  readonly isOneCommand?: (op: ArchicadOp<Kind>) => boolean;
  /** Nobody knows the ids of its new elements before: the journal then takes every change meanwhile for the editor's. */
  readonly makesUnknownIds?: true;
  /** There is nothing to take back, nor to do again. */
  readonly leavesNoStep?: true;
  /** Answers what it did beside nothing. Throws when Archicad refuses it as a whole. */
  run(archicad: EditedArchicad, op: ArchicadOp<Kind>): Promise<Partial<OpResult>>;
  /**
   * Called before it runs, to read what it is about to change. Throws when Archicad can't be read; answers null
   * when what was read can't be put back. Null itself for what never can be undone.
   */
  readonly inverse:
    | ((
        op: ArchicadOp<Kind>,
        archicad: EditedArchicad,
        place: OpPlace,
      ) => Undoing | null | Promise<Undoing | null>)
    | null;
}

/** All of them; a family is a file with some. */
export type OperationKinds = { readonly [Kind in ArchicadOpKind]: OperationKind<Kind> };
