import type { Range } from '../records';

/** Gathers pieces and lays them into one array at the end. */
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

  /** All that was gathered; the next piece begins anew. */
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
