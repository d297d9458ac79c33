import type { RhinoPoint } from '../../shared/cad/rhino/document';

/** A 4 × 4 matrix, row by row. */
export type Matrix = readonly number[];

export const identity: Matrix = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1];

export const translation = ([x, y, z]: RhinoPoint): Matrix => [
  1,
  0,
  0,
  x,
  0,
  1,
  0,
  y,
  0,
  0,
  1,
  z,
  0,
  0,
  0,
  1,
];

export const scaling = (by: number): Matrix => [by, 0, 0, 0, 0, by, 0, 0, 0, 0, by, 0, 0, 0, 0, 1];

/** Returns a rotation around the vertical axis. */
export function rotation(angle: number): Matrix {
  const c = Math.cos(angle);
  const s = Math.sin(angle);
  return [c, -s, 0, 0, s, c, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1];
}

/**
 * Returns the matrix that converts coordinates on a plane to those of the model. `z` is the normal of the
 * plane.
 */
export const placing = (at: RhinoPoint, x: RhinoPoint, y: RhinoPoint, z: RhinoPoint): Matrix => [
  x[0],
  y[0],
  z[0],
  at[0],
  x[1],
  y[1],
  z[1],
  at[1],
  x[2],
  y[2],
  z[2],
  at[2],
  0,
  0,
  0,
  1,
];

/** Returns the product of several matrices. The last one is applied first. */
export function combined(...matrices: readonly Matrix[]): Matrix {
  return matrices.reduce((a, b) =>
    Array.from({ length: 16 }, (_, index) => {
      const row = Math.floor(index / 4) * 4;
      const column = index % 4;
      return [0, 1, 2, 3].reduce((sum, step) => sum + (a[row + step] ?? 0) * (b[step * 4 + column] ?? 0), 0);
    }),
  );
}

export function moved(matrix: Matrix, [x, y, z]: RhinoPoint): RhinoPoint {
  const row = (from: number) =>
    (matrix[from] ?? 0) * x +
    (matrix[from + 1] ?? 0) * y +
    (matrix[from + 2] ?? 0) * z +
    (matrix[from + 3] ?? 0);
  return [row(0), row(4), row(8)];
}

export const cross = (a: RhinoPoint, b: RhinoPoint): RhinoPoint => [
  a[1] * b[2] - a[2] * b[1],
  a[2] * b[0] - a[0] * b[2],
  a[0] * b[1] - a[1] * b[0],
];
export const minus = (a: RhinoPoint, b: RhinoPoint): RhinoPoint => [a[0] - b[0], a[1] - b[1], a[2] - b[2]];
export const dot = (a: RhinoPoint, b: RhinoPoint): number => a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
export const length = (a: RhinoPoint): number => Math.hypot(...a);
export function unit(a: RhinoPoint): RhinoPoint {
  const by = length(a) || 1;
  return [a[0] / by, a[1] / by, a[2] / by];
}
