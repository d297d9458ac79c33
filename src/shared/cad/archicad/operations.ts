import type { ElementFields } from './elementFields';

/** Model metres. */
export type OpPoint = readonly [x: number, y: number];
export type OpVector = readonly [x: number, y: number, z: number];

type Fields = Readonly<Record<string, unknown>>;
type Ids = readonly string[];

export type OpLine = readonly [OpPoint, OpPoint];

export interface OpRotation {
  readonly origin: OpPoint;
  /** Radians, counter-clockwise. */
  readonly angle: number;
}

export interface OpParameter {
  readonly name: string;
  readonly value: unknown;
}

/** What an element has beside the details of its type. */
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

/** What changes the shape of elements, by the tool that does it. */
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
  /** Takes away the piece at the point, out of those that the cuts make. */
  | { readonly command: 'trim'; readonly cuts: readonly OpLine[]; readonly at: OpPoint }
  | { readonly command: 'setGeometry'; readonly fields: Fields }
  /** Cuts a wall or a line across, and brings the new ends to the point. */
  | { readonly command: 'wallNode'; readonly line: OpLine; readonly at: OpPoint }
  /** Moves the corners that lie in the polygon. */
  | { readonly command: 'stretch'; readonly polygon: readonly OpPoint[]; readonly vector: OpVector }
  | {
      readonly command: 'resize';
      readonly origin: OpPoint;
      readonly ratio: number;
      readonly copy?: boolean;
    };

export interface OffsetEdge {
  readonly id: string;
  /** The outline is 0, as without it; holes follow. */
  readonly contour?: number;
  readonly edge: number;
  readonly offset: number;
}

/** What Archicad can be asked to make. */
export type CreatedType =
  | ('Wall' | 'Column' | 'Beam' | 'Slab' | 'Roof' | 'Shell' | 'Mesh' | 'Morph' | 'Zone' | 'Stair' | 'Railing')
  | ('Door' | 'Window' | 'Opening' | 'Skylight' | 'CurtainWall' | 'Object' | 'Lamp')
  | ('Line' | 'Arc' | 'Circle' | 'PolyLine' | 'Spline' | 'Hatch' | 'Hotspot' | 'GridElement' | 'Worksheet')
  | ('Text' | 'Label' | 'Dimension' | 'LevelDimension' | 'RadialDimension' | 'AngleDimension');

/** The arguments of every kind of edit. `before` holds old values, for undo; Archicad never gets it. */
interface Arguments {
  'ac.move': { readonly ids: Ids; readonly by: OpVector; readonly copy?: boolean };
  'ac.rotate': { readonly ids: Ids; readonly copy?: boolean } & OpRotation;
  'ac.mirror': { readonly ids: Ids; readonly axis: readonly [OpPoint, OpPoint]; readonly copy?: boolean };
  'ac.multiply': {
    readonly ids: Ids;
    readonly count: number;
    readonly by?: OpVector;
    readonly rotation?: OpRotation;
    /** `by`, or the angle, is the whole way, which the copies share. */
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
    /** Elements whose own changes would make this edit wrong. */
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
    /** The group that this one is made in place of; reported as replaced, since earlier steps still name it. */
    readonly before?: string;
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
    /** The list that was changed: what is the same in both keeps Archicad's value, and what is new there stays. */
    readonly before?: readonly OpStory[];
    /** The indexes of those that may go with what stands on them. */
    readonly allowDelete?: readonly number[];
  };
  'ac.attr.save': {
    readonly attributeType: string;
    readonly items: readonly {
      readonly data: Fields;
      /** As it was read: by now it may have been changed in Archicad, and is left alone then. */
      readonly before?: Fields;
      /** Only these fields are written, over all others as they are by now. */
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
  'ac.nav.delete': { readonly itemIds: Ids };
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

/** What an edit without `ids` changes: something else in the drawing that is shown, or the whole project. */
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

/** One edit of a project, as Dolva names it; the core turns it into Archicad's own commands. */
export type ArchicadOp<Kind extends ArchicadOpKind = ArchicadOpKind> = {
  [Each in Kind]: { readonly op: Each } & Arguments[Each];
}[Kind];

export interface ArchicadOpsRequest {
  /** A fresh UUID. */
  readonly key: string;
  /** What undo calls it. */
  readonly label: string;
  /** The worksheet to work in; absent on the floor plan. */
  readonly databaseId?: string;
  /** The revision that the edit was made on. */
  readonly expected: { readonly revision: string | null };
  /** Run in this order, and undone as one. */
  readonly operations: readonly ArchicadOp[];
}

export interface ArchicadUndoState {
  readonly canUndo: boolean;
  readonly canRedo: boolean;
  readonly undoLabel: string | null;
  readonly redoLabel: string | null;
  /** What the step made has changed in Archicad since. */
  readonly undoChanged: boolean;
  /** The step can't be taken back. */
  readonly undoBlocked: boolean;
}

export const NO_UNDO: ArchicadUndoState = {
  canUndo: false,
  canRedo: false,
  undoLabel: null,
  redoLabel: null,
  undoChanged: false,
  undoBlocked: false,
};

export interface RefusedElement {
  readonly id: string;
  readonly message: string;
  /** Dolva did not send it, because somebody else changed it meanwhile. */
  readonly isHeldBack?: boolean;
}

export interface ArchicadOpsResult {
  readonly created: Ids;
  readonly ids: Ids;
  readonly failed: readonly RefusedElement[];
  readonly createdGroups: Ids;
  readonly createdNavigatorItems: Ids;
  /** An entry an operation; null where nobody can say which item made which element. */
  readonly createdByOp: readonly (readonly (string | null)[] | null)[];
  readonly warnings?: readonly string[];
  /** Elements that Archicad made again under another id. */
  readonly replaced?: readonly (readonly [old: string, now: string])[];
  readonly revisionAfter: string;
  readonly undo: ArchicadUndoState;
}

/** What became of an edit, an undo or a redo. Only `ok` changed the history. */
export type ArchicadOpsOutcome =
  | { readonly status: 'ok'; readonly result: ArchicadOpsResult }
  | { readonly status: 'busy' | 'offline' | 'outdated' | 'dialog'; readonly message: string }
  /** It was sent and its answer got lost, so that it may have been done or not. */
  | { readonly status: 'unknown'; readonly message: string }
  | {
      readonly status: 'stale';
      readonly message: string;
      readonly expected: string | null;
      readonly current: string;
      /** The elements that somebody else changed; empty when nobody can say which. */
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

/** Why a door or window isn't turned or mirrored. The editor and the core both refuse it. */
export const OPENING_REFUSALS = {
  rotatedCopy: 'A door or window turned in place lands on itself. Copy it along its wall instead.',
  mirroredCopy: 'Mirror a Copy does not work on a door or window on its own. Copy it along its wall instead.',
  mirroredAlong:
    'Mirrored along its wall, a door or window lands off the wall. Pick an axis across the wall.',
} as const;

/** What the names of favorites begin with in which the old settings of elements are kept for undo. */
export const UNDO_FAVORITE = 'Dolva undo ';
