import type { IfcAPI } from 'web-ifc';
import type { IfcGeometry } from '../records';
import { ChunkedArray } from './ChunkedArray';
import type { TriangleColours } from './triangleColours';

interface Triangles {
  readonly vertices: Float32Array;
  readonly indices: Uint32Array;
}

/** Position and normal. */
const NUMBERS_A_VERTEX = 6;

/**
 * Copies each distinct geometry of an open model out of the reader once. The reader's ids aren't unique: a
 * column with a hole has the same id as the column without one. A checksum of the contents tells them apart.
 */
export class IfcGeometries {
  readonly #vertices = new ChunkedArray<Float32Array>(Float32Array);
  readonly #indices = new ChunkedArray<Uint32Array>(Uint32Array);
  /** Ids of the parts of each geometry. */
  readonly #ids = new Map<string, ReadonlyMap<number, number>>();
  #count = 0;
  #new: IfcGeometry[] = [];

  constructor(
    private readonly api: IfcAPI,
    private readonly model: number,
  ) {}

  /**
   * Returns the ids of a geometry's parts, keyed by the index of their colour. There is one part with the index
   * 0 unless the triangles have colours of their own, and none if there are no triangles.
   */
  partsOf(item: number, colours?: TriangleColours): ReadonlyMap<number, number> {
    const { api } = this;
    const geometry = api.GetGeometry(this.model, item);
    try {
      const vertices = [geometry.GetVertexData(), geometry.GetVertexDataSize()] as const;
      const indices = [geometry.GetIndexData(), geometry.GetIndexDataSize()] as const;
      if (vertices[1] === 0 || indices[1] === 0) return new Map();
      const memory: Uint32Array = api.wasmModule.HEAPU32;
      const key = `${item} ${checksum(memory, ...vertices)} ${checksum(memory, ...indices)}`;
      const known = this.#ids.get(key);
      if (known) return known;
      const whole = { vertices: api.GetVertexArray(...vertices), indices: api.GetIndexArray(...indices) };
      // The reader returns this for directions without a length, for example.
      if (whole.vertices.includes(Number.NaN)) return new Map();
      const parts = colours ? splitByColour(whole, colours) : new Map([[0, whole]]);
      const ids = new Map(Array.from(parts, ([colour, part]) => [colour, this.#add(part)]));
      this.#ids.set(key, ids);
      return ids;
    } finally {
      geometry.delete();
    }
  }

  #add({ vertices, indices }: Triangles): number {
    const id = this.#count;
    this.#count += 1;
    this.#new.push({ id, vertices: this.#vertices.add(vertices), indices: this.#indices.add(indices) });
    return id;
  }

  /** Returns the geometries that were added since the last call. */
  take() {
    const geometries = this.#new;
    this.#new = [];
    return { geometries, vertices: this.#vertices.take(), indices: this.#indices.take() };
  }
}

/** Returns the triangles of each colour, with vertices of their own. */
function splitByColour(
  { vertices, indices }: Triangles,
  { indexes }: TriangleColours,
): ReadonlyMap<number, Triangles> {
  const corners = new Map<number, number[]>();
  for (const [triangle, colour] of indexes(indices.length / 3).entries()) {
    const own = corners.get(colour) ?? [];
    corners.set(colour, own);
    own.push(...indices.subarray(triangle * 3, triangle * 3 + 3));
  }
  const trianglesOf = (own: readonly number[]): Triangles => {
    const copied = new Float32Array(own.length * NUMBERS_A_VERTEX);
    for (const [place, vertex] of own.entries()) {
      const start = vertex * NUMBERS_A_VERTEX;
      copied.set(vertices.subarray(start, start + NUMBERS_A_VERTEX), place * NUMBERS_A_VERTEX);
    }
    return { vertices: copied, indices: Uint32Array.from(own.keys()) };
  };
  return new Map(Array.from(corners, ([colour, own]) => [colour, trianglesOf(own)]));
}

const BYTES = 4;

/** Computes a checksum of `length` numbers of four bytes, starting at an address in bytes. */
function checksum(memory: Uint32Array, address: number, length: number): string {
  const start = address / BYTES;
  let one = length;
  let other = 0;
  for (let at = start; at < start + length; at += 1) {
    one = Math.imul(one ^ (memory[at] ?? 0), 0x01000193);
    other = (Math.imul(other, 31) + (memory[at] ?? 0)) | 0;
  }
  return `${one} ${other}`;
}
