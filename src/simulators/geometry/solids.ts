import type { Point, Ring } from './points';

/** A part of a body that has a single surface. Heights are above project zero. */
export type Solid = { readonly surface: string } & (
  | {
      readonly kind: 'prism';
      readonly outline: Ring;
      readonly holes?: readonly Ring[];
      readonly bottom: number;
      readonly top: number;
    }
  /** A plate with a sloping upper face. The thickness is measured vertically, and is the same everywhere. */
  | { readonly kind: 'plate'; readonly corners: readonly Corner[]; readonly thickness: number }
);

export interface Corner extends Point {
  readonly z: number;
}

export interface Mesh {
  readonly vertices: readonly Corner[];
  /** Vertex indexes of each face, counter-clockwise as seen from outside. */
  readonly faces: readonly (readonly number[])[];
}

/** Returns the mesh of a solid, ignoring its holes. */
export function meshOf(solid: Solid): Mesh {
  const upper: readonly Corner[] =
    solid.kind === 'plate' ? solid.corners : solid.outline.map((at) => ({ ...at, z: solid.top }));
  const lower = upper.map((at) => ({
    ...at,
    z: solid.kind === 'plate' ? at.z - solid.thickness : solid.bottom,
  }));
  const count = upper.length;
  const isLeft = upper.reduce((sum, at, index) => {
    const next = upper[(index + 1) % count] ?? at;
    return sum + at.x * next.y - next.x * at.y;
  }, 0);
  const order = Array.from({ length: count }, (_, index) => (isLeft > 0 ? index : count - 1 - index));
  const sides = order.map((at, index) => {
    const next = order[(index + 1) % count] ?? at;
    return [at + count, next + count, next, at];
  });
  return {
    vertices: [...upper, ...lower],
    faces: [order, order.map((index) => index + count).reverse(), ...sides],
  };
}
