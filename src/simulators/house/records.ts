import type { EdgeArc } from '../geometry/curves';
import type { Point, Ring } from '../geometry/points';

/*
 * Description of the house that is independent of any program. Each simulator converts it to its own
 * elements. Heights are in metres above the story of the element, unless a field says otherwise.
 */

export interface Story {
  readonly index: number;
  readonly name: string;
  readonly level: number;
  readonly height: number;
}

interface Part {
  /** Id that users see. */
  readonly id: string;
  readonly story: number;
}

export type WallBuild = 'outer' | 'bearing' | 'light';

export interface Wall extends Part {
  readonly kind: 'wall';
  readonly a: Point;
  readonly b: Point;
  /** Angle of a curved wall, positive if it turns left from `a` to `b`. */
  readonly angle?: number;
  /** Whether the outside is on the right of the direction from `a` to `b`, instead of on the left. */
  readonly isFlipped?: boolean;
  readonly build: WallBuild;
  readonly height: number;
}

export interface Opening extends Part {
  readonly kind: 'door' | 'window';
  /** Id of the wall. */
  readonly wall: string;
  /** Distance from the wall's `a` to the centre of the opening. */
  readonly along: number;
  readonly width: number;
  readonly height: number;
  readonly sill: number;
  readonly part: string;
  /** Whether the hinges are on the side closer to the wall's `b`. */
  readonly mirrored?: boolean;
  /** Whether the door opens to the right of the direction from `a` to `b`, instead of to the left. */
  readonly toRight?: boolean;
}

export interface Slab extends Part {
  readonly kind: 'slab';
  readonly outline: Ring;
  readonly arcs?: readonly EdgeArc[];
  readonly holes?: readonly Ring[];
  readonly top: number;
  readonly thickness: number;
  readonly floor: 'concrete' | 'deck' | 'parquet';
}

export interface Zone extends Part {
  readonly kind: 'zone';
  readonly name: string;
  readonly use: 'living' | 'sleeping' | 'wet' | 'circulation';
  readonly outline: Ring;
  readonly arcs?: readonly EdgeArc[];
  readonly stamp: Point;
}

export interface Stair extends Part {
  readonly kind: 'stair';
  readonly line: Ring;
  readonly width: number;
  readonly risers: number;
  readonly rise: number;
}

export interface Railing extends Part {
  readonly kind: 'railing';
  readonly line: Ring;
  readonly height: number;
}

export interface Column extends Part {
  readonly kind: 'column';
  readonly at: Point;
  readonly width: number;
  readonly round: boolean;
  readonly bottom: number;
  readonly height: number;
}

export interface Beam extends Part {
  readonly kind: 'beam';
  readonly a: Point;
  readonly b: Point;
  readonly width: number;
  readonly depth: number;
  readonly top: number;
}

/** One plane of a roof, which rises from its first edge, the eaves. */
export interface Roof extends Part {
  readonly kind: 'roof';
  readonly outline: Ring;
  readonly eaves: number;
  readonly pitch: number;
  readonly thickness: number;
}

/** A library part that stands on the floor or hangs above it. */
export interface Furnishing extends Part {
  readonly kind: 'object' | 'lamp';
  readonly part: string;
  /** Centre of the part. */
  readonly at: Point;
  readonly angle: number;
  readonly size: { readonly x: number; readonly y: number; readonly z: number };
  readonly bottom?: number;
}

export type Drafting = Part &
  (
    | {
        readonly kind: 'line';
        readonly a: Point;
        readonly b: Point;
        readonly pen: string;
        readonly lineType?: string;
      }
    | {
        readonly kind: 'arc';
        readonly center: Point;
        readonly radius: number;
        readonly from: number;
        readonly to: number;
        readonly pen: string;
      }
    | { readonly kind: 'circle'; readonly center: Point; readonly radius: number; readonly pen: string }
    | {
        readonly kind: 'polyline';
        readonly points: Ring;
        readonly arcs?: readonly EdgeArc[];
        readonly pen: string;
        readonly lineType?: string;
      }
    | { readonly kind: 'spline'; readonly points: Ring; readonly pen: string }
    | { readonly kind: 'fill'; readonly outline: Ring; readonly fill: string; readonly pen: string }
    | {
        readonly kind: 'text';
        readonly at: Point;
        readonly text: string;
        readonly mm: number;
        /** Whether this is an internal note, which belongs on a hidden layer. */
        readonly isNote?: boolean;
      }
    | {
        readonly kind: 'label';
        readonly of: string;
        readonly text: string;
        readonly from: Point;
        readonly to: Point;
      }
    | { readonly kind: 'hotspot'; readonly at: Point }
    | { readonly kind: 'level'; readonly at: Point; readonly level: number; readonly of?: string }
    | {
        readonly kind: 'dimension';
        readonly way: Point;
        readonly line: Point;
        readonly points: readonly DimensionPoint[];
      }
    | { readonly kind: 'grid'; readonly a: Point; readonly b: Point; readonly name: string }
    | {
        readonly kind: 'section';
        readonly a: Point;
        readonly b: Point;
        readonly name: string;
        readonly depth: number;
      }
  );

/** A measured point: the end of a wall, or a fixed point. */
export type DimensionPoint = Point | { readonly wall: string; readonly end: 'a' | 'b' };

export type HousePart =
  Wall | Opening | Slab | Zone | Stair | Railing | Column | Beam | Roof | Furnishing | Drafting;

export interface House {
  readonly name: string;
  readonly stories: readonly Story[];
  readonly parts: readonly HousePart[];
}
