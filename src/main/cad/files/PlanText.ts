import { setImmediate } from 'node:timers/promises';
import type { PlanDocument, PlanElement } from '../../../shared/cad/plan';

interface Piece {
  readonly elements: readonly PlanElement[];
  readonly bytes: Buffer;
}

/** Suffix of a GUID that ends a block of elements. About one GUID in 256 has it. */
const LAST_OF_PIECE = '00';
/** Maximum number of elements in a block, for GUIDs that never have this suffix. */
const MAX_PIECE_LENGTH = 2000;

/**
 * Converts plans to JSON. A large plan takes half a second, and may be written after every edit. It is
 * therefore converted in blocks, between which other tasks can run, and unchanged blocks are reused.
 */
export class PlanText {
  /** Converted blocks, keyed by their first element. */
  readonly #pieces = new WeakMap<PlanElement, Piece>();

  async encode(document: PlanDocument): Promise<readonly Buffer[]> {
    const parts: Buffer[] = [];
    let before = '{';
    for (const [field, value] of Object.entries(document)) {
      if (value === undefined) continue;
      parts.push(Buffer.from(`${before}${JSON.stringify(field)}:`));
      if (field === 'elements') parts.push(...(await this.#encodeElements(document.elements)));
      else parts.push(Buffer.from(JSON.stringify(value)));
      before = ',';
    }
    return [...parts, Buffer.from('}')];
  }

  /**
   * Converts the complete blocks of a plan that is still being read, starting at `from`. Returns the index at
   * which the next call has to start: the last block may still grow.
   */
  encodeAhead(elements: readonly PlanElement[], from: number): number {
    let end = from;
    let last: readonly PlanElement[] = [];
    for (const piece of inPieces(elements, from)) {
      if (last.length > 0) this.#make(last);
      end += last.length;
      last = piece;
    }
    return end;
  }

  async #encodeElements(elements: readonly PlanElement[]): Promise<readonly Buffer[]> {
    const parts: Buffer[] = [Buffer.from('[')];
    for (const piece of inPieces(elements)) {
      const known = this.#known(piece);
      parts.push(known ?? this.#make(piece), COMMA);
      if (!known) await setImmediate();
    }
    if (parts.at(-1) === COMMA) parts.pop();
    return [...parts, Buffer.from(']')];
  }

  #known(piece: readonly PlanElement[]): Buffer | undefined {
    const last = piece[0] && this.#pieces.get(piece[0]);
    return last && isSame(last.elements, piece) ? last.bytes : undefined;
  }

  #make(piece: readonly PlanElement[]): Buffer {
    const bytes = Buffer.from(JSON.stringify(piece).slice(1, -1));
    if (piece[0]) this.#pieces.set(piece[0], { elements: piece, bytes });
    return bytes;
  }
}

const COMMA = Buffer.from(',');

const isSame = (one: readonly PlanElement[], other: readonly PlanElement[]): boolean =>
  one.length === other.length && one.every((element, index) => element === other[index]);

/**
 * Splits the elements into blocks. Their boundaries depend on the GUIDs and not on a count, because one
 * removed element would otherwise shift all blocks after it.
 */
function* inPieces(elements: readonly PlanElement[], from = 0): Generator<readonly PlanElement[]> {
  let start = from;
  for (let index = from; index < elements.length; index += 1) {
    if (!elements[index]?.guid.endsWith(LAST_OF_PIECE) && index - start < MAX_PIECE_LENGTH) continue;
    yield elements.slice(start, index + 1);
    start = index + 1;
  }
  if (start < elements.length) yield elements.slice(start);
}
