import type { ActiveRun } from '../../chat/ActiveRun';

/** Interval in ms between events. Each event is stored, and a model writes a hundred pieces a second. */
const GATHERED_MS = 60;

/** Streams a growing text to the pages. */
export class Writer {
  #text = '';
  #sent = '';
  #timer: NodeJS.Timeout | undefined;

  constructor(readonly run: ActiveRun) {}

  get text(): string {
    return this.#text;
  }

  /** Sets the whole text so far. */
  readonly write = (text: string): void => {
    this.#text = text;
    this.#timer ??= setTimeout(this.flush, GATHERED_MS);
  };

  readonly flush = (): void => {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    // Streamed text may turn out to be thoughts, which can't be taken back. The complete answer replaces it
    // at the end.
    if (!this.#text.startsWith(this.#sent)) return;
    const delta = this.#text.slice(this.#sent.length);
    this.#sent = this.#text;
    if (delta !== '') this.run.emit({ type: 'message.delta', delta });
  };
}
