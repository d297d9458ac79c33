import type { PlanConnector, PlanPoint } from '../../../shared/cad/plan';
import type { Segment } from '../planTypes';

/** Those that a person can switch, in the order in which the settings list them. */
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

/** The lower wins. */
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

/** For one pick: a kind alone, nothing at all ("off"), or as usual again ("none"). */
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

/** What the settings show beside a kind. */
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
  /** A kind that is missing is on. */
  readonly kinds: Readonly<Partial<Record<SwitchedSnapKind, boolean>>>;
  /** In degrees; 0 goes by the zoom. */
  readonly angleStep: number;
  /** In metres; absent while there is no grid to snap to. */
  readonly grid?: number;
}

/** A point that a tool offers beside those of the plan. */
export interface ExtraSnap extends PlanPoint {
  readonly kind: SwitchedSnapKind;
  readonly element?: string;
  readonly connector?: PlanConnector;
}

export interface SnapContext {
  readonly tolerancePx: number;
  /** CSS pixels in a metre. */
  readonly scale: number;
  /** The tool's last fixed point. */
  readonly anchor: PlanPoint | null;
  /** Only straight across or up from the anchor. */
  readonly ortho: boolean;
  readonly angleStepDeg: number;
  readonly enabled: ReadonlySet<SwitchedSnapKind>;
  readonly override: SnapOverride | null;
  /** Which of the candidates is meant, counted from the best; as often as Tab was pressed. */
  readonly cycle: number;
  readonly extra?: readonly ExtraSnap[];
  readonly filter?: (candidate: SnapCandidate) => boolean;
  readonly guideLines?: readonly (readonly [PlanPoint, PlanPoint])[];
  readonly grid?: number;
}

export type SegmentKind = 'wall' | 'face' | 'grid' | 'mep' | 'edge';

export interface SnapSegment {
  readonly ax: number;
  readonly ay: number;
  readonly bx: number;
  readonly by: number;
  readonly kind: SegmentKind;
  readonly element: string;
}

export interface SnapCandidate {
  readonly kind: SnapKind;
  readonly point: PlanPoint;
  /** From the pointer, in CSS pixels. */
  readonly dist: number;
  readonly label: string;
  readonly element?: string;
  readonly connector?: PlanConnector;
  readonly segment?: SnapSegment;
  readonly guides?: readonly Segment[];
}

export interface SnapResult {
  readonly point: PlanPoint;
  /** Null when nothing was in reach. */
  readonly kind: SnapKind | null;
  readonly label: string | null;
  /** Lines that show why the point lies there. */
  readonly guides: readonly Segment[];
  readonly candidates: readonly SnapCandidate[];
  /** Which of them was chosen. */
  readonly index: number;
  readonly element?: string;
  readonly connector?: PlanConnector;
  readonly segment?: SnapSegment;
}
