import type { PlanElement, PlanPoint, PlanRing } from '../../../../../shared/cad/plan';
import { pointInRing } from '../../../../../shared/geometry/rings';
import { buildRoomRaster, type RoomRaster } from '../../../../plans/rooms/roomRaster';
import { spaceOutline } from '../../../../plans/rooms/spaceOutline';

/** Where a ceiling can be made without a sketch. */
export interface CeilingRegion {
  readonly outline: PlanRing;
  /** Revit has a room there, whose outline it knows itself. */
  readonly isRoom: boolean;
}

/** Finds the one at a point, again and again while the pointer moves. */
export function createCeilingRegions(
  elements: () => readonly PlanElement[],
): (point: PlanPoint) => CeilingRegion | null {
  let last: { readonly of: readonly PlanElement[]; readonly raster: RoomRaster } | null = null;
  return (point) => {
    const present = elements();
    const room = present.find(
      ({ zone }) =>
        zone?.category === 'revit:room' && zone.outline.length >= 3 && pointInRing(point, zone.outline),
    );
    if (room?.zone) return { outline: room.zone.outline, isRoom: true };
    if (last?.of !== present) last = { of: present, raster: buildRoomRaster(present) };
    const found = spaceOutline(present, point, last.raster);
    return found && { outline: found.ring, isRoom: false };
  };
}
