import type { ActiveRun } from '../../chat/ActiveRun';

/** Each event is stored, and a model writes a hundred pieces a second. */
const GATHERED_MS = 60;

/** Passes a growing text on to the pages. */
export class Writer {
  #text = '';
  #sent = '';
  #timer: NodeJS.Timeout | undefined;

  constructor(readonly run: ActiveRun) {}

  get text(): string {
    return this.#text;
  }

  /** Takes the whole text so far. */
  readonly write = (text: string): void => {
    this.#text = text;
    this.#timer ??= setTimeout(this.flush, GATHERED_MS);
  };

  readonly flush = (): void => {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    // What was taken for the answer may turn out to be thoughts. The stored answer replaces it in the end.
    if (!this.#text.startsWith(this.#sent)) return;
    const delta = this.#text.slice(this.#sent.length);
    this.#sent = this.#text;
    if (delta !== '') this.run.emit({ type: 'message.delta', delta });
  };
}
