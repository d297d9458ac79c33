import { Matrix4, type Sphere, Vector3 } from 'three';
import type { RhinoView } from '../editorTypes';

/** A rectangle in pixels from the top left corner of a view. */
export interface PixelRect {
  readonly x0: number;
  readonly y0: number;
  readonly x1: number;
  readonly y1: number;
}

/** Projects points to the pixels of a view. */
export class ScreenProjection {
  readonly #toScreen: Matrix4;
  readonly #toCamera: Matrix4['elements'];
  readonly #focus: Matrix4['elements'];
  readonly #center: [number, number, number] = [0, 0, 0];
  /** Position of the last projected point, in pixels. */
  x = 0;
  y = 0;
  /** Distance of that point from the camera in a perspective view, otherwise 1. */
  w = 1;

  readonly width: number;
  readonly height: number;

  constructor({ camera, rect }: RhinoView) {
    this.width = rect.width;
    this.height = rect.height;
    camera.updateMatrixWorld();
    this.#focus = camera.projectionMatrix.elements;
    this.#toCamera = camera.matrixWorldInverse.elements;
    this.#toScreen = new Matrix4().multiplyMatrices(camera.projectionMatrix, camera.matrixWorldInverse);
  }

  /** Projects a point. Returns whether it lies in front of the camera. */
  project(points: ArrayLike<number>, at: number): boolean {
    const x = points[at] ?? 0;
    const y = points[at + 1] ?? 0;
    const z = points[at + 2] ?? 0;
    const e = this.#toScreen.elements;
    const w = e[3] * x + e[7] * y + e[11] * z + e[15];
    this.x = (((e[0] * x + e[4] * y + e[8] * z + e[12]) / w + 1) / 2) * this.width;
    this.y = ((1 - (e[1] * x + e[5] * y + e[9] * z + e[13]) / w) / 2) * this.height;
    this.w = w;
    // A depth above 1 is beyond the far plane or behind the camera.
    const depth = (e[2] * x + e[6] * y + e[10] * z + e[14]) / w;
    return w > 0 && depth <= 1;
  }

  /**
   * Whether something in a sphere may appear within `tolerance` pixels of a position. Returns true if this is
   * uncertain.
   */
  mayReach({ center, radius }: Sphere, x: number, y: number, tolerance: number): boolean {
    const [px, py, pz] = center.toArray(this.#center);
    this.project(this.#center, 0);
    const isPerspective = this.#focus[11] !== 0;
    const nearest = this.w - radius;
    if (isPerspective && nearest <= 0) return true;
    // Perspective enlarges objects towards the edges of the view.
    const e = this.#toCamera;
    const across = e[0] * px + e[4] * py + e[8] * pz + e[12];
    const up = e[1] * px + e[5] * py + e[9] * pz + e[13];
    const size = isPerspective ? (1 + Math.hypot(across, up) / this.w) / nearest : 1;
    const pixels = (radius * size * this.#focus[5] * this.height) / 2;
    return Math.hypot(this.x - x, this.y - y) <= pixels + tolerance;
  }
}

/** The point of a segment that is closest to a position on the screen. */
export interface SegmentPass {
  readonly distance: number;
  /** Position along the segment, from 0 to 1. */
  readonly t: number;
}

export function closestPass(
  projection: ScreenProjection,
  points: ArrayLike<number>,
  at: number,
  x: number,
  y: number,
): SegmentPass | null {
  if (!projection.project(points, at)) return null;
  const { x: ax, y: ay, w: aW } = projection;
  if (!projection.project(points, at + 3)) return null;
  const dx = projection.x - ax;
  const dy = projection.y - ay;
  const length2 = dx * dx + dy * dy;
  const t = length2 > 0 ? Math.min(1, Math.max(0, ((x - ax) * dx + (y - ay) * dy) / length2)) : 0;
  return {
    distance: Math.hypot(ax + dx * t - x, ay + dy * t - y),
    // Perspective shortens the far part of a segment, so the position on the screen must be corrected.
    t: (t * aW) / (t * aW + (1 - t) * projection.w),
  };
}

/** Whether all segments lie in a rectangle, or, for "touching", whether any of them reaches into it. */
export function liesInRect(
  projection: ScreenProjection,
  points: Float32Array,
  rect: PixelRect,
  mode: 'inside' | 'touching',
): boolean {
  for (let at = 0; at < points.length; at += 6) {
    const hasA = projection.project(points, at);
    const { x: ax, y: ay } = projection;
    const hasB = projection.project(points, at + 3);
    const { x: bx, y: by } = projection;
    if (mode === 'inside') {
      if (!hasA || !hasB || !holds(rect, ax, ay) || !holds(rect, bx, by)) return false;
    } else if (hasA && hasB && crosses(rect, ax, ay, bx, by)) return true;
  }
  return mode === 'inside' && points.length > 0;
}

const holds = ({ x0, y0, x1, y1 }: PixelRect, x: number, y: number) =>
  x >= x0 && x <= x1 && y >= y0 && y <= y1;

/** Whether a segment crosses a rectangle, even if both its ends lie outside. */
function crosses({ x0, y0, x1, y1 }: PixelRect, ax: number, ay: number, bx: number, by: number): boolean {
  let from = 0;
  let to = 1;
  for (const [start, step, low, high] of [
    [ax, bx - ax, x0, x1],
    [ay, by - ay, y0, y1],
  ] as const) {
    if (step === 0) {
      if (start < low || start > high) return false;
      continue;
    }
    const one = (low - start) / step;
    const other = (high - start) / step;
    from = Math.max(from, Math.min(one, other));
    to = Math.min(to, Math.max(one, other));
  }
  return from <= to;
}

export const vectorAt = (points: ArrayLike<number>, at: number): Vector3 =>
  new Vector3().fromArray(points, at);
