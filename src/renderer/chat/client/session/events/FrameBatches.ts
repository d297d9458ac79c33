import { Owner } from '../../../../../shared/lifecycle';
import type { ServiceFrame } from '../../../../../shared/protocol/frames';
import type { Environment } from '../../environment';

const FRAME_FLUSH_MS = 100;

/**
 * Applies streamed frames in batches, because text arrives much faster than the screen is drawn. Frames wait
 * for the next animation frame, or until the latest state is needed, and each chat is then written once.
 */
export class FrameBatches {
  readonly #pending = new Map<string, ServiceFrame[]>();
  #due: Owner | null = null;

  constructor(
    private readonly page: Pick<Environment['page'], 'isHidden' | 'onNextFrame'>,
    private readonly apply: (chatId: string, frames: readonly ServiceFrame[]) => void,
  ) {}

  add(chatId: string, frame: ServiceFrame): void {
    const frames = this.#pending.get(chatId);
    if (frames) frames.push(frame);
    else this.#pending.set(chatId, [frame]);
    this.#due ??= this.#schedule();
  }

  readonly flush = (): void => {
    this.#due?.end();
    this.#due = null;
    // Applying a batch may call `flush` again, which must still find the other chats.
    for (const [chatId, frames] of this.#pending) {
      this.#pending.delete(chatId);
      this.apply(chatId, frames);
    }
  };

  #schedule(): Owner {
    const due = new Owner('frame flush');
    const hidden = this.page.isHidden();
    const timer = setTimeout(this.flush, hidden ? 0 : FRAME_FLUSH_MS);
    due.own(() => clearTimeout(timer));
    if (!hidden) due.own(this.page.onNextFrame(this.flush));
    return due;
  }
}
