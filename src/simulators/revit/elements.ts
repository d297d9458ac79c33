import type { Point, Ring } from '../geometry/points';
import type { Corner } from '../geometry/solids';
import type { Flight } from '../house/fittings';

/** What an element looks like. Heights are in metres above its level unless told otherwise. */
export type Shape =
  | {
      readonly kind: 'wall';
      readonly a: Point;
      readonly b: Point;
      /** For a curved one; above zero when it turns left on its way from `a` to `b`. */
      readonly angle: number;
      /** How far its faces lie from the line between its ends. */
      readonly left: number;
      readonly right: number;
      /** Its outside is to the right of its way. */
      readonly flipped: boolean;
      readonly bottom: number;
      readonly height: number;
    }
  | {
      readonly kind: 'opening';
      /** From the beginning of its wall to its middle. */
      readonly along: number;
      readonly width: number;
      readonly height: number;
      readonly sill: number;
      /** Hinged at the side nearer to the wall's end. */
      readonly handFlipped: boolean;
      /** Opens to the right of the wall's way. */
      readonly facingFlipped: boolean;
    }
  | {
      readonly kind: 'plate';
      readonly outline: Ring;
      readonly holes: readonly Ring[];
      readonly top: number;
      readonly thickness: number;
    }
  /** Heights above project zero. */
  | {
      readonly kind: 'roof';
      readonly corners: readonly Corner[];
      readonly thickness: number;
      /** In degrees, of each edge, 0 for none; without them it is one plane. */
      readonly slopes?: readonly number[];
    }
  /** Without an outline it lies in no enclosed region. */
  | { readonly kind: 'room'; readonly at: Point; readonly outline: Ring }
  | {
      readonly kind: 'column';
      readonly at: Point;
      readonly width: number;
      readonly depth: number;
      readonly angle: number;
      readonly round: boolean;
      readonly bottom: number;
      readonly height: number;
    }
  | {
      readonly kind: 'beam';
      readonly a: Point;
      readonly b: Point;
      readonly width: number;
      readonly depth: number;
      readonly top: number;
    }
  /** A duct, a pipe, a cable tray or a conduit; its ends lie at heights above project zero. */
  | {
      readonly kind: 'run';
      readonly a: Corner;
      readonly b: Corner;
      /** Of a round one its diameter. */
      readonly width: number;
      readonly height: number;
      readonly isRound: boolean;
      /** Null for what carries cables. */
      readonly system: string | null;
      /** From the line that was drawn to the middle of its body, where that is not the same. */
      readonly shift?: Corner;
    }
  /** Joins runs; its middle lies at a height above project zero. */
  | {
      readonly kind: 'fitting';
      readonly at: Corner;
      readonly angle: number;
      readonly width: number;
      readonly height: number;
    }
  | {
      readonly kind: 'stair';
      readonly flights: readonly Flight[];
      readonly bottom: number;
      readonly height: number;
    }
  /** A closed one ends at its first point. */
  | { readonly kind: 'railing'; readonly line: Ring; readonly height: number; readonly bottom?: number }
  | {
      readonly kind: 'object';
      readonly at: Point;
      readonly angle: number;
      readonly size: { readonly x: number; readonly y: number; readonly z: number };
      readonly bottom: number;
    }
  | { readonly kind: 'grid'; readonly a: Point; readonly b: Point }
  | {
      readonly kind: 'text';
      readonly at: Point;
      readonly text: string;
      readonly mm: number;
      readonly leader?: Point;
      /** About its point. */
      readonly align?: 'left' | 'center' | 'right';
      /** On paper, in millimetres; without one it never wraps. */
      readonly width?: number;
    }
  | { readonly kind: 'lines'; readonly points: Ring; readonly style?: string }
  | { readonly kind: 'region'; readonly outline: Ring; readonly holes?: readonly Ring[] }
  /** With the number of its revision. */
  | { readonly kind: 'cloud'; readonly outline: Ring; readonly revision: number }
  | {
      readonly kind: 'dimension';
      readonly points: Ring;
      readonly way: Point;
      readonly line: Point;
      /** With them it follows what it measures, in place of its points. */
      readonly references?: readonly DimensionReference[];
    }
  /** Its leader goes from the point over the first of these to the second. */
  | { readonly kind: 'spot'; readonly at: Point; readonly level: number; readonly leader?: Ring }
  /** Names the element that it hangs on, or says its keynote. */
  | {
      readonly kind: 'tag';
      readonly at: Point;
      readonly hasLeader?: boolean;
      readonly isUpright?: boolean;
      readonly key?: string;
    }
  /** Above project zero. */
  | { readonly kind: 'level'; readonly elevation: number }
  | {
      readonly kind: 'view';
      readonly type: 'FloorPlan' | 'CeilingPlan' | 'Section' | 'ThreeD' | 'DrawingSheet';
      readonly scale: number;
      readonly isTemplate: boolean;
      /** The number of a sheet, or the id of the one that a view lies on. */
      readonly number?: string;
      readonly sheet?: number;
    };

export interface DimensionReference {
  readonly element: number;
  /** "exterior", "interior", "start" or "end" of a wall, "center" of a door or window; null for a grid. */
  readonly face: string | null;
}

export type ShapeKind = Shape['kind'];

/** Of one of its own connectors to that of another element; a fitting has none, and a run may be met midway. */
export interface Join {
  readonly own: number | null;
  readonly to: number;
  readonly connector: number | null;
}

export interface Element {
  readonly id: number;
  readonly uniqueId: string;
  readonly category: CategoryId;
  /** Null for what has no type, such as a room. */
  readonly type: number | null;
  readonly name: string;
  readonly level: number | null;
  /** The view that it is written onto. */
  readonly view: number | null;
  /** It goes when this one is deleted. */
  readonly host: number | null;
  readonly pinned: boolean;
  /** Those that came with it; what it was joined to later is told there. */
  readonly joins?: readonly Join[];
  /** Parameters that say nothing of the shape, by their built-in names. */
  readonly values: Readonly<Record<string, unknown>>;
  readonly shape: Shape;
  /** The number of the change that made it so. */
  readonly version: number;
}

/** Revit's built-in categories, with their names and the classes of their elements. */
export const categories = {
  OST_Walls: { name: 'Walls', class: 'Wall' },
  OST_Doors: { name: 'Doors', class: 'FamilyInstance' },
  OST_Windows: { name: 'Windows', class: 'FamilyInstance' },
  OST_Floors: { name: 'Floors', class: 'Floor' },
  OST_Roofs: { name: 'Roofs', class: 'FootPrintRoof' },
  OST_Ceilings: { name: 'Ceilings', class: 'Ceiling' },
  OST_Rooms: { name: 'Rooms', class: 'Room' },
  OST_MEPSpaces: { name: 'Spaces', class: 'Space' },
  OST_Columns: { name: 'Columns', class: 'FamilyInstance' },
  OST_StructuralFraming: { name: 'Structural Framing', class: 'FamilyInstance' },
  OST_DuctCurves: { name: 'Ducts', class: 'Duct' },
  OST_PipeCurves: { name: 'Pipes', class: 'Pipe' },
  OST_CableTray: { name: 'Cable Trays', class: 'CableTray' },
  OST_Conduit: { name: 'Conduits', class: 'Conduit' },
  OST_DuctFitting: { name: 'Duct Fittings', class: 'FamilyInstance' },
  OST_PipeFitting: { name: 'Pipe Fittings', class: 'FamilyInstance' },
  OST_CableTrayFitting: { name: 'Cable Tray Fittings', class: 'FamilyInstance' },
  OST_ConduitFitting: { name: 'Conduit Fittings', class: 'FamilyInstance' },
  OST_MechanicalEquipment: { name: 'Mechanical Equipment', class: 'FamilyInstance' },
  OST_Stairs: { name: 'Stairs', class: 'Stairs' },
  OST_StairsRailing: { name: 'Railings', class: 'Railing' },
  OST_Furniture: { name: 'Furniture', class: 'FamilyInstance' },
  OST_PlumbingFixtures: { name: 'Plumbing Fixtures', class: 'FamilyInstance' },
  OST_LightingFixtures: { name: 'Lighting Fixtures', class: 'FamilyInstance' },
  OST_Planting: { name: 'Planting', class: 'FamilyInstance' },
  OST_Grids: { name: 'Grids', class: 'Grid' },
  OST_TextNotes: { name: 'Text Notes', class: 'TextNote' },
  OST_Lines: { name: 'Lines', class: 'DetailLine' },
  OST_DetailComponents: { name: 'Detail Items', class: 'FilledRegion' },
  OST_RevisionClouds: { name: 'Revision Clouds', class: 'RevisionCloud' },
  OST_Dimensions: { name: 'Dimensions', class: 'Dimension' },
  OST_SpotElevations: { name: 'Spot Elevations', class: 'SpotDimension' },
  OST_DoorTags: { name: 'Door Tags', class: 'IndependentTag' },
  OST_WindowTags: { name: 'Window Tags', class: 'IndependentTag' },
  OST_WallTags: { name: 'Wall Tags', class: 'IndependentTag' },
  OST_RoomTags: { name: 'Room Tags', class: 'RoomTag' },
  OST_MEPSpaceTags: { name: 'Space Tags', class: 'SpaceTag' },
  OST_FloorTags: { name: 'Floor Tags', class: 'IndependentTag' },
  OST_CeilingTags: { name: 'Ceiling Tags', class: 'IndependentTag' },
  OST_RoofTags: { name: 'Roof Tags', class: 'IndependentTag' },
  OST_ColumnTags: { name: 'Column Tags', class: 'IndependentTag' },
  OST_StructuralFramingTags: { name: 'Structural Framing Tags', class: 'IndependentTag' },
  OST_FurnitureTags: { name: 'Furniture Tags', class: 'IndependentTag' },
  OST_DuctTags: { name: 'Duct Tags', class: 'IndependentTag' },
  OST_PipeTags: { name: 'Pipe Tags', class: 'IndependentTag' },
  OST_MechanicalEquipmentTags: { name: 'Mechanical Equipment Tags', class: 'IndependentTag' },
  OST_PlumbingFixtureTags: { name: 'Plumbing Fixture Tags', class: 'IndependentTag' },
  OST_LightingFixtureTags: { name: 'Lighting Fixture Tags', class: 'IndependentTag' },
  OST_StairsTags: { name: 'Stair Tags', class: 'IndependentTag' },
  OST_KeynoteTags: { name: 'Keynote Tags', class: 'IndependentTag' },
  OST_Levels: { name: 'Levels', class: 'Level' },
  OST_Views: { name: 'Views', class: 'View' },
  OST_Sheets: { name: 'Sheets', class: 'ViewSheet' },
} as const;

export type CategoryId = keyof typeof categories;

export const isCategory = (id: string): id is CategoryId => Object.hasOwn(categories, id);

/** The elements that a plan, a model or an index have to do with, and not the levels and views themselves. */
export const isPlaced = ({ shape }: Element): boolean => shape.kind !== 'level' && shape.kind !== 'view';

export interface ElementType {
  readonly id: number;
  readonly category: CategoryId;
  readonly family: string;
  readonly name: string;
  readonly isDefault: boolean;
  /** How its family is placed, for those that have one. */
  readonly placement: string | null;
  /** In metres, by the names that Revit's interface gives them. */
  readonly dims: Readonly<Record<string, number>>;
}
