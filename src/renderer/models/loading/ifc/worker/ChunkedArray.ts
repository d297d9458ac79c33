import type { Range } from '../records';

/** Collects pieces and joins them into one array. */
export class ChunkedArray<Numbers extends Float32Array | Uint32Array> {
  #pieces: Numbers[] = [];
  #length = 0;

  constructor(private readonly Kind: new (length: number) => Numbers) {}

  add(piece: Numbers): Range {
    const start = this.#length;
    this.#pieces.push(piece);
    this.#length += piece.length;
    return [start, this.#length];
  }

  /** Returns all pieces as one array, and starts again with none. */
  take(): Numbers {
    const all = new this.Kind(this.#length);
    let at = 0;
    for (const piece of this.#pieces) {
      all.set(piece, at);
      at += piece.length;
    }
    this.#pieces = [];
    this.#length = 0;
    return all;
  }
}
