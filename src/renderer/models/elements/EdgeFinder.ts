import { Vector3 } from 'three';
import type { ElementPart } from './SceneElement';
import { writeVector } from './writeVector';

/** Distance in metres below which two vertices count as one. */
const WELD_DISTANCE = 1e-4;
/** Cosine of 30°. Faces that meet at a smaller angle form a smooth surface without an edge line. */
const SMOOTH_COSINE = Math.cos(Math.PI / 6);

const a = new Vector3();
const b = new Vector3();
const c = new Vector3();
const normal = new Vector3();

/** Returns the entry at an index that is known to exist. */
const entryAt = (numbers: ArrayLike<number>, place: number) => numbers[place] as number;

/**
 * Finds the edge lines of a shape: its borders, and the folds where two faces meet at an angle. Models have
 * millions of triangles, so it stores plain numbers in hash tables and reuses them.
 */
export class EdgeFinder {
  #slots = new Int32Array(256);
  /** Number of slots in use, minus one. */
  #mask = 0;
  /** For each vertex of the part, the first vertex at the same position. */
  #welded = new Int32Array(0);
  /**
   * Three numbers for each edge: its two vertices, then 1 for a visible fold, 0 for a border or -1 for a
   * smooth edge.
   */
  #edges = new Int32Array(0);
  /** For each edge, the normal of the first face that contains it. */
  #normals = new Float32Array(0);
  #edgeCount = 0;
  #points = new Float32Array(3 * 1024);
  /** Number of points found so far. Two points make a line. */
  count = 0;

  /** All points found so far, as three numbers each. */
  get points(): Float32Array {
    return this.#points.slice(0, this.count * 3);
  }

  /** Adds existing lines to the result. Each line has two points of three numbers. */
  addLines(points: readonly number[]): void {
    this.#reserve(points.length);
    this.#points.set(points, this.count * 3);
    this.count += points.length / 3;
  }

  /** Adds the edge lines of a part to the result. */
  find(positions: Float32Array, index: Uint32Array, part: ElementPart): void {
    this.#weld(positions, part);
    this.#clearSlots(part.indexCount);
    this.#edgeCount = 0;
    if (this.#edges.length < part.indexCount * 3) {
      this.#edges = new Int32Array(part.indexCount * 3);
      this.#normals = new Float32Array(part.indexCount * 3);
    }
    for (let corner = part.indexStart; corner < part.indexStart + part.indexCount; corner += 3) {
      this.#addTriangle(positions, index, corner, part.vertexStart);
    }
    this.#draw(positions, part.vertexStart);
  }

  #clearSlots(entries: number): void {
    let size = 16;
    while (size < entries * 2) size *= 2;
    if (this.#slots.length < size) this.#slots = new Int32Array(size);
    this.#slots.fill(-1, 0, size);
    this.#mask = size - 1;
  }

  #weld(positions: Float32Array, { vertexStart, vertexCount }: ElementPart): void {
    if (this.#welded.length < vertexCount) this.#welded = new Int32Array(vertexCount);
    this.#clearSlots(vertexCount);
    for (let vertex = 0; vertex < vertexCount; vertex += 1) {
      const place = (vertexStart + vertex) * 3;
      const x = Math.round(entryAt(positions, place) / WELD_DISTANCE);
      const y = Math.round(entryAt(positions, place + 1) / WELD_DISTANCE);
      const z = Math.round(entryAt(positions, place + 2) / WELD_DISTANCE);
      let slot = hash(hash(x, y), z) & this.#mask;
      let known = entryAt(this.#slots, slot);
      while (known >= 0) {
        const other = (vertexStart + known) * 3;
        if (
          Math.round(entryAt(positions, other) / WELD_DISTANCE) === x &&
          Math.round(entryAt(positions, other + 1) / WELD_DISTANCE) === y &&
          Math.round(entryAt(positions, other + 2) / WELD_DISTANCE) === z
        ) {
          break;
        }
        slot = (slot + 1) & this.#mask;
        known = entryAt(this.#slots, slot);
      }
      if (known < 0) this.#slots[slot] = vertex;
      this.#welded[vertex] = known < 0 ? vertex : known;
    }
  }

  #addTriangle(positions: Float32Array, index: Uint32Array, corner: number, vertexStart: number): void {
    const i = entryAt(this.#welded, entryAt(index, corner) - vertexStart);
    const j = entryAt(this.#welded, entryAt(index, corner + 1) - vertexStart);
    const k = entryAt(this.#welded, entryAt(index, corner + 2) - vertexStart);
    if (i === j || j === k || k === i) return;
    a.fromArray(positions, (vertexStart + i) * 3);
    b.fromArray(positions, (vertexStart + j) * 3).sub(a);
    c.fromArray(positions, (vertexStart + k) * 3).sub(a);
    normal.crossVectors(b, c).normalize();
    this.#addSide(i, j);
    this.#addSide(j, k);
    this.#addSide(k, i);
  }

  #addSide(from: number, to: number): void {
    let slot = hash(Math.min(from, to), Math.max(from, to)) & this.#mask;
    for (let edge = entryAt(this.#slots, slot); edge >= 0; edge = entryAt(this.#slots, slot)) {
      const start = entryAt(this.#edges, edge * 3);
      const end = entryAt(this.#edges, edge * 3 + 1);
      if ((start === to && end === from) || (start === from && end === to)) {
        // If both faces pass the edge in the same direction, one of them is inside out.
        this.#markEdge(edge, start === to ? 1 : -1);
        return;
      }
      slot = (slot + 1) & this.#mask;
    }
    const edge = this.#edgeCount;
    this.#edgeCount += 1;
    this.#slots[slot] = edge;
    this.#edges[edge * 3] = from;
    this.#edges[edge * 3 + 1] = to;
    this.#edges[edge * 3 + 2] = 0;
    writeVector(normal, this.#normals, edge * 3);
  }

  #markEdge(edge: number, side: number): void {
    const isFold = normal.dot(a.fromArray(this.#normals, edge * 3)) * side <= SMOOTH_COSINE;
    if (isFold) this.#edges[edge * 3 + 2] = 1;
    else if (this.#edges[edge * 3 + 2] === 0) this.#edges[edge * 3 + 2] = -1;
  }

  /** Makes room for the given number of additional numbers. */
  #reserve(numbers: number): void {
    const most = this.count * 3 + numbers;
    if (this.#points.length >= most) return;
    const grown = new Float32Array(most * 2);
    grown.set(this.#points);
    this.#points = grown;
  }

  #draw(positions: Float32Array, vertexStart: number): void {
    this.#reserve(this.#edgeCount * 6);
    for (let edge = 0; edge < this.#edgeCount; edge += 1) {
      if (entryAt(this.#edges, edge * 3 + 2) < 0) continue;
      a.fromArray(positions, (vertexStart + entryAt(this.#edges, edge * 3)) * 3);
      b.fromArray(positions, (vertexStart + entryAt(this.#edges, edge * 3 + 1)) * 3);
      writeVector(a, this.#points, this.count * 3);
      writeVector(b, this.#points, this.count * 3 + 3);
      this.count += 2;
    }
  }
}

function hash(first: number, second: number): number {
  const mixed = Math.imul(first, 0x9e3779b1) ^ Math.imul(second, 0x85ebca6b);
  return mixed ^ (mixed >>> 15);
}
