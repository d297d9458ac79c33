import { add, cross, dot, unit, type Vec } from './solids';

/** 4 × 4 matrix in column-major order, as WebGL expects it. */
export type Matrix = readonly number[];

export function times(a: Matrix, b: Matrix): Matrix {
  const cell = (row: number, column: number) =>
    [0, 1, 2, 3].reduce((sum, i) => sum + (a[i * 4 + row] ?? 0) * (b[column * 4 + i] ?? 0), 0);
  return Array.from({ length: 16 }, (_, i) => cell(i % 4, Math.floor(i / 4)));
}

/** Returns the view matrix of a camera. `up` must not be parallel to the viewing direction. */
export function lookFrom(eye: Vec, target: Vec, up: Vec = [0, 1, 0]): Matrix {
  const back = unit(add(eye, target, -1));
  const right = unit(cross(up, back));
  const above = cross(back, right);
  return [
    ...[0, 1, 2].flatMap((i) => [right[i], above[i], back[i], 0] as number[]),
    -dot(right, eye),
    -dot(above, eye),
    -dot(back, eye),
    1,
  ];
}

export function perspective(tangent: number, aspect: number, near: number, far: number): Matrix {
  const depth = near - far;
  return [
    1 / (tangent * aspect),
    0,
    0,
    0,
    0,
    1 / tangent,
    0,
    0,
    0,
    0,
    (far + near) / depth,
    -1,
    0,
    0,
    (2 * far * near) / depth,
    0,
  ];
}

export interface View {
  readonly view: Matrix;
  /** Moves lines slightly towards the camera, so that they aren't hidden by the edges on which they lie. */
  readonly lift: number;
}

export function parallel(radius: number): Matrix {
  const r = 1 / radius;
  return [r, 0, 0, 0, 0, r, 0, 0, 0, 0, -r / 2, 0, 0, 0, 0, 1];
}
