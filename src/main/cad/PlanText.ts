import { setImmediate } from 'node:timers/promises';
import type { PlanDocument, PlanElement } from '../../shared/cad/plan';

interface Piece {
  readonly elements: readonly PlanElement[];
  readonly bytes: Buffer;
}

/** About one GUID in 256 ends so. */
const LAST_OF_PIECE = '00';
/** For GUIDs that have no such ends. */
const LONGEST_PIECE = 2000;

/**
 * Makes plans into JSON. A large one takes the core half a second, and may be written at every edit, so it is
 * made in pieces between which others get their turn, and pieces without a change are taken from the last time.
 */
export class PlanText {
  /** By their first element. */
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
   * Does what it can of a plan that is still being read, beginning where the last call ended. Answers where this
   * one did: the last piece may still grow.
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
  one.length === other.length && one.every((element, place) => element === other[place]);

/** Ends them by the elements instead of counting, or one removed element would shift all that follow. */
function* inPieces(elements: readonly PlanElement[], from = 0): Generator<readonly PlanElement[]> {
  let start = from;
  for (let place = from; place < elements.length; place += 1) {
    if (!elements[place]?.guid.endsWith(LAST_OF_PIECE) && place - start < LONGEST_PIECE) continue;
    yield elements.slice(start, place + 1);
    start = place + 1;
  }
  if (start < elements.length) yield elements.slice(start);
}
