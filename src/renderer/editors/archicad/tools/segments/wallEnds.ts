import { toast } from 'sonner';
import type { PlanElement, PlanPoint } from '../../../../../shared/cad/plan';
import { pointDistance } from '../../../../../shared/geometry/rings';
import type { ArchicadToolContext } from '../../editorTypes';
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
export function snapToWallEnd(context: Context, point: PlanPoint, except?: string): PlanPoint {
  let nearest = { at: point, distance: REACH_PX / scaleOf(context) };
  for (const { at } of wallEnds(context, except)) {
    const distance = pointDistance(at, point);
    if (distance <= nearest.distance) nearest = { at, distance };
  }
  return nearest.at;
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
