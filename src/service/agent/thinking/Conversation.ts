import type { LookingTool } from '../../../shared/records/lookingTools';
import type { Conversations } from '../../storage/Conversations';
import { fitting, type Message, sizeOf, wellFormed } from './messages';
import type { ModelSettings } from './modelSettings';

/** Characters per token until the server has counted: in tables of numbers, each digit may be a token. */
const FIRST_RATIO = 2;
const RATIO_RANGE = [1, 3] as const;
/** Share of the context that a request may fill. The rest is for the reply. */
const SHARE = 0.7;
/** Tokens of the tool descriptions, which every request holds. */
const TOOL_TOKENS = 2_000;
const MIN_ROOM = 2_000;
const LEFT_OUT =
  'Earlier parts of this conversation are left out, because it is too long for you. If the user asks about them, say so, and before you change something, check whether you have done it already.';

const IMAGE_TOOLS: readonly string[] = ['view_image', 'look_at_model'] satisfies LookingTool[];

interface Picture {
  /** Call that has shown the picture. */
  readonly call: string;
  /** Data URL. */
  readonly url: string;
}

/** Messages of a chat as the model gets them. Everything except pictures is stored. */
export class Conversation {
  /** Pictures that the model has not seen yet. Each is sent once, or they would soon fill the context. */
  #pictures: readonly Picture[] = [];
  /** Number of pictures that the model won't see, because the request was too long with them. */
  #leftOut = 0;
  readonly #tokens: number;
  #ratio = FIRST_RATIO;
  /** Halved each time the server refuses a request as too long. */
  #share = 1;
  #isBlind = false;
  /** Characters of the last request. */
  #sent = 0;
  /** Ids of the calls whose full results were in the last request. */
  #uncut: ReadonlySet<string> = new Set();

  constructor(
    readonly stored: Conversations,
    readonly chatId: string,
    /** Messages from before the chat had a language model. */
    before: readonly Message[],
    { context }: ModelSettings,
  ) {
    if (stored.of(chatId).length === 0) for (const message of before) stored.add(chatId, message);
    this.#tokens = context * SHARE - TOOL_TOKENS;
  }

  add(message: Message): void {
    this.stored.add(this.chatId, message);
  }

  /** Whether the last run ended before the model saw the images that it had asked for. */
  get lacksImages(): boolean {
    const last = this.stored.of(this.chatId).findLast(({ role }) => role !== 'tool');
    const calls = (last?.role === 'assistant' && last.tool_calls) || [];
    return calls.some((call) => IMAGE_TOOLS.includes(call.function.name));
  }

  /** Adds the pictures of a call, as data URLs, to the next request. */
  show(call: string, addresses: readonly string[]): void {
    this.#pictures = [...this.#pictures, ...addresses.map((url) => ({ call, url }))];
  }

  /** Maximum length of a request in characters. */
  get #room(): number {
    return this.#tokens * this.#ratio * this.#share;
  }

  /** Adapts the ratio of characters to tokens to the server's count for the last request. */
  learn(tokens: number): void {
    // Pictures count as tokens, but have no characters.
    if (this.#pictures.length > 0 || tokens <= TOOL_TOKENS) return;
    const [min, max] = RATIO_RANGE;
    this.#ratio = Math.min(Math.max(this.#sent / (tokens - TOOL_TOKENS), min), max);
  }

  /** Whether the last request contained the full result of a call. */
  isUncut(callId: string): boolean {
    return this.#uncut.has(callId);
  }

  /** Maximum length in characters of each result, for a number of calls made at once. */
  roomFor(calls: number): number {
    return Math.min(16_000, Math.floor(this.#room / 2 / calls));
  }

  /** Returns the messages of the next request, which begins with this system prompt. */
  requestMessages(content: string): readonly object[] {
    // Read again each time, because the result of a command that was stopped may arrive during the next run.
    const whole = wellFormed(this.stored.of(this.chatId));
    // Formed again, because messages between those of the user may have been dropped.
    const rest = wellFormed(fitting(whole, this.#room - content.length));
    const uncut = new Set(whole);
    this.#uncut = new Set(
      rest.flatMap((message) => (message.role === 'tool' && uncut.has(message) ? message.tool_call_id : [])),
    );
    this.#sent = rest.reduce((sum, message) => sum + sizeOf(message), content.length);
    const prompt = rest.length < whole.length ? `${content}\n\n${LEFT_OUT}` : content;
    return [{ role: 'system', content: prompt }, ...rest, ...this.#shownNow()];
  }

  /** Called after a reply, when the model has seen the pictures. */
  clearPictures(): void {
    this.#pictures = [];
    this.#leftOut = 0;
  }

  /** Halves the length of requests and the number of pictures. False if the requests can't be any shorter. */
  shrink(): boolean {
    this.#share /= 2;
    const kept = this.#pictures.slice(0, Math.ceil(this.#pictures.length / 2));
    this.#leftOut += this.#pictures.length - kept.length;
    this.#pictures = kept;
    return this.#room >= MIN_ROOM;
  }

  /** Replaces pictures by a note from now on. False if there are none to leave out. */
  dropPictures(): boolean {
    const hadAny = this.#pictures.length > 0 && !this.#isBlind;
    this.#isBlind = true;
    return hadAny;
  }

  #shownNow(): readonly object[] {
    if (this.#pictures.length === 0) return [];
    if (this.#isBlind) {
      return [{ role: 'user', content: '(There are images, but you can’t see them. Say so if it matters.)' }];
    }
    const shown = this.#pictures.flatMap(({ call, url }, at) => [
      ...(call === this.#pictures[at - 1]?.call ? [] : [{ type: 'text', text: `Shown by ${call}:` }]),
      { type: 'image_url', image_url: { url } },
    ]);
    const text = `(The other ${this.#leftOut} images are left out, because they are too many for you. Look at fewer at once.)`;
    return [{ role: 'user', content: this.#leftOut > 0 ? [...shown, { type: 'text', text }] : shown }];
  }
}
