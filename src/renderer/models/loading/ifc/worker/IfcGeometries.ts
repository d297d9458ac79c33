import type { IfcAPI } from 'web-ifc';
import type { IfcGeometry } from '../records';
import { ChunkedArray } from './ChunkedArray';

/**
 * Copies each distinct geometry of an open model out of the reader once. The reader's ids aren't unique: a
 * column with a hole has the same id as the column without one. A checksum of the contents tells them apart.
 */
export class IfcGeometries {
  readonly #vertices = new ChunkedArray<Float32Array>(Float32Array);
  readonly #indices = new ChunkedArray<Uint32Array>(Uint32Array);
  readonly #ids = new Map<string, number>();
  #new: IfcGeometry[] = [];

  constructor(
    private readonly api: IfcAPI,
    private readonly model: number,
  ) {}

  /** Returns the id of a geometry, or undefined if it has no triangles. */
  idOf(item: number): number | undefined {
    const { api } = this;
    const geometry = api.GetGeometry(this.model, item);
    try {
      const vertices = [geometry.GetVertexData(), geometry.GetVertexDataSize()] as const;
      const indices = [geometry.GetIndexData(), geometry.GetIndexDataSize()] as const;
      if (vertices[1] === 0 || indices[1] === 0) return undefined;
      const memory: Uint32Array = api.wasmModule.HEAPU32;
      const key = `${item} ${checksum(memory, ...vertices)} ${checksum(memory, ...indices)}`;
      const known = this.#ids.get(key);
      if (known !== undefined) return known;
      const id = this.#ids.size;
      this.#ids.set(key, id);
      this.#new.push({
        id,
        vertices: this.#vertices.add(api.GetVertexArray(...vertices)),
        indices: this.#indices.add(api.GetIndexArray(...indices)),
      });
      return id;
    } finally {
      geometry.delete();
    }
  }

  /** Returns the geometries that were added since the last call. */
  take() {
    const geometries = this.#new;
    this.#new = [];
    return { geometries, vertices: this.#vertices.take(), indices: this.#indices.take() };
  }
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
