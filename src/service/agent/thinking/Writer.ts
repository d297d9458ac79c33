import type { ActiveRun } from '../../chat/ActiveRun';

/** Each event is stored, and a model writes a hundred pieces a second. */
const GATHERED_MS = 60;

/** Passes a growing text on to the pages. */
export class Writer {
  #text = '';
  #sent = 0;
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
    const delta = this.#text.slice(this.#sent);
    this.#sent = this.#text.length;
    if (delta !== '') this.run.emit({ type: 'message.delta', delta });
  };
}
