import { type Box3, type Camera, Matrix4, Vector2, Vector3, Vector4 } from 'three';
import { boundsContain } from '../../../shared/geometry/bounds';
import { clipFlatRingToRect, flatRingArea } from '../../../shared/geometry/flatRings';
import type { MeshBucket } from './MeshBucket';
import type { SceneElement } from './SceneElement';

/** A rectangle in normalised device coordinates, from -1 to 1 with y up. Its corners can be in any order. */
export interface NdcRect {
  readonly x0: number;
  readonly y0: number;
  readonly x1: number;
  readonly y1: number;
}

/** A rectangle in pixels of the canvas, with y down. */
export type ScreenRect = NdcRect;

/** Whether a selection box takes only the elements inside it, or all that it touches. */
export type BoxSelectMode = 'inside' | 'touch';

/** Share of an element's visible area that must lie in the box for the element to count as inside. */
const INSIDE_SHARE = 0.8;

/** Returns the ids of the visible elements that a box drawn on the screen selects. */
export function elementsInRect(
  buckets: readonly MeshBucket[],
  elements: readonly SceneElement[],
  camera: Camera,
  rect: NdcRect,
  mode: BoxSelectMode,
): string[] {
  const view = new ScreenView(camera);
  const minX = Math.min(rect.x0, rect.x1);
  const maxX = Math.max(rect.x0, rect.x1);
  const minY = Math.min(rect.y0, rect.y1);
  const maxY = Math.max(rect.y0, rect.y1);
  const bounds: Bounds = { minX, minY, maxX, maxY };
  const isSelected = (element: SceneElement): boolean => {
    if (!element.visible) return false;
    const corners = view.corners(element.box);
    if (corners.length === 8) {
      if (corners.every((corner) => boundsContain(bounds, corner))) return true;
      if (isBeside(bounds, corners)) return false;
    }
    const triangles = trianglesOf(buckets, element, view);
    return mode === 'inside'
      ? shareInside(bounds, triangles) >= INSIDE_SHARE - 1e-9
      : triangles.some((triangle) => triangleTouches(bounds, triangle));
  };
  return elements.filter(isSelected).map(({ id }) => id);
}

/**
 * Returns the rectangle on the screen around the visible elements among those given, or null if none is in
 * view.
 */
export function screenBounds(
  elements: Iterable<SceneElement | undefined>,
  camera: Camera,
  width: number,
  height: number,
): ScreenRect | null {
  const view = new ScreenView(camera);
  const corners: Vector2[] = [];
  for (const element of elements) if (element?.visible) corners.push(...view.corners(element.box));
  if (corners.length === 0) return null;
  const { minX, minY, maxX, maxY } = boundsOf(corners);
  const x0 = Math.max(0, ((minX + 1) / 2) * width);
  const x1 = Math.min(width, ((maxX + 1) / 2) * width);
  const y0 = Math.max(0, ((1 - maxY) / 2) * height);
  const y1 = Math.min(height, ((1 - minY) / 2) * height);
  return x0 <= x1 && y0 <= y1 ? { x0, y0, x1, y1 } : null;
}

interface Bounds {
  readonly minX: number;
  readonly minY: number;
  readonly maxX: number;
  readonly maxY: number;
}

type Triangle = readonly [Vector2, Vector2, Vector2];

/** Projects points of the world onto the screen. */
class ScreenView {
  readonly #matrix: Matrix4;
  readonly #point = new Vector4();

  constructor(camera: Camera) {
    camera.updateMatrixWorld();
    this.#matrix = new Matrix4().multiplyMatrices(camera.projectionMatrix, camera.matrixWorldInverse);
  }

  /** Returns null for a point that isn't in front of the camera. */
  project(x: number, y: number, z: number): Vector2 | null {
    const point = this.#point.set(x, y, z, 1).applyMatrix4(this.#matrix);
    return point.w > 1e-6 ? new Vector2(point.x / point.w, point.y / point.w) : null;
  }

  /** Returns the corners of the box that are in front of the camera. */
  corners({ min, max }: Box3): Vector2[] {
    const corners: Vector2[] = [];
    for (const x of [min.x, max.x]) {
      for (const y of [min.y, max.y]) {
        for (const z of [min.z, max.z]) {
          const corner = this.project(x, y, z);
          if (corner) corners.push(corner);
        }
      }
    }
    return corners;
  }
}

/** Returns the triangles of an element that are completely in front of the camera. */
function trianglesOf(buckets: readonly MeshBucket[], element: SceneElement, view: ScreenView): Triangle[] {
  const triangles: Triangle[] = [];
  const vertex = new Vector3();
  for (const { bucket, indexStart, indexCount } of element.parts) {
    const { positions, fullIndex } = buckets[bucket] as MeshBucket;
    const corner = (at: number) => {
      const { x, y, z } = vertex.fromArray(positions, (fullIndex[at] as number) * 3);
      return view.project(x, y, z);
    };
    for (let at = indexStart; at < indexStart + indexCount; at += 3) {
      const a = corner(at);
      const b = corner(at + 1);
      const c = corner(at + 2);
      if (a && b && c) triangles.push([a, b, c]);
    }
  }
  return triangles;
}

function boundsOf(points: readonly Vector2[]): Bounds {
  let minX = Infinity;
  let minY = Infinity;
  let maxX = -Infinity;
  let maxY = -Infinity;
  for (const { x, y } of points) {
    minX = Math.min(minX, x);
    minY = Math.min(minY, y);
    maxX = Math.max(maxX, x);
    maxY = Math.max(maxY, y);
  }
  return { minX, minY, maxX, maxY };
}

function isBeside(rect: Bounds, points: readonly Vector2[]): boolean {
  const { minX, minY, maxX, maxY } = boundsOf(points);
  return maxX < rect.minX || minX > rect.maxX || maxY < rect.minY || minY > rect.maxY;
}

function shareInside(rect: Bounds, triangles: readonly Triangle[]): number {
  let total = 0;
  let inside = 0;
  let vertices = 0;
  for (const triangle of triangles) {
    const ring = triangle.flatMap(({ x, y }) => [x, y]);
    const area = flatRingArea(ring);
    const held = triangle.filter((vertex) => boundsContain(rect, vertex)).length;
    total += area;
    vertices += held;
    if (held === 3) inside += area;
    else if (area > 0) {
      inside += flatRingArea(clipFlatRingToRect(ring, rect.minX, rect.minY, rect.maxX, rect.maxY));
    }
  }
  if (total > 1e-12) return inside / total;
  // A flat element that is seen edge-on has no area, so its vertices are counted instead.
  return triangles.length === 0 ? 0 : vertices / (triangles.length * 3);
}

/** Whether a triangle and a rectangle overlap or touch. They don't if a side of either separates them. */
function triangleTouches(rect: Bounds, triangle: Triangle): boolean {
  if (isBeside(rect, triangle)) return false;
  const corners = [
    [rect.minX, rect.minY],
    [rect.maxX, rect.minY],
    [rect.maxX, rect.maxY],
    [rect.minX, rect.maxY],
  ] as const;
  return !triangle.some((a, at) => {
    const b = triangle[(at + 1) % 3] as Vector2;
    const c = triangle[(at + 2) % 3] as Vector2;
    const side = (x: number, y: number) => (a.y - b.y) * (x - a.x) + (b.x - a.x) * (y - a.y);
    const sides = corners.map(([x, y]) => side(x, y));
    return side(c.x, c.y) >= 0 ? Math.max(...sides) < 0 : Math.min(...sides) > 0;
  });
}
