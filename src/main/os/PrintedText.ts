/**
 * Keeps the output of a program, or its beginning and end if it is long. Programs usually report their result
 * at the end and their task at the beginning.
 */
export class PrintedText {
  readonly #half: number;
  #start = '';
  #end = '';
  #length = 0;

  /** @param limit number of characters kept in memory */
  constructor(limit: number) {
    this.#half = Math.ceil(limit / 2);
  }

  get length(): number {
    return this.#length;
  }

  add(piece: string): void {
    this.#length += piece.length;
    const room = this.#half - this.#start.length;
    if (room > 0) this.#start += piece.slice(0, room);
    if (piece.length <= room) return;
    // A long piece replaces the end, because joining them first would copy the piece.
    if (piece.length - Math.max(room, 0) >= this.#half) this.#end = piece.slice(-this.#half);
    else this.#end += room > 0 ? piece.slice(room) : piece;
    // The end is shortened only from time to time, because shortening copies it.
    if (this.#end.length > 2 * this.#half) this.#end = this.#end.slice(-this.#half);
  }

  /** Returns the kept text. If it is longer than the limit, returns its beginning and end. */
  cut(limit = Number.POSITIVE_INFINITY): string {
    const end =
      this.#start.length + this.#end.length < this.#length ? this.#end.slice(-this.#half) : this.#end;
    const text = this.#start + end;
    return truncateMiddle(text, limit, this.#length - text.length);
  }
}

/**
 * Shortens a text in the middle and inserts a note about how much is missing. `missing` is the number of
 * characters that were already removed from the middle.
 */
function truncateMiddle(text: string, length: number, missing = 0): string {
  const whole = text.length + missing;
  if (whole <= length && missing === 0) return text;
  const markerOf = (count: number) => `\n…[truncated ${count} chars]…\n`;
  const kept = Math.min(text.length, Math.max(0, length - markerOf(whole).length));
  const tail = Math.floor(kept / 2);
  return text.slice(0, kept - tail) + markerOf(whole - kept) + text.slice(text.length - tail);
}
