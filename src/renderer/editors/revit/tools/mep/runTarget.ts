import type { PlanConnector, PlanPoint } from '../../../../../shared/cad/plan';
import { pointDistance, pointSegmentDistance } from '../../../../../shared/geometry/rings';
import type { SnapCandidate, SnapKind } from '../../../../plans/snap/snapTypes';
import type { ToolPointer } from '../../../../plans/tools/toolTypes';
import type { RevitToolContext } from '../../editorTypes';
import { revitToolElement, storyViewElements } from '../placement/plan';
import { connectorFitsRun, mepRunKindOf, type RunKind } from './runKinds';

/** Where a segment begins or ends: anywhere, at an open connector, or along another run. */
export type RunTarget =
  | { readonly kind: 'point'; readonly point: PlanPoint }
  | {
      readonly kind: 'connector';
      readonly point: PlanPoint;
      readonly element: string;
      readonly connector: PlanConnector;
    }
  /** The other run passes there at this height. */
  | { readonly kind: 'tap'; readonly point: PlanPoint; readonly element: string; readonly z: number };

type Context = Pick<RevitToolContext, 'store' | 'story'>;

/** The snaps at which something may be met on its way. */
const ALONG_LINES: ReadonlySet<SnapKind> = new Set(['nearest', 'perpendicular', 'midpoint']);
const ON_LINE = 1e-4;

/** Above the same zero as a level's `z`; undefined where nothing is met. */
export function heightOf(target: RunTarget): number | undefined {
  if (target.kind === 'point') return undefined;
  return target.kind === 'tap' ? target.z : target.connector.z;
}

export const isOpenEnd = (
  context: Context,
  kind: RunKind,
  { connector, element = '' }: Pick<SnapCandidate, 'connector' | 'element'>,
): boolean => connectorFitsRun(kind, connector, revitToolElement(context, element));

/** Of runs that lie one above the other, the one nearest to this height is met. */
export function runTargetAt(
  context: Context,
  kind: RunKind,
  { point, snap }: ToolPointer,
  height: number,
): RunTarget {
  const { connector, element } = snap ?? {};
  if (snap?.kind === 'connector' && connector && element && isOpenEnd(context, kind, snap)) {
    return { kind: 'connector', point: { x: connector.x, y: connector.y }, element, connector };
  }
  if (!snap || snap.kind === 'connector' || snap.kind === 'endpoint') return { kind: 'point', point };
  for (const candidate of snap.candidates) {
    const taps = ALONG_LINES.has(candidate.kind) ? tapsAt(context, kind, candidate.point) : [];
    const [nearest] = taps.toSorted((a, b) => Math.abs(a.z - height) - Math.abs(b.z - height));
    if (nearest) return nearest;
  }
  return { kind: 'point', point };
}

/** Along other runs of the kind, a tee can be made. They may lie on a wall's line, which is snapped to first. */
function tapsAt(
  context: Context,
  kind: RunKind,
  point: PlanPoint,
): readonly Extract<RunTarget, { kind: 'tap' }>[] {
  return storyViewElements(context).flatMap((element) => {
    const { guid, mep } = element;
    if (!mep || mep.vertical || mepRunKindOf(element) !== kind) return [];
    const { a, b } = mep;
    if (pointSegmentDistance(point, a, b) > ON_LINE) return [];
    const [from, to] = [a.z ?? 0, b.z ?? 0];
    const share = pointDistance(a, point) / (pointDistance(a, b) || 1);
    return [{ kind: 'tap', point, element: guid, z: from + (to - from) * share }];
  });
}
