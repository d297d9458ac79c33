import { Line3, Vector3 } from 'three';
import type { RhinoSnapKind, RhinoSnapPoints } from '../../../../shared/cad/rhino/document';
import { Notice } from '../../../../shared/lifecycle';
import { CoalescedTask } from '../../kit/CoalescedTask';
import type {
  RhinoDrawnLines,
  RhinoSnapFinder,
  RhinoSnapHit,
  RhinoSnapSettings,
  RhinoView,
} from '../editorTypes';
import { rhinoToViewer, viewerToRhino } from '../scene/frame';
import { ScreenProjection } from '../scene/wirePicking';

/** Snap distance in pixels, for lines and for the points of an object. */
const SNAP_RADIUS = 12;

/**
 * Finds the snap point on the object under the pointer. Rhino computes the points of each object once; they
 * are cached until the object changes.
 */
export class SnapFinder implements RhinoSnapFinder {
  readonly loaded = new Notice();
  readonly #points = new Map<string, RhinoSnapPoints['points']>();
  /** The object that the pointer touched last. Only its points are worth a request. */
  #wanted: string | null = null;
  /** The object whose points are being requested. Null if it has changed since the request. */
  #requested: string | null = null;
  readonly #loading = new CoalescedTask(() => this.#load());

  constructor(private readonly fetch: (ids: readonly string[]) => Promise<readonly RhinoSnapPoints[]>) {}

  forget(ids: Iterable<string>): void {
    for (const id of ids) {
      this.#points.delete(id);
      if (this.#requested === id) this.#requested = null;
    }
  }

  forgetAll(): void {
    this.#points.clear();
    this.#requested = null;
  }

  async #load(): Promise<void> {
    const id = this.#wanted;
    if (id === null || this.#points.has(id)) return;
    this.#requested = id;
    // Without the points, the pointer still snaps to the drawn lines.
    const records = await this.fetch([id]).catch(() => []);
    if (this.#requested !== id) return;
    for (const record of records) this.#points.set(record.id, record.points);
    if (this.#points.has(id)) this.loaded.emit();
  }

  find(
    view: RhinoView,
    x: number,
    y: number,
    { wires, frame }: RhinoDrawnLines,
    { osnaps, runner }: RhinoSnapSettings,
  ): RhinoSnapHit | null {
    const { snap, base, start } = runner;
    const projection = new ScreenProjection(view);
    if (start && !snap && projection.project(rhinoToViewer(frame, start).toArray(), 0)) {
      const { x: startX, y: startY } = projection;
      // Comes before all objects, so that an outline can always be closed.
      if (Math.hypot(startX - x, startY - y) < SNAP_RADIUS) {
        return { point: start, kind: 'end', x: startX, y: startY, id: null };
      }
    }
    const line = wires.pick(view, x, y, SNAP_RADIUS);
    if (!line) return null;
    const { id } = line;
    this.#wanted = id;
    void this.#loading.run();
    const accepts = (kind: RhinoSnapKind) => (snap ? kind === snap : osnaps.has(kind));

    let nearest: RhinoSnapHit | null = null;
    let center: RhinoSnapHit | null = null;
    let reach = SNAP_RADIUS;
    for (const { kind, p } of this.#points.get(id) ?? []) {
      const drawn = rhinoToViewer(frame, p);
      if (!accepts(kind) || !projection.project(drawn.toArray(), 0)) continue;
      const distance = Math.hypot(projection.x - x, projection.y - y);
      if (kind === 'center' && isOnRim(line.segment, drawn)) {
        center = { point: p, kind, x: projection.x, y: projection.y, id };
      }
      if (distance >= reach) continue;
      reach = distance;
      nearest = { point: p, kind, x: projection.x, y: projection.y, id };
    }
    // Nothing is drawn at the centre of a circle, so pointing at its circumference snaps to the centre.
    if (nearest ?? center) return nearest ?? center;

    const foot = base && accepts('perp') ? footOn(line.segment, rhinoToViewer(frame, base)) : null;
    if (foot) {
      projection.project(foot.toArray(), 0);
      return { point: viewerToRhino(frame, foot), kind: 'perp', x: projection.x, y: projection.y, id };
    }
    return accepts('near') ? { point: viewerToRhino(frame, line.point), kind: 'near', x, y, id } : null;
  }
}

/**
 * Returns the foot of the perpendicular from a point to a segment, or null if it lies outside the segment.
 */
function footOn([from, to]: readonly [Vector3, Vector3], point: Vector3): Vector3 | null {
  const segment = new Line3(from, to);
  if (segment.distanceSq() === 0) return null;
  const at = segment.closestPointToPointParameter(point, false);
  return at >= 0 && at <= 1 ? segment.at(at, new Vector3()) : null;
}

/** Whether a segment can be part of a circle around a point. */
function isOnRim([from, to]: readonly [Vector3, Vector3], center: Vector3): boolean {
  const fromRadius = from.distanceTo(center);
  const toRadius = to.distanceTo(center);
  return Math.abs(fromRadius - toRadius) < fromRadius * 0.001 && from.distanceTo(to) < fromRadius;
}
