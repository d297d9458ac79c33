import { toast } from 'sonner';

/** Time in ms for which a shortcut that changes the model waits for another character. */
const WAIT_MS = 400;
/** For people who type slowly, a shortcut waits longer than the pause between its letters by this factor. */
const SLOW_FACTOR = 1.5;
/** Pause in ms that ends a sentence. */
const PAUSE_MS = 1200;

/**
 * Distinguishes shortcuts from a sentence that was meant for the chat, such as "describe this door". A command
 * that changes the model runs only if no other character comes shortly before or after its two letters.
 */
export class ShortcutTyping {
  #waiting: { readonly timer: ReturnType<typeof setTimeout>; readonly command: () => void } | null = null;
  /** Times in ms of the last three characters. */
  #times: readonly number[] = [];
  #isSentence = false;

  /** Records a character typed at a time in ms. Returns whether it belongs to a sentence and must do nothing. */
  take(at: number): boolean {
    const hasPaused = at - (this.#times.at(-1) ?? Number.NEGATIVE_INFINITY) >= PAUSE_MS;
    this.#times = [...this.#times.slice(-2), at];
    if (this.cancel()) this.#startSentence();
    else if (hasPaused) this.#isSentence = false;
    return this.#isSentence;
  }

  /** Runs the command of the last two letters after a delay, unless it is cancelled or another character follows. */
  runAlone(command: () => void): void {
    const [second = 0, first = 0, before = Number.NEGATIVE_INFINITY] = this.#times.toReversed();
    const wait = Math.max(WAIT_MS, (second - first) * SLOW_FACTOR);
    if (first - before < wait) {
      this.#startSentence();
      return;
    }
    this.#waiting = { command, timer: setTimeout(() => this.runNow(), wait) };
  }

  /** Runs the waiting command without waiting any longer. */
  runNow(): void {
    const command = this.#waiting?.command;
    this.cancel();
    command?.();
  }

  /** Cancels the waiting command. Returns whether there was one. */
  cancel(): boolean {
    const waiting = this.#waiting;
    if (waiting) clearTimeout(waiting.timer);
    this.#waiting = null;
    return waiting !== null;
  }

  /** Ends a sentence and cancels the waiting command. */
  reset(): void {
    this.cancel();
    this.#times = [];
    this.#isSentence = false;
  }

  #startSentence(): void {
    this.#isSentence = true;
    toast.message('You are typing in the drawing. Click the message box to write to Dolva.', {
      id: 'typing in the drawing',
    });
  }
}
