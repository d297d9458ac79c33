import type { PlanConnector, PlanPoint } from '../../../shared/cad/plan';
import { type Arc, pointOnCircle } from '../../../shared/geometry/arcs';
import { nearestOnArc, shareAlongArc } from '../../../shared/geometry/curves';
import { pointDistance } from '../../../shared/geometry/rings';
import { formatMillimetres } from '../../kit/text/typedNumber';
import type { Segment } from '../planTypes';
import { ALONG_BUILDING, alignPointer } from './alignment';
import { buildingAngle } from './buildingAngle';
import {
  cellBlock,
  cellIntersections,
  POINT_KINDS,
  type SnapIndex,
  segmentIntersection,
  snapCellIndex,
  snapCrossings,
  snapPointsInCell,
  snapSegmentAt,
  snapSegmentsInCell,
  withoutArcPieces,
} from './SnapIndex';
import {
  type ExtraSnap,
  SNAP_KIND_LABELS,
  SNAP_PRIORITY,
  type SnapCandidate,
  type SnapContext,
  type SnapKind,
  type SnapResult,
  type SnapSegment,
  type SwitchedSnapKind,
} from './snapTypes';

/** Factor by which the snap distance is larger for connectors, because they are small and important. */
const CONNECTOR_REACH = 1.4;
const MAX_CELLS = 4096;
/**
 * Minimum distance from the anchor for angle snaps, in CSS pixels. Closer to the anchor, the direction is too
 * unstable.
 */
const MIN_ANGLE_LENGTH = 12;
const ANGLE_REACH_DEG = 3;

/** Returns the angle increment in degrees, which gets smaller as the user zooms in. */
export function angleStepForZoom(scale: number): number {
  if (scale < 10) return 45;
  if (scale < 40) return 15;
  return scale < 150 ? 5 : 1;
}

/** Returns a label such as "Connector: Supply air ø200". */
function connectorLabel({ system, shape, radius, width, height }: PlanConnector): string {
  let size = '';
  if (shape === 'round' && radius) size = `ø${formatMillimetres(radius * 2)}`;
  else if (width && height) size = `${formatMillimetres(width)}×${formatMillimetres(height)}`;
  const details = [system, size].filter(Boolean).join(' ');
  return details ? `Connector: ${details}` : 'Connector';
}

/** Finds the best point near the pointer: a point of the plan, or one that is aligned with something. */
export function resolveSnap(index: SnapIndex | null, raw: PlanPoint, context: SnapContext): SnapResult {
  return new Resolution(index, raw, context).result();
}

type Found = Omit<SnapCandidate, 'dist' | 'label'> & { readonly label?: string };

class Resolution {
  readonly #index: SnapIndex | null;
  readonly #raw: PlanPoint;
  readonly #context: SnapContext;
  readonly #scale: number;
  /** Snap distance in metres. */
  readonly #reach: number;
  /** The pointer projected onto the axis through the anchor while Shift is pressed, otherwise null. */
  readonly #ortho: PlanPoint | null;
  /** The point from which distances to candidates are measured. */
  readonly #from: PlanPoint;
  readonly #candidates: SnapCandidate[] = [];

  constructor(index: SnapIndex | null, raw: PlanPoint, context: SnapContext) {
    this.#index = index;
    this.#raw = raw;
    this.#context = context;
    this.#scale = Math.max(1e-6, context.scale);
    this.#reach = context.tolerancePx / this.#scale;
    this.#ortho = context.ortho && context.anchor ? straightFrom(context.anchor, raw) : null;
    this.#from = this.#ortho ?? raw;
  }

  result(): SnapResult {
    const { anchor, override, cycle } = this.#context;
    if (override === 'off') return this.#ortho ? this.#onOrthoLine(this.#ortho) : unsnapped(this.#raw);

    const segments = this.#findInCells();
    for (const extra of this.#context.extra ?? []) this.#addExtra(extra);
    for (const segment of withoutArcPieces(segments)) this.#findOnSegment(segment);
    this.#findOnGuideLines(segments);
    this.#findAlignment();

    const candidates = ranked(this.#candidates);
    if (candidates.length === 0) return this.#withoutCandidates();
    const at = ((cycle % candidates.length) + candidates.length) % candidates.length;
    // The modulo operation keeps the index within the array.
    const {
      dist: _,
      isFirst: _first,
      isJoint: _joint,
      guides = [],
      ...chosen
    } = candidates[at] as SnapCandidate;
    const line = this.#ortho && anchor ? [{ a: anchor, b: chosen.point }] : [];
    return { ...chosen, guides: [...guides, ...line], candidates, index: at };
  }

  /** Whether snaps are on and the user hasn't chosen a single kind for this pick. */
  get #isSnapping(): boolean {
    const { override, enabled } = this.#context;
    return !override && enabled.size > 0;
  }

  #isEnabled(kind: SwitchedSnapKind): boolean {
    const { override, enabled, onlyDirection } = this.#context;
    if (override) return kind === override;
    // The nearest point of a line gives no direction that the user could mean.
    return enabled.has(kind) && !(onlyDirection && kind === 'nearest');
  }

  #distance(point: PlanPoint): number {
    return pointDistance(point, this.#from);
  }

  #add(found: Found): void {
    const point = this.#onAxis(found.point);
    if (!point) return;
    const label = found.label ?? SNAP_KIND_LABELS[found.kind];
    const candidate = { ...found, point, label, dist: this.#distance(point) * this.#scale };
    if (this.#context.filter?.(candidate) ?? true) this.#candidates.push(candidate);
  }

  /**
   * Projects a point onto the axis while Shift is pressed. Returns null if the point is too far from the
   * axis.
   */
  #onAxis(point: PlanPoint): PlanPoint | null {
    const { anchor } = this.#context;
    if (!this.#ortho || !anchor) return point;
    const isAcross = this.#ortho.y === anchor.y;
    const aside = isAcross ? point.y - anchor.y : point.x - anchor.x;
    if (Math.abs(aside) > this.#reach) return null;
    return isAcross ? { x: point.x, y: anchor.y } : { x: anchor.x, y: point.y };
  }

  #addExtra({ x, y, firstWithin, ...found }: ExtraSnap): void {
    const point = { x, y };
    const isFirst =
      firstWithin !== undefined && this.#isSnapping && this.#distance(point) * this.#scale <= firstWithin;
    if (isFirst) this.#add({ ...found, point, isFirst });
    else this.#addPoint({ ...found, point });
  }

  #addPoint(found: Found & { readonly kind: SwitchedSnapKind }): void {
    const reach = found.kind === 'connector' ? this.#reach * CONNECTOR_REACH : this.#reach;
    if (!this.#isEnabled(found.kind) || this.#distance(found.point) > reach) return;
    const { connector } = found;
    this.#add(connector ? { ...found, label: connectorLabel(connector) } : found);
  }

  /** Adds the points in nearby cells and returns the segments in them. */
  #findInCells(): readonly SnapSegment[] {
    const index = this.#index;
    if (!index) return [];
    const segments = new Set<number>();
    for (const [cx, cy] of this.#cellsInReach(index)) {
      this.#addPointsOfCell(index, cx, cy);
      if (this.#isEnabled('intersection')) {
        for (const { element, ...point } of cellIntersections(index, cx, cy)) {
          if (this.#distance(point) <= this.#reach) this.#add({ kind: 'intersection', point, element });
        }
      }
      for (const at of snapSegmentsInCell(index, cx, cy)) segments.add(at);
    }
    return Array.from(segments, (at) => snapSegmentAt(index, at));
  }

  #addPointsOfCell(index: SnapIndex, cx: number, cy: number): void {
    const cell = snapCellIndex(index, cx, cy);
    if (cell < 0) return;
    for (const at of snapPointsInCell(index, cell)) {
      const point = { x: index.px[at] ?? 0, y: index.py[at] ?? 0 };
      // Most points are too far away. Checking the distance first keeps them cheap.
      if (this.#distance(point) > this.#reach * CONNECTOR_REACH) continue;
      const stored = POINT_KINDS[index.pk[at] ?? 0] ?? 'vertex';
      const isWallEnd = stored === 'wallEnd';
      const kind = isWallEnd || stored === 'vertex' || stored === 'corner' ? 'endpoint' : stored;
      const connector = index.connectors.get(at);
      const element = index.elements[index.pe[at] ?? 0] ?? '';
      const isJoint = isWallEnd && this.#context.joinsWalls === true;
      this.#addPoint({ kind, point, element, isJoint, ...(connector && { connector }) });
    }
  }

  #cellsInReach({ cell }: SnapIndex): readonly (readonly [cx: number, cy: number])[] {
    const { x, y } = this.#from;
    const reach = this.#reach * CONNECTOR_REACH;
    const cells = (value: number) => Math.floor(value / cell);
    const fromX = cells(x - reach);
    const toX = cells(x + reach);
    const fromY = cells(y - reach);
    const toY = cells(y + reach);
    if ((toX - fromX + 1) * (toY - fromY + 1) <= MAX_CELLS) return cellBlock(fromX, toX, fromY, toY);
    const cx = cells(x);
    const cy = cells(y);
    return cellBlock(cx - 32, cx + 32, cy - 32, cy + 32);
  }

  #findOnArc(segment: SnapSegment, arc: Arc): void {
    const { anchor } = this.#context;
    const { element } = segment;
    const nearest = nearestOnArc(arc, this.#from);
    if (this.#distance(nearest) > this.#reach) return;
    if (anchor && this.#isEnabled('perpendicular') && segment.kind !== 'face') {
      const towards = Math.atan2(anchor.y - arc.c.y, anchor.x - arc.c.x);
      for (const angle of [towards, towards + Math.PI]) {
        const foot = pointOnCircle(arc.c, arc.r, angle);
        if (shareAlongArc(arc, foot) <= 1 + 1e-6 && this.#distance(foot) <= this.#reach) {
          this.#add({ kind: 'perpendicular', point: foot, element, segment });
        }
      }
    }
    if (this.#isEnabled('nearest')) this.#add({ kind: 'nearest', point: nearest, element, segment });
  }

  #findOnSegment(segment: SnapSegment): void {
    if (segment.curve?.arc) {
      this.#findOnArc(segment, segment.curve.arc);
      return;
    }
    const { anchor } = this.#context;
    const nearest = pointAlong(segment, Math.min(1, Math.max(0, shareAlong(segment, this.#from))));
    if (this.#distance(nearest) > this.#reach) return;
    const { element } = segment;
    if (anchor && this.#isEnabled('perpendicular') && segment.kind !== 'face') {
      const share = shareAlong(segment, anchor);
      const foot = pointAlong(segment, share);
      if (share >= -1e-6 && share <= 1 + 1e-6 && this.#distance(foot) <= this.#reach) {
        this.#add({ kind: 'perpendicular', point: foot, element, segment });
      }
    }
    if (this.#isEnabled('nearest')) this.#add({ kind: 'nearest', point: nearest, element, segment });
  }

  #findOnGuideLines(segments: readonly SnapSegment[]): void {
    const lines = (this.#context.guideLines ?? []).map(([a, b]) => ({ ax: a.x, ay: a.y, bx: b.x, by: b.y }));
    const addNear = (kind: SwitchedSnapKind, label: string, point: PlanPoint | null) => {
      if (point && this.#isEnabled(kind) && this.#distance(point) <= this.#reach) {
        this.#add({ kind, label, point });
      }
    };
    lines.forEach((line, at) => {
      addNear('nearest', 'On guide', pointAlong(line, shareAlong(line, this.#from)));
      const crossings = [
        ...lines.slice(at + 1).map((other) => segmentIntersection(line, other, { a: true, b: true })),
        ...withoutArcPieces(segments).flatMap((segment) => snapCrossings(line, segment, true)),
      ];
      for (const point of crossings) addNear('intersection', 'Guide intersection', point);
    });
  }

  /**
   * Aligns the pointer with distant points, unless there is a better candidate. If only the direction counts, an
   * axis through the anchor comes before all candidates: a corner near the axis would make a wall slightly crooked.
   */
  #findAlignment(): void {
    if (this.#ortho) return;
    const { anchor, extra = [], onlyDirection = false } = this.#context;
    const hasBetter = this.#candidates.some(({ kind }) => SNAP_PRIORITY[kind] <= SNAP_PRIORITY.center);
    if (onlyDirection ? !this.#isSnapping : hasBetter || !this.#isEnabled('alignment')) return;
    const alignment = alignPointer(this.#raw, {
      index: this.#index,
      reach: this.#reach,
      anchor,
      extra,
      onlyAnchor: onlyDirection,
      atRoundAngle: () => this.#atRoundAngle()?.point ?? null,
    });
    if (alignment) this.#add({ kind: 'alignment', ...alignment, isFirst: onlyDirection });
  }

  #withoutCandidates(): SnapResult {
    const { override, grid = 0 } = this.#context;
    const raw = this.#raw;
    if (override) return unsnapped(raw);
    if (this.#ortho) return this.#onOrthoLine(this.#ortho);
    if (grid > 0) {
      const onGrid = (value: number) => Math.round(value / grid) * grid;
      return snapped('grid', { x: onGrid(raw.x), y: onGrid(raw.y) }, SNAP_KIND_LABELS.grid);
    }
    return this.#atRoundAngle() ?? unsnapped(raw);
  }

  #onOrthoLine(point: PlanPoint): SnapResult {
    const { anchor } = this.#context;
    return snapped('ortho', point, SNAP_KIND_LABELS.ortho, anchor ? [{ a: anchor, b: point }] : []);
  }

  #atRoundAngle(): SnapResult | null {
    const { anchor, angleStepDeg: step } = this.#context;
    if (!anchor || step <= 0 || !this.#isEnabled('angle')) return null;
    const length = pointDistance(anchor, this.#raw);
    if (length * this.#scale <= MIN_ANGLE_LENGTH) return null;
    const angle = (Math.atan2(this.#raw.y - anchor.y, this.#raw.x - anchor.x) * 180) / Math.PI;
    const along = this.#alongBuilding(angle);
    const round = along ?? Math.round(angle / step) * step;
    if (Math.abs(angle - round) > ANGLE_REACH_DEG) return null;
    const radians = (round * Math.PI) / 180;
    const point = { x: anchor.x + length * Math.cos(radians), y: anchor.y + length * Math.sin(radians) };
    const shown = Number((((round % 360) + 360) % 360).toFixed(1));
    return snapped('angle', point, along === null ? `${shown}°` : ALONG_BUILDING, [{ a: anchor, b: point }]);
  }

  /**
   * Returns the direction along or across a turned building if an angle is close to it, otherwise null. It comes
   * before round angles, or walls that are drawn along the building would be slightly crooked.
   */
  #alongBuilding(angle: number): number | null {
    const building = this.#index ? (buildingAngle(this.#index) * 180) / Math.PI : 0;
    if (building === 0) return null;
    const along = building + Math.round((angle - building) / 90) * 90;
    return Math.abs(angle - along) <= ANGLE_REACH_DEG ? along : null;
  }
}

function straightFrom(anchor: PlanPoint, { x, y }: PlanPoint): PlanPoint {
  return Math.abs(x - anchor.x) >= Math.abs(y - anchor.y) ? { x, y: anchor.y } : { x: anchor.x, y };
}

function unsnapped(point: PlanPoint): SnapResult {
  return { point, kind: null, label: null, guides: [], candidates: [], index: 0 };
}

function snapped(
  kind: SnapKind,
  point: PlanPoint,
  label: string,
  guides: readonly Segment[] = [],
): SnapResult {
  return { point, kind, label, guides, candidates: [], index: 0 };
}

/**
 * Sorts the candidates, best first, and removes duplicates. Of the segments along a curve, only the nearest one
 * remains.
 */
function ranked(candidates: readonly SnapCandidate[]): readonly SnapCandidate[] {
  const sorted = [...candidates].sort(
    (a, b) =>
      Number(b.isFirst ?? false) - Number(a.isFirst ?? false) ||
      SNAP_PRIORITY[a.kind] - SNAP_PRIORITY[b.kind] ||
      Number(b.isJoint ?? false) - Number(a.isJoint ?? false) ||
      a.dist - b.dist ||
      // An endpoint of a duct or pipe coincides with its connector, which has more information.
      Number(b.kind === 'connector') - Number(a.kind === 'connector'),
  );
  const isSame = (a: SnapCandidate, b: SnapCandidate) => {
    if (a.kind !== b.kind) return false;
    if (a.kind === 'nearest' && a.segment?.curve && a.segment.curve === b.segment?.curve) return true;
    return Math.abs(a.point.x - b.point.x) <= 1e-6 && Math.abs(a.point.y - b.point.y) <= 1e-6;
  };
  const kept: SnapCandidate[] = [];
  for (const candidate of sorted) {
    if (!kept.some((other) => isSame(other, candidate))) kept.push(candidate);
  }
  return kept;
}

type Ends = Pick<SnapSegment, 'ax' | 'ay' | 'bx' | 'by'>;

/** Returns the position of a point along a segment, from 0 at its start to 1 at its end. */
function shareAlong({ ax, ay, bx, by }: Ends, { x, y }: PlanPoint): number {
  const dx = bx - ax;
  const dy = by - ay;
  const squared = dx * dx + dy * dy;
  return squared > 0 ? ((x - ax) * dx + (y - ay) * dy) / squared : 0;
}

function pointAlong({ ax, ay, bx, by }: Ends, share: number): PlanPoint {
  return { x: ax + (bx - ax) * share, y: ay + (by - ay) * share };
}
