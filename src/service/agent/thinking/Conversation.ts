import type { Conversations } from '../../storage/Conversations';
import { fitting, type Message, sizeOf, wellFormed } from './messages';
import type { ModelSettings } from './modelSettings';

/** Characters per token until the server has counted: in tables of numbers, each digit may be a token. */
const FIRST_RATIO = 2;
const RATIO_RANGE = [1, 3] as const;
/** The rest is for the answer. */
const SHARE = 0.7;
/** What the descriptions of the tools take in every request. */
const TOOL_TOKENS = 2_000;
const LEAST_ROOM = 2_000;

/** What the model is told of a chat, by and by; all but pictures outlasts the service. */
export class Conversation {
  readonly #messages: Message[];
  /** What the model has not seen yet. Sent along each time, pictures would soon fill its context. */
  #pictures: readonly object[] = [];
  readonly #tokens: number;
  #ratio = FIRST_RATIO;
  /** Halved each time the server refuses a request as too long. */
  #share = 1;
  #isBlind = false;
  /** Characters of the last request. */
  #sent = 0;
  /** Ids of the calls whose results stood uncut in the last request. */
  #uncut: ReadonlySet<string> = new Set();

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
    this.#tokens = context * SHARE - TOOL_TOKENS;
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

  /** Characters that fit into a request. */
  get #room(): number {
    return this.#tokens * this.#ratio * this.#share;
  }

  /** Takes what the server counted for the last request. */
  learn(tokens: number): void {
    // Pictures count as tokens, but have no characters.
    if (this.#pictures.length > 0 || tokens <= TOOL_TOKENS) return;
    const [min, max] = RATIO_RANGE;
    this.#ratio = Math.min(Math.max(this.#sent / (tokens - TOOL_TOKENS), min), max);
  }

  /** Whether the model still had the whole result of a call before it when it last answered. */
  isUncut(callId: string): boolean {
    return this.#uncut.has(callId);
  }

  /** How long the answers of so many calls may be, in characters. */
  roomFor(calls: number): number {
    return Math.min(16_000, Math.floor(this.#room / 2 / calls));
  }

  /** The messages of a request that begins with this text. */
  under(content: string): readonly object[] {
    const whole = wellFormed(this.#messages);
    const rest = fitting(whole, this.#room - content.length);
    const uncut = new Set(whole);
    this.#uncut = new Set(
      rest.flatMap((message) => (message.role === 'tool' && uncut.has(message) ? message.tool_call_id : [])),
    );
    this.#sent = rest.reduce((sum, message) => sum + sizeOf(message), content.length);
    return [{ role: 'system', content }, ...rest, ...this.#shownNow()];
  }

  /** The model has answered, and so has seen them. */
  putPicturesAway(): void {
    this.#pictures = [];
  }

  /** False when there is nothing left to leave out. */
  shrink(): boolean {
    this.#share /= 2;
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
