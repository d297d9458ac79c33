import type { PlanElement, PlanFill, PlanPoint, PlanRing, PlanStory, Rgb } from '../../shared/cad/plan';
import type { Bounds2 } from '../../shared/geometry/bounds';

export type { Bounds2 };

export interface Segment {
  readonly a: PlanPoint;
  readonly b: PlanPoint;
}

/** One story or view as drawing instructions. Pure data: whoever draws, picks or snaps reads the same. */
export interface PlanScene {
  readonly story: PlanStory;
  /** The first is drawn first. The list's identity marks one build of the scene. */
  readonly drawables: readonly PlanDrawable[];
  readonly hits: readonly PlanHit[];
  readonly bounds: Bounds2;
  /** How many elements were drawn. */
  readonly count: number;
}

export interface FillSpec {
  readonly kind: 'solid' | 'pattern' | 'none';
  readonly color: Rgb;
  readonly alpha: number;
  readonly background: Rgb | null;
  /** 16 hexadecimal digits: eight rows from the top, each a byte whose highest bit is the leftmost dot. */
  readonly pattern?: string;
}

export interface TextLine {
  readonly text: string;
  /** In plan metres. */
  readonly size: number;
  readonly bold?: boolean;
}

interface Drawn {
  /** The GUID of its element; empty for outlines that several share. */
  readonly element: string;
}

interface Stroke extends Drawn {
  readonly color: Rgb;
  /** Of the pen, in millimetres. */
  readonly weight: number;
  /** Lengths in plan metres. */
  readonly dash?: readonly number[];
}

export type PlanDrawable =
  | (Drawn & {
      readonly kind: 'polygon';
      readonly rings: readonly PlanRing[];
      readonly fill: FillSpec;
      readonly rule?: 'evenodd' | 'nonzero';
      readonly shade?: number;
    })
  | (Stroke & { readonly kind: 'edges'; readonly edges: readonly Segment[] })
  | (Stroke & {
      readonly kind: 'path';
      readonly points: PlanRing;
      readonly closed: boolean;
      readonly shade?: number;
    })
  | (Stroke & {
      readonly kind: 'arc';
      readonly origin: PlanPoint;
      readonly radius: number;
      /** The first radius divided by the second. */
      readonly ratio: number;
      readonly rotation: number;
      readonly start: number;
      readonly end: number;
    })
  | (Drawn & {
      readonly kind: 'text';
      readonly position: PlanPoint;
      readonly lines: readonly TextLine[];
      readonly angle: number;
      readonly color: Rgb;
      readonly align: 'left' | 'center' | 'right';
      readonly anchor?: 'top' | 'middle';
      /** The smallest height on screen. */
      readonly minPx?: number;
    })
  | (Drawn & { readonly kind: 'dot'; readonly at: PlanPoint; readonly color: Rgb });

/** Where an element can be picked. */
export interface PlanHit {
  readonly element: string;
  readonly rings: readonly PlanRing[];
  readonly bounds: Bounds2;
  /** The sum of the rings' areas: of several hits the smallest is meant. */
  readonly area: number;
  /** The rings are thin bands along lines, which may overlap. */
  readonly bands?: true;
}

export interface SceneFilter {
  readonly hidden?: ReadonlySet<string>;
  /** When given, only these are drawn. */
  readonly isolated?: ReadonlySet<string>;
  readonly showHiddenInView?: boolean;
}

/** How an element meets the plane in which the plan cuts the house. */
export type PlanClass = 'cut' | 'below' | 'overhead';

/** What is drawn on one level, the first beneath the others. Regions are what annotations are written on. */
export const PLAN_BUCKETS = [
  'zones',
  'below',
  'cutFills',
  'cutLines',
  'openings',
  'overhead',
  'regions',
  'annotations',
] as const;

/** Stamps lie above all levels. */
export type PlanBucket = (typeof PLAN_BUCKETS)[number] | 'stamps';

/** A document's attributes, ready to be asked. A caller may put a larger set in the place of `hiddenLayers`. */
export interface PlanStyleMaps {
  /** The fallback is black. */
  readonly penColor: (pen: number | undefined, fallback?: Rgb) => Rgb;
  /** In millimetres; the fallback is 0.13. */
  readonly penWeight: (pen: number | undefined, fallback?: number) => number;
  readonly fills: ReadonlyMap<string, PlanFill>;
  readonly materialFill: (
    material: string | undefined,
  ) => { readonly fill: PlanFill | null; readonly pen: number } | null;
  /** Only skins that have a thickness. */
  readonly composite: (
    composite: string | undefined,
  ) => { readonly skins: readonly { readonly material: string; readonly thickness: number }[] } | null;
  readonly zoneColor: (category: string | null | undefined) => Rgb;
  /** In plan metres; undefined for a solid line. */
  readonly lineDash: (
    lineType: string | undefined,
    mmToMetres: MillimetreFactor,
  ) => readonly number[] | undefined;
  readonly hiddenLayers: ReadonlySet<number>;
  readonly storyByIndex: ReadonlyMap<number, PlanStory>;
}

/** In plan metres: one millimetre on paper. */
export type MillimetreFactor = number;

/** Where the plan's origin lies in the canvas, and how many CSS pixels a metre takes. */
export interface PlanView {
  readonly ox: number;
  readonly oy: number;
  readonly scale: number;
}

export interface PlanPaper {
  readonly rgb: Rgb;
  readonly dark: boolean;
}

export interface ScreenPoint {
  readonly x: number;
  readonly y: number;
}

/** CSS pixels in the canvas; from the first corner to the second. */
export interface ScreenBox {
  readonly x0: number;
  readonly y0: number;
  readonly x1: number;
  readonly y1: number;
}

/** What every pointer callback of the plan canvas is told. */
export interface PlanPointer {
  readonly plan: PlanPoint;
  readonly screen: ScreenPoint;
  readonly button: number;
  readonly buttons: number;
  readonly shift: boolean;
  /** Ctrl, or Command. */
  readonly ctrl: boolean;
  readonly alt: boolean;
  /** The element under the pointer. */
  readonly hit: string | null;
}

export interface ToolPointerHandlers {
  down(pointer: PlanPointer): void;
  move(pointer: PlanPointer): void;
  up(pointer: PlanPointer): void;
  cancel(): void;
  escape?(): void;
}

/** By its GUID; the copy on the drawn story where an element has several. */
export type ElementLookup = ReadonlyMap<string, PlanElement>;
