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
/** Maximum distance in metres between the ends of walls that Archicad joins. */
const JOINED = 1e-5;

type Context = Pick<ArchicadToolContext, 'storyElements' | 'canvas' | 'store'>;

/** Returns the ends of all walls on the story, without the wall `except`, which is being changed. */
function wallEnds({ storyElements }: Context, except?: string) {
  return storyElements().flatMap((element): { wall: PlanElement; at: PlanPoint }[] => {
    const { type, guid, wall } = element;
    if (type !== 'Wall' || !wall || guid === except) return [];
    return [wall.a, wall.b].map((at) => ({ wall: element, at }));
  });
}

/** Returns the nearest end of another wall, or the point itself if none is within reach. */
function snapToWallEnd(context: Context, point: PlanPoint, except?: string): PlanPoint {
  let nearest = { at: point, distance: REACH_PX / scaleOf(context) };
  for (const { at } of wallEnds(context, except)) {
    const distance = pointDistance(at, point);
    if (distance <= nearest.distance) nearest = { at, distance };
  }
  return nearest.at;
}

/**
 * Returns the point for the end of a wall: the nearest end of another wall, or a point on the reference line
 * of the wall below. Archicad joins walls only at these lines. An alignment, for example with an inner corner
 * of the room, would move the end off the line. `from` is the other end of the wall, if it exists.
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
  const isExactSnap = snap.kind !== 'alignment' && snap.kind !== 'nearest';
  if (end !== point || isExactSnap || snap.index > 0) return end;
  const reach = REACH_PX / scaleOf(context);
  const distanceTo = ({ a, b }: WallBlock) => pointSegmentDistance(point, a, b);
  const [nearest] = context
    .storyElements()
    .flatMap(({ guid, wall }) => (wall && !wall.arc && guid !== except ? [wall] : []))
    .filter((wall) => distanceTo(wall) <= reach)
    .sort((one, other) => distanceTo(one) - distanceTo(other));
  if (!nearest) return point;
  const { a, b } = nearest;
  // The wall keeps its direction.
  const { x, y } = segmentNormal(a, b);
  const towards = from ?? { x: point.x + x, y: point.y + y };
  const crossing = segmentIntersection(towards, point, a, b)?.at;
  return crossing && pointDistance(crossing, point) <= 2 * reach ? crossing : point;
}

/**
 * Warns if Archicad won't join the walls at a point. It joins only walls whose layers are in the same
 * intersection group.
 */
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
