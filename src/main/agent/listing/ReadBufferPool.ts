/** Limits how many files are read at the same time, and reuses their buffers. */
export class ReadBufferPool {
  readonly #buffers = new Map<number, Buffer>();
  readonly #free: boolean[];
  readonly #waiting: ((slot: number) => void)[] = [];

  constructor(
    count: number,
    readonly bufferBytes: number,
  ) {
    this.#free = Array<boolean>(count).fill(true);
  }

  async acquire(): Promise<number> {
    const slot = this.#free.indexOf(true);
    if (slot === -1) return new Promise((resolve) => this.#waiting.push(resolve));
    this.#free[slot] = false;
    return slot;
  }

  release(slot: number): void {
    const next = this.#waiting.shift();
    if (next) next(slot);
    else this.#free[slot] = true;
  }

  buffer(slot: number): Buffer {
    let buffer = this.#buffers.get(slot);
    if (!buffer) {
      buffer = Buffer.alloc(this.bufferBytes);
      this.#buffers.set(slot, buffer);
    }
    return buffer;
  }
}
