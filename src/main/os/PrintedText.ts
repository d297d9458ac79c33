/**
 * What a program printed: all of it, or its beginning and its end. Programs tell at the end how it went, and at
 * the beginning what they set out to do.
 */
export class PrintedText {
  readonly #half: number;
  #start = '';
  #end = '';
  #length = 0;

  /** The limit is the number of characters that stay in memory. */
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
    // Joined with what it pushes out, every long piece would be copied.
    if (piece.length - Math.max(room, 0) >= this.#half) this.#end = piece.slice(-this.#half);
    else this.#end += room > 0 ? piece.slice(room) : piece;
    // Cutting at every piece would copy the whole end each time.
    if (this.#end.length > 2 * this.#half) this.#end = this.#end.slice(-this.#half);
  }

  /** All that is kept, or both ends of it. */
  cut(limit = Number.POSITIVE_INFINITY): string {
    const end =
      this.#start.length + this.#end.length < this.#length ? this.#end.slice(-this.#half) : this.#end;
    const text = this.#start + end;
    return truncateMiddle(text, limit, this.#length - text.length);
  }
}

/**
 * Keeps both ends of a long text and says between them how much is missing. A text that already lacks
 * something lacks it in its very middle.
 */
function truncateMiddle(text: string, length: number, missing = 0): string {
  const whole = text.length + missing;
  if (whole <= length && missing === 0) return text;
  const markerOf = (count: number) => `\n…[truncated ${count} chars]…\n`;
  const kept = Math.min(text.length, Math.max(0, length - markerOf(whole).length));
  const tail = Math.floor(kept / 2);
  return text.slice(0, kept - tail) + markerOf(whole - kept) + text.slice(text.length - tail);
}
