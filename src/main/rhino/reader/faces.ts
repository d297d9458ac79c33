import type { Brep, BrepFace, BrepLoop } from 'rhino3dm';
import { ShapeUtils, Vector2 } from 'three';
import { itemsOf } from './catalog';
import type { MeshBuffers } from './shapes';

type Point = readonly number[];
type Line = readonly Point[];

/** Number of steps across a curved face. Edges have the same number, so that faces end exactly at them. */
const STEPS = 16;
/** Largest distance between the edge of a face and that of its surface, as a fraction of the face's size. */
const TOLERANCE = 0.02;
const FLAT = 1e-6;

/**
 * Creates the faces of a body that was saved without meshes, from the lines along its edges. Returns null if
 * a curved face doesn't fill its whole surface, because the library doesn't report where the surface is cut.
 */
export function meshFaces(brep: Brep, edges: readonly Line[]): readonly MeshBuffers[] | null {
  const meshes: MeshBuffers[] = [];
  for (const face of itemsOf(brep.faces())) {
    const loops = itemsOf(face.loops).map((loop) => trimsOf(loop, edges));
    // Contrary to the library's types, the method takes a tolerance.
    const isFlat = (face.isPlanar as (tolerance: number) => boolean).call(face, FLAT);
    const mesh = isFlat ? flatMesh(face, loops) : wholeMesh(face, loops);
    if (!mesh) return null;
    meshes.push(mesh);
  }
  return meshes;
}

/** Returns the edges of a loop, in order around the face. */
function trimsOf(loop: BrepLoop, edges: readonly Line[]): readonly Line[] {
  return itemsOf(loop.trims).flatMap(({ edgeIndex, isReversed }) => {
    // There is no edge where a surface narrows to a point.
    const edge = edges[edgeIndex];
    return edge ? [isReversed ? edge.toReversed() : edge] : [];
  });
}

function flatMesh(face: BrepFace, loops: readonly (readonly Line[])[]): MeshBuffers {
  const [u = 0] = face.domain(0);
  const [v = 0] = face.domain(1);
  const normal = outward(face, face.normalAt(u, v));
  const sizes = normal.map(Math.abs);
  const depth = sizes.indexOf(Math.max(...sizes));
  const right = (depth + 1) % 3;
  const up = (depth + 2) % 3;
  const rings = loops.map((trims) => trims.flatMap((trim) => trim.slice(0, -1)));
  const [outline = [], ...holes] = rings.map((ring) =>
    ring.map((point) => new Vector2(point[right], point[up])),
  );
  const isTowards = (normal[depth] ?? 0) > 0;
  const flat = [outline, ...holes].flat();
  const index = ShapeUtils.triangulateShape(outline, holes).flatMap(([a = 0, b = 0, c = 0]) => {
    const corners = [a, b, c].flatMap((corner) => flat[corner] ?? []);
    return ShapeUtils.area(corners) > 0 === isTowards ? [a, b, c] : [a, c, b];
  });
  const points = rings.flat();
  return buffers(
    points,
    points.map(() => normal),
    index,
  );
}

function wholeMesh(face: BrepFace, loops: readonly (readonly Line[])[]): MeshBuffers | null {
  const across = parametersOf(face, 0);
  const along = parametersOf(face, 1);
  const rows = along.map((v) => across.map((u) => face.pointAt(u, v)));
  const sides = [
    rows[0] ?? [],
    rows.at(-1) ?? [],
    rows.map((row) => row[0] ?? []),
    rows.map((row) => row.at(-1) ?? []),
  ];
  const points = rows.flat();
  const tolerance = TOLERANCE * sizeOf(points);
  const isWhole =
    loops.length === 1 &&
    loops.flat().every((trim) => sides.some((side) => distanceTo(side, middleOf(trim)) < tolerance));
  if (!isWhole) return null;
  const normals = along.flatMap((v) => across.map((u) => outward(face, face.normalAt(u, v))));
  const index: number[] = [];
  const width = across.length;
  for (let row = 1; row < along.length; row += 1) {
    for (let column = 1; column < width; column += 1) {
      const d = row * width + column;
      const a = d - width - 1;
      const b = d - width;
      const c = d - 1;
      index.push(...(face.orientationIsReversed ? [a, d, b, a, c, d] : [a, b, d, a, d, c]));
    }
  }
  return buffers(points, normals, index);
}

function parametersOf(face: BrepFace, direction: number): readonly number[] {
  if (face.degree(direction) === 1) return face.getSpanVector(direction);
  const [from = 0, to = 0] = face.domain(direction);
  return Array.from({ length: STEPS + 1 }, (_, step) => from + ((to - from) * step) / STEPS);
}

const outward = (face: BrepFace, normal: Point): Point =>
  face.orientationIsReversed ? normal.map((part) => -part) : normal;

const buffers = (points: Line, normals: Line, index: readonly number[]): MeshBuffers => ({
  position: Float64Array.from(points.flat()),
  normal: Float32Array.from(normals.flat()),
  index: Uint32Array.from(index),
});

const minus = (a: Point, b: Point): Point => a.map((value, axis) => value - (b[axis] ?? 0));
const dot = (a: Point, b: Point): number => a.reduce((sum, value, axis) => sum + value * (b[axis] ?? 0), 0);

function sizeOf(points: Line): number {
  const sides = [0, 1, 2].map((axis) => {
    const values = points.map((point) => point[axis] ?? 0);
    return Math.max(...values) - Math.min(...values);
  });
  return Math.hypot(...sides);
}

function middleOf(line: Line): Point {
  const from = line[Math.floor((line.length - 1) / 2)] ?? [];
  const to = line[Math.ceil((line.length - 1) / 2)] ?? [];
  return from.map((value, axis) => (value + (to[axis] ?? 0)) / 2);
}

function distanceTo(line: Line, point: Point): number {
  let nearest = Infinity;
  for (let index = 1; index < line.length; index += 1) {
    const from = line[index - 1] ?? [];
    const way = minus(line[index] ?? [], from);
    const offset = minus(point, from);
    const share = Math.min(1, Math.max(0, dot(offset, way) / (dot(way, way) || 1)));
    const apart = offset.map((value, axis) => value - share * (way[axis] ?? 0));
    nearest = Math.min(nearest, Math.hypot(...apart));
  }
  return nearest;
}
