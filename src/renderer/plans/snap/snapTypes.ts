import type { PlanConnector, PlanPoint } from '../../../shared/cad/plan';
import type { Arc } from '../../../shared/geometry/arcs';
import type { Segment } from '../planTypes';

/** Snaps that users can turn on and off, in the order of the settings dialog. */
export const SNAP_KINDS = [
  'endpoint',
  'midpoint',
  'nearest',
  'intersection',
  'perpendicular',
  'center',
  'connector',
  'alignment',
  'angle',
] as const;

export type SwitchedSnapKind = (typeof SNAP_KINDS)[number];
export type SnapKind = SwitchedSnapKind | 'ortho' | 'grid';

export const SNAP_KIND_LABELS: Readonly<Record<SnapKind, string>> = {
  connector: 'Connector',
  endpoint: 'Endpoint',
  intersection: 'Intersection',
  midpoint: 'Midpoint',
  center: 'Center',
  perpendicular: 'Perpendicular',
  alignment: 'Alignment',
  nearest: 'Nearest',
  angle: 'Angle',
  ortho: 'Orthogonal',
  grid: 'Grid',
};

/** The candidate with the lowest number wins. */
export const SNAP_PRIORITY: Readonly<Record<SnapKind, number>> = {
  connector: 1,
  endpoint: 1,
  intersection: 2,
  midpoint: 3,
  center: 4,
  perpendicular: 5,
  alignment: 6,
  nearest: 7,
  angle: 8,
  ortho: 8,
  grid: 9,
};

/** Snap distance in CSS pixels. */
export const SNAP_REACH = 10;

/**
 * Setting for a single pick: only one kind of snap, or "off" for none. The key for "none" removes the
 * override.
 */
export type SnapOverride = SwitchedSnapKind | 'off';

export const SNAP_OVERRIDE_KEYS: Readonly<Record<string, SnapOverride | 'none'>> = {
  SE: 'endpoint',
  SM: 'midpoint',
  SN: 'nearest',
  SI: 'intersection',
  SP: 'perpendicular',
  SC: 'center',
  SO: 'off',
  SS: 'none',
};

/** Keys shown next to the snaps in the settings dialog. */
export const SNAP_KEY_HINTS: Readonly<Partial<Record<SwitchedSnapKind, string>>> = {
  endpoint: 'SE',
  midpoint: 'SM',
  nearest: 'SN',
  intersection: 'SI',
  perpendicular: 'SP',
  center: 'SC',
};

export interface SnapPrefs {
  readonly off: boolean;
  /** Missing kinds are turned on. */
  readonly kinds: Readonly<Partial<Record<SwitchedSnapKind, boolean>>>;
  /** Angle increment in degrees, or 0 to choose it by zoom. */
  readonly angleStep: number;
  /** Grid size in metres. Missing if there is no grid to snap to. */
  readonly grid?: number;
}

/** A snap point that a tool adds to those of the plan. */
export interface ExtraSnap extends PlanPoint {
  readonly kind: SwitchedSnapKind;
  /** Text shown in place of the name of the kind. */
  readonly label?: string;
  /**
   * Distance in CSS pixels within which this point comes before all others, even if its kind of snap is turned
   * off. Tab still offers the others.
   */
  readonly firstWithin?: number;
  readonly element?: string;
  readonly connector?: PlanConnector;
}

/**
 * Returns the snap for the point at which a shape began. Once a click there would close the shape, the point comes
 * before all others: the corners of a wall that ends there are only centimetres away.
 */
export const startSnap = (start: PlanPoint, canClose: boolean): ExtraSnap => ({
  ...start,
  kind: 'endpoint',
  ...(canClose && { firstWithin: SNAP_REACH }),
});

export interface SnapContext {
  readonly tolerancePx: number;
  /** CSS pixels per metre. */
  readonly scale: number;
  /** The last point that the tool has fixed. */
  readonly anchor: PlanPoint | null;
  /** Whether to stay horizontal or vertical from the anchor. */
  readonly ortho: boolean;
  /** Whether only the direction from the anchor counts, because the user has typed the distance. */
  readonly onlyDirection?: boolean;
  /**
   * Whether the ends of wall axes come before nearer endpoints. Walls are joined there, and the corners of their
   * faces are only centimetres away.
   */
  readonly joinsWalls?: boolean;
  readonly angleStepDeg: number;
  readonly enabled: ReadonlySet<SwitchedSnapKind>;
  readonly override: SnapOverride | null;
  /** Number of Tab presses. Each press selects the next best candidate. */
  readonly cycle: number;
  readonly extra?: readonly ExtraSnap[];
  readonly filter?: (candidate: SnapCandidate) => boolean;
  readonly guideLines?: readonly (readonly [PlanPoint, PlanPoint])[];
  readonly grid?: number;
}

export type SegmentKind = 'wall' | 'face' | 'grid' | 'mep' | 'edge';

/** A curve of an element. All segments along the curve refer to the same object. */
export interface SnapCurve {
  /** Null if the curve isn't part of a circle. */
  readonly arc: Arc | null;
}

export interface SnapSegment {
  readonly ax: number;
  readonly ay: number;
  readonly bx: number;
  readonly by: number;
  readonly kind: SegmentKind;
  readonly element: string;
  /** Curve that the segment follows. Such a segment is no line of its own. */
  readonly curve?: SnapCurve;
}

export interface SnapCandidate {
  readonly kind: SnapKind;
  readonly point: PlanPoint;
  /** Distance from the pointer in CSS pixels. */
  readonly dist: number;
  readonly label: string;
  /** Whether the candidate comes before all others, whatever their kind. */
  readonly isFirst?: boolean;
  /** Whether the candidate is the end of a wall that the drawn wall can join. It comes before nearer endpoints. */
  readonly isJoint?: boolean;
  readonly element?: string;
  readonly connector?: PlanConnector;
  readonly segment?: SnapSegment;
  readonly guides?: readonly Segment[];
}

export interface SnapResult {
  readonly point: PlanPoint;
  /** Null if nothing was near enough. */
  readonly kind: SnapKind | null;
  readonly label: string | null;
  /** Lines that show what the point is aligned with. */
  readonly guides: readonly Segment[];
  readonly candidates: readonly SnapCandidate[];
  /** Index of the chosen candidate. */
  readonly index: number;
  readonly element?: string;
  readonly connector?: PlanConnector;
  readonly segment?: SnapSegment;
}
