import type { Point, Ring } from '../geometry/points';
import type { Corner } from '../geometry/solids';
import type { Flight } from '../house/fittings';

/** Geometry of an element. Heights are in metres above its level, unless a field says otherwise. */
export type Shape =
  | {
      readonly kind: 'wall';
      readonly a: Point;
      readonly b: Point;
      /** Angle of a curved wall, positive if it turns left from `a` to `b`. */
      readonly angle: number;
      /** Distances of the left and right faces from the line between `a` and `b`. */
      readonly left: number;
      readonly right: number;
      /** Whether the exterior is on the right of the direction from `a` to `b`. */
      readonly flipped: boolean;
      readonly bottom: number;
      readonly height: number;
    }
  | {
      readonly kind: 'opening';
      /** Distance from the start of the wall to the centre of the opening. */
      readonly along: number;
      readonly width: number;
      readonly height: number;
      readonly sill: number;
      /** Whether the hinges are on the side closer to the end of the wall. */
      readonly handFlipped: boolean;
      /** Whether the door opens to the right of the wall's direction. */
      readonly facingFlipped: boolean;
    }
  | {
      readonly kind: 'plate';
      readonly outline: Ring;
      readonly holes: readonly Ring[];
      readonly top: number;
      readonly thickness: number;
    }
  /** A roof, whose heights are above project zero. */
  | {
      readonly kind: 'roof';
      readonly corners: readonly Corner[];
      readonly thickness: number;
      /**
       * Slope of each edge in degrees; 0 if no plane rises from it. Without slopes, the roof is a single
       * plane.
       */
      readonly slopes?: readonly number[];
    }
  /** A room. Its outline is empty if it isn't in an enclosed region. */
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
  /** A duct, pipe, cable tray or conduit. The heights of its ends are above project zero. */
  | {
      readonly kind: 'run';
      readonly a: Corner;
      readonly b: Corner;
      /** Width, or the diameter of a round run. */
      readonly width: number;
      readonly height: number;
      readonly isRound: boolean;
      /** Name of the system; null for cable trays and conduits. */
      readonly system: string | null;
      /** Offset from the drawn line to the centre of the run, if they differ. */
      readonly shift?: Corner;
    }
  /** A fitting that connects runs. The height of its centre is above project zero. */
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
  /** A railing. If it is closed, the line ends at its first point. */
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
      /** Alignment of the text relative to its point. */
      readonly align?: 'left' | 'center' | 'right';
      /** Width on paper in millimetres. Without it, the text doesn't wrap. */
      readonly width?: number;
    }
  | { readonly kind: 'lines'; readonly points: Ring; readonly style?: string }
  | { readonly kind: 'region'; readonly outline: Ring; readonly holes?: readonly Ring[] }
  /** A revision cloud, with the sequence number of its revision. */
  | { readonly kind: 'cloud'; readonly outline: Ring; readonly revision: number }
  | {
      readonly kind: 'dimension';
      readonly points: Ring;
      readonly way: Point;
      readonly line: Point;
      /** Elements that the dimension measures. If present, they determine its points. */
      readonly references?: readonly DimensionReference[];
    }
  /**
   * A spot elevation. Its leader runs from the point through the first of the leader's points to the second.
   */
  | { readonly kind: 'spot'; readonly at: Point; readonly level: number; readonly leader?: Ring }
  /** A tag, which shows the name of its host element or a keynote. */
  | {
      readonly kind: 'tag';
      readonly at: Point;
      readonly hasLeader?: boolean;
      readonly isUpright?: boolean;
      readonly key?: string;
    }
  /** A level, whose elevation is above project zero. */
  | { readonly kind: 'level'; readonly elevation: number }
  | {
      readonly kind: 'view';
      readonly type: 'FloorPlan' | 'CeilingPlan' | 'Section' | 'ThreeD' | 'DrawingSheet';
      readonly scale: number;
      readonly isTemplate: boolean;
      /** Number of a sheet. For other views, `sheet` is the id of the sheet that contains them. */
      readonly number?: string;
      readonly sheet?: number;
      /** Ids of the elements that are hidden in the view. */
      readonly hidden?: readonly number[];
    };

export interface DimensionReference {
  readonly element: number;
  /** "exterior", "interior", "start" or "end" for a wall, "center" for a door or window; null for a grid. */
  readonly face: string | null;
}

export type ShapeKind = Shape['kind'];

/**
 * Connection between a connector of this element and one of another element. `own` is null for fittings, and
 * `connector` is null if a run is joined between its ends.
 */
export interface Join {
  readonly own: number | null;
  readonly to: number;
  readonly connector: number | null;
}

export interface Element {
  readonly id: number;
  readonly uniqueId: string;
  readonly category: CategoryId;
  /** Null for elements without a type, such as rooms. */
  readonly type: number | null;
  readonly name: string;
  readonly level: number | null;
  /** Id of the view that contains an annotation; null for elements of the model. */
  readonly view: number | null;
  /** Id of the host. If the host is deleted, this element is deleted as well. */
  readonly host: number | null;
  readonly pinned: boolean;
  /**
   * Connections that were created together with the element. Later ones are stored with the element that was
   * added.
   */
  readonly joins?: readonly Join[];
  /** Parameters that don't affect the shape, keyed by their built-in names. */
  readonly values: Readonly<Record<string, unknown>>;
  readonly shape: Shape;
  /** Value of the document's counter at the last change of the element. */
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

/** Whether an element is part of plans, models and the index. Levels and views are not. */
export const isPlaced = ({ shape }: Element): boolean => shape.kind !== 'level' && shape.kind !== 'view';

export interface ElementType {
  readonly id: number;
  readonly category: CategoryId;
  readonly family: string;
  readonly name: string;
  readonly isDefault: boolean;
  /** Placement type of the family; null if the type has no family of its own. */
  readonly placement: string | null;
  /** Dimensions in metres, keyed by their names in Revit's API. */
  readonly dims: Readonly<Record<string, number>>;
}
