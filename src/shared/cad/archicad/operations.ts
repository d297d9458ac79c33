import type { ElementFields } from './elementFields';
import type { NumberedStory } from './followStories';

/** A point in the model, in metres. */
export type OpPoint = readonly [x: number, y: number];
export type OpVector = readonly [x: number, y: number, z: number];

type Fields = Readonly<Record<string, unknown>>;
type Ids = readonly string[];

export type OpLine = readonly [OpPoint, OpPoint];

export interface OpRotation {
  readonly origin: OpPoint;
  /** Angle in radians, counter-clockwise. */
  readonly angle: number;
}

export interface OpParameter {
  readonly name: string;
  readonly value: unknown;
}

/** Settings that every element has, besides the fields of its type. */
export interface ElementHeader {
  readonly layerIndex?: number;
  readonly floorIndex?: number;
  readonly id?: string;
  readonly drawIndex?: number;
}

export interface OpStory {
  readonly index: number;
  readonly name: string;
  readonly level: number;
  readonly dispOnSections: boolean;
}

export interface SolidLink {
  readonly target: string;
  readonly operator: string;
  readonly operation?: string;
  readonly skipHoles?: boolean;
}

type ElementPairs = readonly (readonly [id: string, other: string])[];

/** Edits that change the shape of elements, one for each tool. */
export type GeometryCommand =
  | { readonly command: 'split'; readonly line: OpLine }
  | {
      readonly command: 'adjust';
      readonly target: { readonly line: OpLine } | { readonly id: string };
    }
  | { readonly command: 'intersect'; readonly pairs: ElementPairs }
  | { readonly command: 'fillet'; readonly pairs: ElementPairs; readonly radius: number }
  | {
      readonly command: 'chamfer';
      readonly pairs: ElementPairs;
      readonly distance1: number;
      readonly distance2?: number;
    }
  | { readonly command: 'offsetEdge'; readonly edges: readonly OffsetEdge[] }
  /** Removes the piece at the given point after splitting the element at the cuts. */
  | { readonly command: 'trim'; readonly cuts: readonly OpLine[]; readonly at: OpPoint }
  | { readonly command: 'setGeometry'; readonly fields: Fields }
  /** Cuts a wall or line, and moves the new ends to the given point. */
  | { readonly command: 'wallNode'; readonly line: OpLine; readonly at: OpPoint }
  /** Moves the corners that lie inside the polygon. */
  | { readonly command: 'stretch'; readonly polygon: readonly OpPoint[]; readonly vector: OpVector }
  | {
      readonly command: 'resize';
      readonly origin: OpPoint;
      readonly ratio: number;
      readonly copy?: boolean;
    };

export interface OffsetEdge {
  readonly id: string;
  /** Index of the contour: 0, the default, is the outline, and the holes follow. */
  readonly contour?: number;
  readonly edge: number;
  readonly offset: number;
}

/** Types of elements that Archicad can create for Dolva. */
export type CreatedType =
  | ('Wall' | 'Column' | 'Beam' | 'Slab' | 'Roof' | 'Shell' | 'Mesh' | 'Morph' | 'Zone' | 'Stair' | 'Railing')
  | ('Door' | 'Window' | 'Opening' | 'Skylight' | 'CurtainWall' | 'Object' | 'Lamp')
  | ('Line' | 'Arc' | 'Circle' | 'PolyLine' | 'Spline' | 'Hatch' | 'Hotspot' | 'GridElement' | 'Worksheet')
  | ('Text' | 'Label' | 'Dimension' | 'LevelDimension' | 'RadialDimension' | 'AngleDimension');

/**
 * Arguments of each kind of edit. `before` always holds the values that the user saw before the edit: undo
 * restores them, and values that others have changed since aren't overwritten. It is never sent to Archicad.
 */
interface Arguments {
  'ac.move': { readonly ids: Ids; readonly by: OpVector; readonly copy?: boolean };
  'ac.rotate': { readonly ids: Ids; readonly copy?: boolean } & OpRotation;
  'ac.mirror': { readonly ids: Ids; readonly axis: readonly [OpPoint, OpPoint]; readonly copy?: boolean };
  'ac.multiply': {
    readonly ids: Ids;
    readonly count: number;
    readonly by?: OpVector;
    readonly rotation?: OpRotation;
    /** Whether `by` or the angle is the total, which is divided among the copies. */
    readonly distribute?: boolean;
  };
  'ac.paste': {
    readonly ids: Ids;
    readonly by: OpVector;
    readonly cut?: boolean;
    readonly floorIndex?: number;
  };
  'ac.delete': { readonly ids: Ids };

  'ac.geom': { readonly ids: Ids } & GeometryCommand;
  'ac.create': { readonly kind: CreatedType; readonly items: readonly Fields[]; readonly hostIds?: Ids };
  'ac.dimension.replace': { readonly id: string; readonly item: Fields };

  'ac.header': { readonly ids: Ids; readonly set: ElementHeader };
  'ac.modify': {
    readonly elementType: string;
    readonly ids: Ids;
    readonly fields: ElementFields;
    /**
     * Elements that this edit depends on: if one of them was changed by someone else, the edit is refused.
     */
    readonly hostIds?: Ids;
  };
  'ac.property': { readonly ids: Ids; readonly propertyId: string; readonly value: unknown };
  'ac.classification': { readonly ids: Ids; readonly systemId: string; readonly itemId?: string | null };
  'ac.category': { readonly ids: Ids; readonly type: string; readonly valueId: string };
  'ac.gdl': { readonly ids: Ids; readonly params: readonly OpParameter[] };
  'ac.marker': { readonly ids: Ids; readonly params: readonly OpParameter[] };
  'ac.libPart': { readonly ids: Ids; readonly libraryPart: string };

  'ac.favorite': {
    readonly ids: Ids;
    readonly favorite: string;
    readonly applySettings?: boolean;
    readonly applyClassifications?: boolean;
    readonly applyCategories?: boolean;
    readonly applyProperties?: boolean;
    readonly keepFields?: readonly string[];
  };
  'ac.favorites.delete': { readonly names: readonly string[] };
  'ac.group': {
    readonly ids: Ids;
    /**
     * Group that this one recreates. It is reported as replaced, because earlier undo steps still refer to
     * it.
     */
    readonly recreates?: string;
  };
  'ac.ungroup': { readonly groupIds: Ids };
  'ac.lock': { readonly ids: Ids };
  'ac.unlock': { readonly ids: Ids };
  'ac.reserve': { readonly ids: Ids };
  'ac.release': { readonly ids: Ids };
  'ac.trim': { readonly ids: Ids; readonly trimmer?: string; readonly trimType?: string };
  'ac.untrim': {
    readonly pairs?: readonly { readonly id: string; readonly trimmer: string; readonly trimType?: string }[];
    readonly elements?: Ids;
  };
  'ac.merge': { readonly ids: Ids };
  'ac.solidLink': { readonly links: readonly SolidLink[] };
  'ac.solidUnlink': { readonly links: readonly SolidLink[] };

  'ac.stories': {
    readonly stories: readonly OpStory[];
    /**
     * Values that are the same in both lists keep their current value in Archicad, and stories that were
     * added there since then are kept.
     */
    readonly before?: readonly OpStory[];
    /** Indexes of the stories that may be deleted together with their elements. */
    readonly allowDelete?: readonly number[];
  };
  'ac.attr.save': {
    readonly attributeType: string;
    readonly items: readonly {
      readonly data: Fields;
      readonly before?: Fields;
      /** Names of the only fields to write. All other fields keep their current value in Archicad. */
      readonly only?: readonly string[];
    }[];
  };
  'ac.attr.delete': {
    readonly attributes: readonly { readonly attributeType: string; readonly guid: string }[];
  };
  'ac.prop.groupCreate': { readonly name: string };
  'ac.prop.groupDelete': { readonly groupIds: Ids };
  'ac.prop.create': {
    readonly name: string;
    readonly description?: string;
    readonly type: string;
    readonly group: string;
    readonly isEditable?: boolean;
  };
  'ac.prop.update': { readonly propertyId: string; readonly set: Fields; readonly before?: Fields };
  'ac.prop.delete': { readonly propertyIds: Ids };
  'ac.class.create': {
    readonly system: string;
    readonly parent?: string;
    readonly id: string;
    readonly name: string;
    readonly description?: string;
  };
  'ac.class.update': { readonly itemId: string; readonly set: Fields; readonly before?: Fields };
  'ac.class.delete': { readonly itemIds: Ids };

  'ac.option.move': {
    readonly pairs: readonly { readonly id: string; readonly option?: string | null }[];
  };
  'ac.option.setCreate': { readonly name: string };
  'ac.option.setRename': { readonly setId: string; readonly name: string; readonly before?: string | null };
  'ac.option.setDelete': { readonly setIds: Ids };
  'ac.option.create': { readonly set: string; readonly name: string; readonly code: string };
  'ac.option.rename': {
    readonly optionId: string;
    readonly name?: string;
    readonly code?: string;
    readonly before?: { readonly name?: string; readonly code?: string };
  };
  'ac.option.delete': { readonly optionIds: Ids };
  'ac.option.comboCreate': { readonly name: string; readonly active: Ids };
  'ac.option.comboRename': {
    readonly comboId: string;
    readonly name: string;
    readonly before?: string | null;
  };
  'ac.option.comboActive': { readonly comboId: string; readonly active: Ids; readonly before?: Ids };
  'ac.option.comboDelete': { readonly comboIds: Ids };
  'ac.prefs': { readonly set: Fields };
  'ac.projectNotes': { readonly set: Fields; readonly before?: Fields };

  'ac.nav.rename': {
    readonly itemId: string;
    readonly name?: string;
    readonly id?: string;
    readonly before?: { readonly name?: string; readonly id?: string };
  };
  'ac.nav.delete': {
    readonly itemIds: Ids;
    /**
     * Elements that the items had from the beginning, if they are new worksheets. Undo deletes no worksheet
     * that has others.
     */
    readonly contents?: Ids;
  };
  'ac.nav.clone': { readonly itemId: string; readonly parentId: string };
  'ac.worksheet.create': { readonly name: string; readonly referenceId: string };
  'ac.worksheet.duplicate': {
    readonly sourceId: string;
    readonly name: string;
    readonly referenceId: string;
  };
}

export type ArchicadOpKind = keyof Arguments;

export type KindWithoutIds = {
  [Kind in ArchicadOpKind]: Arguments[Kind] extends { readonly ids: Ids } ? never : Kind;
}[ArchicadOpKind];

/** What an edit without `ids` changes: other content of the active drawing, or the whole project. */
const SUBJECTS: Readonly<Record<KindWithoutIds, 'drawing' | 'project'>> = {
  'ac.create': 'drawing',
  'ac.dimension.replace': 'drawing',
  'ac.favorites.delete': 'project',
  'ac.ungroup': 'drawing',
  'ac.untrim': 'drawing',
  'ac.solidLink': 'drawing',
  'ac.solidUnlink': 'drawing',
  'ac.stories': 'project',
  'ac.attr.save': 'project',
  'ac.attr.delete': 'project',
  'ac.prop.groupCreate': 'project',
  'ac.prop.groupDelete': 'project',
  'ac.prop.create': 'project',
  'ac.prop.update': 'project',
  'ac.prop.delete': 'project',
  'ac.class.create': 'project',
  'ac.class.update': 'project',
  'ac.class.delete': 'project',
  'ac.option.move': 'project',
  'ac.option.setCreate': 'project',
  'ac.option.setRename': 'project',
  'ac.option.setDelete': 'project',
  'ac.option.create': 'project',
  'ac.option.rename': 'project',
  'ac.option.delete': 'project',
  'ac.option.comboCreate': 'project',
  'ac.option.comboRename': 'project',
  'ac.option.comboActive': 'project',
  'ac.option.comboDelete': 'project',
  'ac.prefs': 'project',
  'ac.projectNotes': 'project',
  'ac.nav.rename': 'project',
  'ac.nav.delete': 'project',
  'ac.nav.clone': 'project',
  'ac.worksheet.create': 'project',
  'ac.worksheet.duplicate': 'project',
};

const subjects: ReadonlyMap<string, 'drawing' | 'project'> = new Map(Object.entries(SUBJECTS));

export const subjectOfOp = (kind: ArchicadOpKind) => subjects.get(kind) ?? 'elements';

/** One edit of a project in Dolva's own terms. The core translates it into Archicad's commands. */
export type ArchicadOp<Kind extends ArchicadOpKind = ArchicadOpKind> = {
  [Each in Kind]: { readonly op: Each } & Arguments[Each];
}[Kind];

export interface ArchicadOpsRequest {
  /** UUID, new for each request. */
  readonly key: string;
  /** Name of the undo step. */
  readonly label: string;
  /** Worksheet to edit; missing for the floor plan. */
  readonly databaseId?: string;
  /** Revision that the edit is based on. */
  readonly expected: { readonly revision: string | null };
  /** Operations, run in this order and undone together. */
  readonly operations: readonly ArchicadOp[];
  /**
   * Stories to which the numbers and heights in `operations` refer. If Archicad has renumbered or moved them
   * since, the core converts these values.
   */
  readonly stories?: readonly NumberedStory[];
}

export interface ArchicadUndoState {
  readonly canUndo: boolean;
  readonly canRedo: boolean;
  /** Identifies the next step to undo. Labels don't, because several steps can have the same one. */
  readonly undoKey: string | null;
  readonly redoKey: string | null;
  readonly undoLabel: string | null;
  readonly redoLabel: string | null;
  /** Whether elements of the step were changed in Archicad afterwards. */
  readonly undoChanged: boolean;
  /** Whether the step can't be undone. */
  readonly undoBlocked: boolean;
}

/** What the user has agreed to when a step is undone or redone. */
export interface ArchicadStepOptions {
  /** Whether to run the step although that overwrites or deletes what others have made since. */
  readonly force?: boolean;
  /** Key of the step that the user was asked about. If another one is next, nothing is undone or redone. */
  readonly key?: string;
}

export const NO_UNDO: ArchicadUndoState = {
  canUndo: false,
  canRedo: false,
  undoKey: null,
  redoKey: null,
  undoLabel: null,
  redoLabel: null,
  undoChanged: false,
  undoBlocked: false,
};

export interface RefusedElement {
  readonly id: string;
  readonly message: string;
  /**
   * Whether Dolva didn't send the edit of this element, because someone else had changed the element or deleted
   * its story in the meantime.
   */
  readonly isHeldBack?: boolean;
}

export interface ArchicadOpsResult {
  readonly created: Ids;
  readonly ids: Ids;
  readonly failed: readonly RefusedElement[];
  readonly createdGroups: Ids;
  readonly createdNavigatorItems: Ids;
  /**
   * Ids of the new elements, one list for each operation. The list is null if it isn't known which item
   * created which element.
   */
  readonly createdByOp: readonly (readonly (string | null)[] | null)[];
  readonly warnings?: readonly string[];
  /** Elements that Archicad recreated under a new id. */
  readonly replaced?: readonly (readonly [old: string, now: string])[];
  readonly revisionAfter: string;
  readonly undo: ArchicadUndoState;
}

/** Result of an edit, an undo or a redo. Only `ok` changes the undo history. */
export type ArchicadOpsOutcome =
  | { readonly status: 'ok'; readonly result: ArchicadOpsResult }
  | { readonly status: 'busy' | 'offline' | 'outdated' | 'dialog'; readonly message: string }
  /** The edit was sent but the response was lost, so it isn't known whether Archicad carried it out. */
  | { readonly status: 'unknown'; readonly message: string }
  | {
      readonly status: 'stale';
      readonly message: string;
      readonly expected: string | null;
      readonly current: string;
      /** Elements that someone else changed; empty if they can't be determined. */
      readonly ids: Ids;
    }
  | {
      readonly status: 'rejected';
      readonly message: string;
      readonly failed: readonly RefusedElement[];
    }
  | { readonly status: 'failed'; readonly code: string; readonly message: string }
  | {
      readonly status: 'not_undoable' | 'changed';
      readonly message: string;
      readonly undo: ArchicadUndoState;
    };

/** Types of elements whose former outline undo can restore after a command that reshapes them. */
export const RESHAPED_TYPES = [
  'Wall',
  'Beam',
  'Line',
  'Arc',
  'Circle',
  'PolyLine',
  'Spline',
  'Slab',
  'Roof',
  'Zone',
  'Hatch',
] as const;

/** Reasons for refusing to rotate or mirror a door or window. The editor and the core both use them. */
export const OPENING_REFUSALS = {
  rotatedCopy: 'A door or window turned in place lands on itself. Copy it along its wall instead.',
  mirroredCopy: 'Mirror a Copy does not work on a door or window on its own. Copy it along its wall instead.',
  mirroredAlong:
    'Mirrored along its wall, a door or window lands off the wall. Pick an axis across the wall.',
} as const;

/** Prefix of the favorites that store the previous settings of elements for undo. */
export const UNDO_FAVORITE = 'Dolva undo ';
