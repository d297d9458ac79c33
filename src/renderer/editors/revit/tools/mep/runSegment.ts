import type { PlanPoint } from '../../../../../shared/cad/plan';
import type { RevitCreateOp } from '../../../../../shared/cad/revit/operations';
import { pointDistance } from '../../../../../shared/geometry/rings';
import { wallPolygon } from '../../../../plans/rooms/wallHits';
import type { PreviewShape } from '../../../../plans/tools/previewShapes';
import type { RevitCreateSpec, RevitPlacementState } from '../../editorTypes';
import { revitCreatedRef, revitCreateOp, revitOpRef } from '../../edits/placementOps';
import { type PlanLine, parallelLine } from '../LineDraft';
import type { CurrentLevel } from '../placement/plan';
import { identityParameters, placementTypeRef, planXY, roundLength } from '../placement/values';
import type { RunKind } from './runKinds';
import { heightOf, type RunTarget } from './runTarget';
import { type RunLook, runLook } from './runValues';

/** Progress of a run of ducts, pipes, cable trays or conduits. */
export interface RunProgress {
  readonly start: RunTarget;
  /** Key of the operation that creates the last segment; null before the first segment. */
  readonly last: string | null;
  /** Previous middle elevation, if the user has changed it since the last segment. */
  readonly elevationBefore: number | null;
  /**
   * Height at which the last segment ended, if it was sloped. Measured from the same origin as the level's
   * `z`.
   */
  readonly slopedEnd: number | null;
}

export interface RunSetting {
  readonly kind: RunKind;
  readonly label: string;
  readonly placement: RevitPlacementState;
  readonly level: CurrentLevel;
  /** Whether the segments are joined by fittings. */
  readonly joins: boolean;
}

type Segment = Pick<RevitCreateSpec, 'label' | 'ops' | 'primary' | 'ghost' | 'dependsOn'> & {
  /** Null if the run ends here because it was connected to another element. */
  readonly next: RunProgress | null;
};

/** Minimum difference in metres between heights for a riser. */
const MIN_RISE = 0.001;

/** Returns the height at which a riser starts, or null if the next segment needs none. */
export function riserFrom(
  { last, elevationBefore, slopedEnd }: RunProgress,
  look: Pick<RunLook, 'elevation'>,
  levelZ: number,
): number | null {
  if (last === null || elevationBefore === null) return null;
  const from = slopedEnd ?? levelZ + elevationBefore;
  return Math.abs(from - levelZ - look.elevation) > MIN_RISE ? from : null;
}

/** Returns the height at which the next segment ends, measured from the same origin as the level's `z`. */
export function endHeight(run: RunProgress, look: RunLook, levelZ: number, length: number): number {
  const elevation = levelZ + look.elevation;
  if (look.slope === 0) return elevation;
  const goesOn = riserFrom(run, look, levelZ) === null ? run.slopedEnd : null;
  const start = (run.last === null ? heightOf(run.start) : goesOn) ?? elevation;
  return start + length * Math.tan((look.slope * Math.PI) / 180);
}

/**
 * Returns the operations that extend a run from a point to a target, including risers and fittings. Their system
 * is not set yet.
 */
export function runSegment(setting: RunSetting, run: RunProgress, from: PlanPoint, to: RunTarget): Segment {
  const { kind, placement, level, joins } = setting;
  const look = runLook(kind, placement);
  const common = commonData(setting, look);
  const expected = { class: kind.kind, mep: measured(look) };
  const elevation = level.z + look.elevation;
  const ops: RevitCreateOp[] = [];
  const ghost: PreviewShape[] = [];
  const fitting = (data: Readonly<Record<string, unknown>>) =>
    ops.push(revitCreateOp('Fitting', data, { class: 'FamilyInstance' }, 1));

  let open: unknown = run.last && { element_id: revitCreatedRef(run.last), connector: 'end' };
  const isRising = riserFrom(run, look, level.z);
  if (isRising !== null) {
    const at = planXY(from);
    const ends = { from: [...at, roundLength(isRising)], to: [...at, roundLength(elevation)] };
    const riser = revitCreateOp(kind.kind, { ...common, ...ends }, expected, 1);
    ops.push(riser);
    ghost.push(...mepRiserSymbol(from, look));
    if (joins) fitting({ connectors: [open, revitOpRef(riser, 0, 'start')] });
    open = revitOpRef(riser, 0, 'end');
  }

  const isFirst = run.last === null;
  const slopedStart = isRising === null ? run.slopedEnd : null;
  const isFree = (!isFirst || run.start.kind === 'point') && to.kind === 'point';
  const segment = revitCreateOp(
    kind.kind,
    {
      ...common,
      from: isFirst
        ? startData(run.start)
        : [...planXY(from), ...(slopedStart === null ? [] : [roundLength(slopedStart)])],
      to: to.kind === 'connector' ? connectorData(to) : planXY(to.point),
      offset: roundLength(look.elevation),
      ...(look.slope !== 0 && { slope_deg: look.slope }),
      ...(look.justification && isFree && { justification: look.justification }),
    },
    expected,
    1,
  );
  ops.push(segment);
  ghost.push(runOutline([from, to.point], look));
  if (open && joins) {
    fitting({ connectors: [open, revitOpRef(segment, 0, 'start')] });
    if (isRising === null) ghost.push(joint(from, look));
  }
  if (to.kind === 'tap') {
    const tap = { curve: Number(to.element), point: planXY(to.point) };
    fitting({ tap, connectors: [revitOpRef(segment, 0, 'end')] });
    ghost.push(joint(to.point, look));
  }

  const extra = isRising !== null ? 'riser' : to.kind === 'tap' ? 'tee' : 'elbow';
  const met = [...(isFirst ? [run.start] : []), to];
  const end = endHeight(run, look, level.z, pointDistance(from, to.point));
  return {
    label: `Create ${setting.label}${ops.length > 1 ? ` with ${extra === 'elbow' ? 'an' : 'a'} ${extra}` : ''}`,
    ops,
    primary: ops.filter((op) => op.kind === kind.kind).map(({ key }) => key),
    ghost,
    dependsOn: met.flatMap((target) => (target.kind === 'point' ? [] : [target.element])),
    next:
      to.kind === 'point'
        ? {
            start: run.start,
            last: segment.key,
            elevationBefore: null,
            slopedEnd: look.slope === 0 ? null : roundLength(end),
          }
        : null,
  };
}

function commonData({ placement, level }: RunSetting, look: RunLook) {
  const type = placementTypeRef(placement);
  const size = look.isRound
    ? { diameter: roundLength(look.across) }
    : { width: roundLength(look.across), height: roundLength(look.height) };
  return {
    level: { id: level.id },
    ...size,
    ...(type && { type }),
    ...identityParameters(placement),
  };
}

const measured = ({ isRound, across, height }: RunLook) =>
  isRound
    ? { diameter_m: roundLength(across) }
    : { width_m: roundLength(across), height_m: roundLength(height) };

const connectorData = ({ element, connector }: Extract<RunTarget, { kind: 'connector' }>) => ({
  element_id: Number(element),
  connector: connector.index,
});

function startData(start: RunTarget): unknown {
  if (start.kind === 'connector') return connectorData(start);
  const point = planXY(start.point);
  return start.kind === 'tap' ? { curve: Number(start.element), point, tap: 'tee' } : point;
}

/** Radius of the preview of a fitting, as a share of the run's width. */
const JOINT = 0.6;

export const joint = (center: PlanPoint, { across }: RunLook): PreviewShape => ({
  kind: 'circle',
  center,
  r: JOINT * across,
});

/**
 * Returns the outline of a segment. If the line is its left edge, the segment lies to the right of the line.
 */
export function runOutline(line: PlanLine, { across, justification }: RunLook): PreviewShape {
  const aside = { left: -across / 2, right: across / 2, none: 0 }[justification?.horizontal ?? 'none'];
  return { kind: 'poly', rings: [wallPolygon(...parallelLine(line, aside), across)] };
}

/** Returns the symbol of a vertical segment in a plan: its section, crossed by a line. */
export function mepRiserSymbol(at: PlanPoint, { isRound, across, height }: RunLook): readonly PreviewShape[] {
  const [x, y] = isRound ? [across * Math.SQRT1_2, across * Math.SQRT1_2] : [across, height];
  const corner = (right: 1 | -1, up: 1 | -1) => ({ x: at.x + (right * x) / 2, y: at.y + (up * y) / 2 });
  const section: PreviewShape = isRound
    ? { kind: 'circle', center: at, r: across / 2 }
    : { kind: 'poly', rings: [[corner(-1, -1), corner(1, -1), corner(1, 1), corner(-1, 1), corner(-1, -1)]] };
  return [section, { kind: 'path', points: [corner(-1, -1), corner(1, 1)] }];
}
