import type { Conversations } from '../../storage/Conversations';
import { fitting, type Message, wellFormed } from './messages';
import type { ModelSettings } from './modelSettings';

/** Few texts have less than that for each token. */
const CHARACTERS = 3;
/** The rest is for the answer. */
const SHARE = 0.7;
/** Told with every request. */
const TOOLS = 7_000;
const LEAST_ROOM = 2_000;

/** What the model is told of a chat, by and by; all but pictures outlasts the service. */
export class Conversation {
  readonly #messages: Message[];
  /** What the model has not seen yet. Sent along each time, pictures would soon fill its context. */
  #pictures: readonly object[] = [];
  #room: number;
  #isBlind = false;

  constructor(
    readonly stored: Conversations,
    readonly chatId: string,
    /** What the chat holds from before a model was named. */
    before: readonly Message[],
    { context }: ModelSettings,
  ) {
    const known = stored.of(chatId);
    this.#messages = [...(known.length > 0 ? known : before)];
    if (known.length === 0) for (const message of before) stored.add(chatId, message);
    this.#room = context * CHARACTERS * SHARE - TOOLS;
  }

  add(message: Message): void {
    this.#messages.push(message);
    this.stored.add(this.chatId, message);
  }

  /** Takes the data addresses of what a call has shown. */
  show(call: string, addresses: readonly string[]): void {
    if (addresses.length === 0) return;
    const pictures = addresses.map((url) => ({ type: 'image_url', image_url: { url } }));
    this.#pictures = [...this.#pictures, { type: 'text', text: `Shown by ${call}:` }, ...pictures];
  }

  /** How long the answers of so many calls may be, in characters. */
  roomFor(calls: number): number {
    return Math.min(16_000, Math.floor(this.#room / 2 / calls));
  }

  /** The messages of a request that begins with this text. */
  under(content: string): readonly object[] {
    const rest = fitting(wellFormed(this.#messages), this.#room - content.length);
    return [{ role: 'system', content }, ...rest, ...this.#shownNow()];
  }

  /** The model has answered, and so has seen them. */
  putPicturesAway(): void {
    this.#pictures = [];
  }

  /** False when there is nothing left to leave out. */
  shrink(): boolean {
    this.#room /= 2;
    return this.#room >= LEAST_ROOM;
  }

  /** False when there were none. */
  goOnWithoutPictures(): boolean {
    const hadAny = this.#pictures.length > 0 && !this.#isBlind;
    this.#isBlind = true;
    return hadAny;
  }

  #shownNow(): readonly object[] {
    if (this.#pictures.length === 0) return [];
    if (this.#isBlind) {
      return [
        { role: 'user', content: '(There are pictures, but you can’t see any. Say so if it matters.)' },
      ];
    }
    return [{ role: 'user', content: this.#pictures }];
  }
}
