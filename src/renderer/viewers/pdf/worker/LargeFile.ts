import { PDFDataRangeTransport } from 'pdfjs-dist/legacy/build/pdf.mjs';
import { ReadProblem } from '../../../app/files/readAs';

/** The library requests multiples of this number of bytes. */
export const PART_SIZE = 16 * 1024;

/** Smallest number of bytes that are read at once, unless the library wants several parts. */
const READ_AHEAD = 16 * PART_SIZE;

/**
 * Number of bytes after which no more parts are read, because reading the whole file is faster. This limits
 * the number of requests, and the list of parts in each to what fits into a header.
 */
const MAX_BYTES_IN_PARTS = 512 * PART_SIZE;

/**
 * Reads a file for the library: first the parts that its first page needs, then everything. The core keeps
 * the file open until all is read or `abort` is called.
 */
export class LargeFile extends PDFDataRangeTransport {
  readonly #closing = new AbortController();
  /** The response with the whole file. Until its body is read, the core waits with most of the file. */
  readonly #whole: Promise<Response>;
  /** Starts reading everything. */
  readRest = () => {};
  /** Resolves when the library has the whole file. */
  readonly rest = new Promise<void>((start) => {
    this.readRest = start;
  }).then(() => this.#readFromStart());
  /** Start and end of the parts that the next request reads. */
  #wanted: (readonly [start: number, end: number])[] = [];
  #bytesInParts = 0;
  #isReadingParts = false;

  constructor(
    private readonly address: string,
    size: number,
  ) {
    super(size, null);
    this.#whole = this.#fetch();
    this.#whole.catch(this.readRest);
  }

  /** Rejects if the file can't be read, because the library would wait forever. */
  unlessBroken<Value>(work: Promise<Value>): Promise<Value> {
    return Promise.race([work, this.rest.then(() => work)]);
  }

  override requestDataRange(start: number, end: number): void {
    this.#bytesInParts += end - start;
    if (this.#bytesInParts > MAX_BYTES_IN_PARTS) {
      this.#wanted = [];
      this.readRest();
      return;
    }
    this.#wanted.push([start, end]);
    if (!this.#isReadingParts) void this.#readParts();
  }

  override abort(): void {
    this.#closing.abort();
  }

  /**
   * Sends one request at a time, each for all parts that are wanted by then. The library may want a part for
   * every page of the file at once.
   */
  async #readParts(): Promise<void> {
    this.#isReadingParts = true;
    try {
      // The core only sends parts of a file that it has opened for another request.
      await this.#whole;
      while (this.#wanted.length > 0) {
        const parts = this.#wanted;
        this.#wanted = [];
        const [[start, end] = [0, 0], second] = parts;
        if (!second) {
          // The library often continues with the next bytes, as in a long table of objects.
          const ahead = Math.min(this.length, Math.max(end, start + READ_AHEAD));
          parts[0] = [start, ahead];
          this.#bytesInParts += ahead - end;
        }
        await this.#readAtOnce(parts);
      }
    } catch {
      // The whole file contains these parts as well.
      this.readRest();
    }
    this.#isReadingParts = false;
  }

  async #readAtOnce(parts: readonly (readonly [start: number, end: number])[]): Promise<void> {
    const response = await this.#fetch({ parts: parts.map((part) => part.join('-')).join() });
    const bytes = await response.arrayBuffer();
    let at = 0;
    for (const [start, end] of parts) {
      this.onDataRange(start, new Uint8Array(bytes.slice(at, at + end - start)));
      at += end - start;
    }
  }

  async #readFromStart(): Promise<void> {
    try {
      const { body, headers } = await this.#whole;
      if (!body || Number(headers.get('content-length')) !== this.length) {
        throw new Error('The file was replaced after its size was read.');
      }
      for await (const piece of body) this.onDataProgressiveRead(piece);
      this.onDataProgressiveDone();
    } catch (error) {
      throw new ReadProblem('This PDF file changed or became unavailable while it was read.', {
        cause: error,
      });
    }
  }

  async #fetch(headers: Readonly<Record<string, string>> = {}): Promise<Response> {
    // With a cache, the browser may delay a second request to an address until the first has finished.
    const response = await fetch(this.address, { headers, cache: 'no-store', signal: this.#closing.signal });
    if (!response.ok) throw new Error(`The core responded with status ${response.status}.`);
    return response;
  }
}
