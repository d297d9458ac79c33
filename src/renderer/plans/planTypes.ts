import type { PlanElement, PlanFill, PlanPoint, PlanRing, PlanStory, Rgb } from '../../shared/cad/plan';
import type { Bounds2 } from '../../shared/geometry/bounds';

export type { Bounds2 };

export interface Segment {
  readonly a: PlanPoint;
  readonly b: PlanPoint;
  /** In outlines that several elements share: GUIDs of the elements that have this segment. */
  readonly elements?: readonly string[];
}

/** A story or view as drawing instructions. Drawing, selecting and snapping all use this data. */
export interface PlanScene {
  readonly story: PlanStory;
  /** In drawing order. The array is replaced with every build, so its identity identifies the build. */
  readonly drawables: readonly PlanDrawable[];
  readonly hits: readonly PlanHit[];
  readonly bounds: Bounds2;
  /**
   * Bounds without the few elements that lie far from all others. The same object as `bounds` if there are
   * none.
   */
  readonly mainBounds: Bounds2;
  /** Number of elements drawn. */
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
  /** Text height in plan metres. */
  readonly size: number;
  readonly bold?: boolean;
}

interface Drawn {
  /** GUID of the element, or empty for outlines that several elements share. */
  readonly element: string;
}

interface Stroke extends Drawn {
  readonly color: Rgb;
  /** Pen weight in millimetres. */
  readonly weight: number;
  /** Lengths of dashes and gaps in plan metres. */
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
      /** Minimum text height on the screen, in CSS pixels. */
      readonly minPx?: number;
    })
  | (Drawn & { readonly kind: 'dot'; readonly at: PlanPoint; readonly color: Rgb });

/** An area in which an element can be selected. */
export interface PlanHit {
  readonly element: string;
  readonly rings: readonly PlanRing[];
  readonly bounds: Bounds2;
  /** Total area of the rings. Where hits overlap, the smallest is selected. */
  readonly area: number;
  /** Whether the rings are thin bands along lines, which may overlap. */
  readonly bands?: true;
  /** Set for an element that consists of texts: the scale in CSS pixels per metre from which they are drawn. */
  readonly minScale?: number;
}

export interface SceneFilter {
  readonly hidden?: ReadonlySet<string>;
  /** If present, only these elements are drawn. */
  readonly isolated?: ReadonlySet<string>;
  readonly showHiddenInView?: boolean;
}

/** Position of an element relative to the cutting plane of the plan. */
export type PlanClass = 'cut' | 'below' | 'overhead';

/**
 * Layers within a draw level, from bottom to top. "regions" are filled areas on which annotations are
 * written.
 */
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

/** Stamps are drawn above all levels. */
export type PlanBucket = (typeof PLAN_BUCKETS)[number] | 'stamps';

/**
 * Functions and maps that look up a document's attributes. Callers may replace `hiddenLayers` with a larger
 * set.
 */
export interface PlanStyleMaps {
  /** Returns the colour of a pen. The default fallback is black. */
  readonly penColor: (pen: number | undefined, fallback?: Rgb) => Rgb;
  /** Returns the line weight in millimetres. The default fallback is 0.13. */
  readonly penWeight: (pen: number | undefined, fallback?: number) => number;
  readonly fills: ReadonlyMap<string, PlanFill>;
  readonly materialFill: (
    material: string | undefined,
  ) => { readonly fill: PlanFill | null; readonly pen: number } | null;
  /** Returns the skins of a composite that have a thickness. */
  readonly composite: (
    composite: string | undefined,
  ) => { readonly skins: readonly { readonly material: string; readonly thickness: number }[] } | null;
  readonly zoneColor: (category: string | null | undefined) => Rgb;
  /** Returns the dash lengths in plan metres, or undefined for a solid line. */
  readonly lineDash: (
    lineType: string | undefined,
    mmToMetres: MillimetreFactor,
  ) => readonly number[] | undefined;
  readonly hiddenLayers: ReadonlySet<number>;
  readonly storyByIndex: ReadonlyMap<number, PlanStory>;
}

/** Length in plan metres of one millimetre on paper. */
export type MillimetreFactor = number;

/** Position of the plan's origin on the canvas, and the number of CSS pixels per metre. */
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

/** A box in CSS pixels of the canvas, from its first corner to its second. */
export interface ScreenBox {
  readonly x0: number;
  readonly y0: number;
  readonly x1: number;
  readonly y1: number;
}

/** Pointer data passed to the callbacks of the plan canvas. */
export interface PlanPointer {
  readonly plan: PlanPoint;
  readonly screen: ScreenPoint;
  readonly button: number;
  readonly buttons: number;
  readonly shift: boolean;
  /** Whether Ctrl or Command is pressed. */
  readonly ctrl: boolean;
  readonly alt: boolean;
  /** GUID of the element under the pointer. */
  readonly hit: string | null;
  /**
   * Time in ms at which the user moved or pressed the pointer. A busy page handles the event much later.
   */
  readonly time: number;
}

export interface ToolPointerHandlers {
  down(pointer: PlanPointer): void;
  move(pointer: PlanPointer): void;
  up(pointer: PlanPointer): void;
  cancel(): void;
  /** Called if a drag that the tool took over was only a click that slipped. Defaults to `cancel`. */
  slip?(): void;
  escape?(): void;
}

/** Elements by GUID. For an element with several copies, the one on the drawn story. */
export type ElementLookup = ReadonlyMap<string, PlanElement>;
