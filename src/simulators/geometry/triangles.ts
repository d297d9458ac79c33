import { ShapeUtils, Vector2 } from 'three';
import { cross, minus, type Ring, signedArea } from './points';
import type { Corner, Solid } from './solids';

export type Triangle = readonly [Corner, Corner, Corner];

/** Returns the surface of a solid as triangles, counter-clockwise as seen from outside. */
export function trianglesOf(solid: Solid): readonly Triangle[] {
  const turned = <Point extends { readonly x: number; readonly y: number }>(
    ring: readonly Point[],
    left: boolean,
  ) => (signedArea(ring) > 0 === left ? ring : ring.toReversed());
  const tops: readonly (readonly Corner[])[] =
    solid.kind === 'plate'
      ? [turned(solid.corners, true)]
      : [turned(solid.outline, true), ...(solid.holes ?? []).map((hole) => turned(hole, false))].map((ring) =>
          ring.map(({ x, y }) => ({ x, y, z: solid.top })),
        );
  const bottoms = tops.map((ring) =>
    ring.map(({ x, y, z }) => ({ x, y, z: solid.kind === 'plate' ? z - solid.thickness : solid.bottom })),
  );
  const triangles: Triangle[] = [];
  const add = (a?: Corner, b?: Corner, c?: Corner) => {
    if (a && b && c) triangles.push([a, b, c]);
  };
  const upper = tops.flat();
  const lower = bottoms.flat();
  for (const [a, b, c] of cutsOf(tops)) {
    add(upper[a], upper[b], upper[c]);
    add(lower[c], lower[b], lower[a]);
  }
  for (const [index, top] of tops.entries()) {
    const bottom = bottoms[index] ?? [];
    for (let from = 0; from < top.length; from += 1) {
      const to = (from + 1) % top.length;
      add(bottom[from], bottom[to], top[to]);
      add(bottom[from], top[to], top[from]);
    }
  }
  return triangles;
}

type Cut = readonly [number, number, number];

/** Divides an area with holes into triangles, each given by the indexes of its points. */
function cutsOf([outline = [], ...holes]: readonly Ring[]): readonly Cut[] {
  // Convex outlines can be divided directly, which is much faster.
  if (holes.length === 0 && isRound(outline)) {
    return Array.from(
      { length: Math.max(0, outline.length - 2) },
      (_, index) => [0, index + 1, index + 2] as const,
    );
  }
  const vectors = (ring: Ring) => ring.map(({ x, y }) => new Vector2(x, y));
  return ShapeUtils.triangulateShape(vectors(outline), holes.map(vectors)).map(
    ([a = 0, b = 0, c = 0]) => [a, b, c] as const,
  );
}

const isRound = (ring: Ring): boolean =>
  ring.every((at, index) => {
    const next = ring[(index + 1) % ring.length] ?? at;
    return cross(minus(at, ring.at(index - 1) ?? at), minus(next, at)) >= 0;
  });
