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
    this.#timer ??= setTimeout(this.#flushOrWait, GATHERED_MS);
  };

  /**
   * Sends the text, or leaves it for the next time if it can't be stored: an error in a timer would end the service.
   * If the disk stays full, the run ends when its reply is stored.
   */
  readonly #flushOrWait = (): void => {
    try {
      this.flush();
    } catch (error) {
      console.error('[service] a part of a reply could not be stored:', error);
    }
  };

  readonly flush = (): void => {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    // Streamed text may turn out to be thoughts, which can't be taken back. The complete answer replaces it
    // at the end.
    if (!this.#text.startsWith(this.#sent)) return;
    const delta = this.#text.slice(this.#sent.length);
    if (delta !== '') this.run.emit({ type: 'message.delta', delta });
    this.#sent = this.#text;
  };
}
