import type { PlanConnector, PlanElement, PlanPoint } from '../../../../../shared/cad/plan';
import { pointDistance, pointSegmentDistance } from '../../../../../shared/geometry/rings';
import type { SnapCandidate, SnapKind } from '../../../../plans/snap/snapTypes';
import type { ToolPointer } from '../../../../plans/tools/toolTypes';
import type { RevitToolContext } from '../../editorTypes';
import { revitElementCategory, revitToolElement, storyViewElements } from '../placement/plan';
import { connectorFitsRun, mepRunKindOf, type RunKind } from './runKinds';

export interface OpenEnd {
  readonly element: string;
  readonly connector: PlanConnector;
}

/** Start or end of a segment: a point, an open connector, or a point along another run. */
export type RunTarget =
  | { readonly kind: 'point'; readonly point: PlanPoint }
  | ({ readonly kind: 'connector'; readonly point: PlanPoint } & OpenEnd)
  /** `z` is the height of the other run at this point. */
  | { readonly kind: 'tap'; readonly point: PlanPoint; readonly element: string; readonly z: number };

type Context = Pick<RevitToolContext, 'store' | 'story'>;

/** Snaps at which a run can be joined by a tee. */
const ALONG_LINES: ReadonlySet<SnapKind> = new Set(['nearest', 'perpendicular', 'midpoint']);
const ON_LINE = 1e-4;
/** Maximum distance in metres between ends that the pointer can't distinguish. */
export const SAME_PLACE = 1e-6;

/** Measured from the same origin as a level's `z`; undefined for a point without an element. */
export function heightOf(target: RunTarget): number | undefined {
  if (target.kind === 'point') return undefined;
  return target.kind === 'tap' ? target.z : target.connector.z;
}

export const isOpenEnd = (
  context: Context,
  kind: RunKind,
  { connector, element = '' }: Pick<SnapCandidate, 'connector' | 'element'>,
): boolean => connectorFitsRun(kind, connector, runKindOf(context, revitToolElement(context, element)));

const runKindOf = (context: Context, element: PlanElement | undefined): RunKind | undefined =>
  element && mepRunKindOf(element, revitElementCategory(context, element));

/**
 * Returns the target under the pointer. If several are at the same place, such as both ends of a riser, the
 * one nearest to `height` is returned.
 */
export function runTargetAt(
  context: Context,
  kind: RunKind,
  { point, snap }: ToolPointer,
  height: number,
): RunTarget {
  const nearest = (targets: readonly RunTarget[]) => {
    const away = (target: RunTarget) => Math.abs((heightOf(target) ?? 0) - height);
    return targets.toSorted((a, b) => away(a) - away(b))[0];
  };
  const anywhere: RunTarget = { kind: 'point', point };
  if (snap?.connector) {
    const { x, y } = snap.connector;
    const ends = openEndsAt(context, kind, { x, y });
    return nearest(ends.map((end) => ({ kind: 'connector', point: { x, y }, ...end }))) ?? anywhere;
  }
  if (!snap || snap.kind === 'endpoint') return anywhere;
  for (const candidate of snap.candidates) {
    const tap = ALONG_LINES.has(candidate.kind) && nearest(tapsAt(context, kind, candidate.point));
    if (tap) return tap;
  }
  return anywhere;
}

export const openEndsAt = (context: Context, kind: RunKind, point: PlanPoint): readonly OpenEnd[] =>
  storyViewElements(context).flatMap((element) =>
    (element.connectors ?? []).flatMap((connector) =>
      pointDistance(connector, point) <= SAME_PLACE &&
      connectorFitsRun(kind, connector, runKindOf(context, element))
        ? [{ element: element.guid, connector }]
        : [],
    ),
  );

/**
 * Returns the runs of the same kind that a tee can join at this point. All elements are checked, because a
 * wall on the same line may be the first snap.
 */
function tapsAt(context: Context, kind: RunKind, point: PlanPoint): readonly RunTarget[] {
  return storyViewElements(context).flatMap((element) => {
    const { guid, mep } = element;
    if (!mep || mep.vertical || runKindOf(context, element) !== kind) return [];
    const { a, b } = mep;
    if (pointSegmentDistance(point, a, b) > ON_LINE) return [];
    const from = a.z ?? 0;
    const to = b.z ?? 0;
    const share = pointDistance(a, point) / (pointDistance(a, b) || 1);
    return [{ kind: 'tap', point, element: guid, z: from + (to - from) * share }];
  });
}
