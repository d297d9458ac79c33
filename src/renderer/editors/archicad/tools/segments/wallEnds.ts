import { toast } from 'sonner';
import type { PlanElement, PlanPoint, WallBlock } from '../../../../../shared/cad/plan';
import { segmentNormal } from '../../../../../shared/geometry/arcs';
import { pointDistance, pointSegmentDistance } from '../../../../../shared/geometry/rings';
import type { ToolPointer } from '../../../../plans/tools/toolTypes';
import type { ArchicadToolContext } from '../../editorTypes';
import { segmentIntersection } from '../../geometry/contours';
import { activePlan } from '../../store/readers';
import { scaleOf } from '../toolSession';

const REACH_PX = 8;
/** As near as two walls must end for Archicad to join them. */
const JOINED = 1e-5;

type Context = Pick<ArchicadToolContext, 'storyElements' | 'canvas' | 'store'>;

/** `except` is a wall that is being changed itself. */
function wallEnds({ storyElements }: Context, except?: string) {
  return storyElements().flatMap((element): { wall: PlanElement; at: PlanPoint }[] => {
    const { type, guid, wall } = element;
    if (type !== 'Wall' || !wall || guid === except) return [];
    return [wall.a, wall.b].map((at) => ({ wall: element, at }));
  });
}

/** The nearest end of another wall, or the point itself where there is none in reach. */
function snapToWallEnd(context: Context, point: PlanPoint, except?: string): PlanPoint {
  let nearest = { at: point, distance: REACH_PX / scaleOf(context) };
  for (const { at } of wallEnds(context, except)) {
    const distance = pointDistance(at, point);
    if (distance <= nearest.distance) nearest = { at, distance };
  }
  return nearest.at;
}

/**
 * Where a wall begins or ends that is put there: at the nearest end of another wall, else on the reference line of the
 * wall under it. Archicad joins walls at these lines alone, and what merely lies in line with the pointer, such as an
 * inner corner of the room, would pull the wall off them. `from` is its other end, if it has one.
 */
export function joinedPlace(
  context: Context,
  { point, snap }: Pick<ToolPointer, 'point' | 'snap'>,
  from: PlanPoint | null,
  except?: string,
): PlanPoint {
  // A typed length is exact.
  if (!snap) return point;
  const end = snapToWallEnd(context, point, except);
  const isMeant = snap.kind !== 'alignment' && snap.kind !== 'nearest';
  if (end !== point || isMeant || snap.index > 0) return end;
  const reach = REACH_PX / scaleOf(context);
  const distanceTo = ({ a, b }: WallBlock) => pointSegmentDistance(point, a, b);
  const [nearest] = context
    .storyElements()
    .flatMap(({ guid, wall }) => (wall && !wall.arc && guid !== except ? [wall] : []))
    .filter((wall) => distanceTo(wall) <= reach)
    .sort((one, other) => distanceTo(one) - distanceTo(other));
  if (!nearest) return point;
  const { a, b } = nearest;
  // It keeps the direction in which it is drawn.
  const { x, y } = segmentNormal(a, b);
  const towards = from ?? { x: point.x + x, y: point.y + y };
  const crossing = segmentIntersection(towards, point, a, b)?.at;
  return crossing && pointDistance(crossing, point) <= 2 * reach ? crossing : point;
}

/** Archicad joins only walls of one intersection group, which hangs on their layers. */
export function warnOfJoinGroups(
  context: Context,
  layerIndex: unknown,
  point: PlanPoint,
  except?: string,
): void {
  const layers = activePlan(context.store.getState())?.layers ?? [];
  const groupOf = (index: unknown) => layers.find((layer) => layer.index === index)?.intersectionGroup;
  const own = groupOf(layerIndex);
  const isApart = wallEnds(context, except).some(({ wall, at }) => {
    const group = groupOf(wall.layer);
    return group !== undefined && group !== own && pointDistance(at, point) <= JOINED;
  });
  if (own === undefined || !isApart) return;
  toast.message('Archicad will not join these walls: their layers are in different intersection groups.');
}
