import { toast } from 'sonner';
import type { PlanPoint, PlanRing } from '../../../../../shared/cad/plan';
import { polylineWithArcs } from '../../../../../shared/geometry/arcs';
import { pointInRing } from '../../../../../shared/geometry/rings';
import type { DrawingSurface } from '../../../../plans/draw/screen';
import { RoomRasterCache } from '../../../../plans/rooms/roomRaster';
import { spaceOutline } from '../../../../plans/rooms/spaceOutline';
import { drawPreviewShapes, type PreviewShape } from '../../../../plans/tools/previewShapes';
import type { RevitToolContext } from '../../editorTypes';
import { roomBoundaryTest, storyPlanElements } from '../placement/plan';
import { planXY } from '../placement/values';
import type { SketchedCourse } from './sketchData';

interface Region {
  readonly outline: PlanRing;
  /** Whether Revit has a room here. If so, Revit uses the outline of that room. */
  readonly isRoom: boolean;
}

/** Creates a ceiling for the room or region under the pointer, without a sketch. */
export class AutomaticCeiling {
  readonly #rasters = new RoomRasterCache();
  #pointed: { readonly at: PlanPoint; readonly region: Region | null } | null = null;

  constructor(private readonly context: Pick<RevitToolContext, 'store' | 'story'>) {}

  move(at: PlanPoint): void {
    this.#pointed = { at, region: this.#regionAt(at) };
  }

  /** Returns null and shows a message if there is no enclosed region. */
  press(at: PlanPoint): SketchedCourse | null {
    const region = this.#regionAt(at);
    if (!region) {
      toast.message('There is no room or enclosed region here. Sketch Ceiling draws one.');
      return null;
    }
    const { outline, isRoom } = region;
    return {
      data: isRoom ? { point: planXY(at) } : { outline: outline.map(planXY) },
      ghost: { kind: 'poly', rings: [outline] },
    };
  }

  get hint(): string {
    const region = this.#pointed?.region;
    if (!region) return 'Automatic Ceiling: click inside a room. Sketch Ceiling draws its boundary.';
    return `Click to place a ceiling in ${region.isRoom ? 'this room' : 'this enclosed region'}.`;
  }

  draw(surface: DrawingSurface): void {
    if (!this.#pointed) return;
    const { at, region } = this.#pointed;
    const shape: PreviewShape = region
      ? { kind: 'poly', rings: [region.outline] }
      : { kind: 'circle', center: at, r: 0.08 };
    drawPreviewShapes(surface, [shape], region ? 'place' : 'refused');
  }

  #regionAt(point: PlanPoint): Region | null {
    const elements = storyPlanElements(this.context);
    const room = elements.find(
      ({ zone }) =>
        zone?.category === 'revit:room' && zone.outline.length >= 3 && pointInRing(point, zone.outline),
    );
    if (room?.zone) return { outline: room.zone.outline, isRoom: true };
    const raster = this.#rasters.at(elements, point, roomBoundaryTest(this.context));
    const found = spaceOutline(elements, point, raster);
    // Ceilings consist of straight lines. The last point repeats the first, so it is removed.
    return found && { outline: polylineWithArcs(found.ring, found.arcs, true).slice(0, -1), isRoom: false };
  }
}
