import { parsedJson } from '../../../shared/parsedJson';
import type { RunUsage } from '../../../shared/protocol/rest';
import { listOf, number, record, text } from '../../../shared/read';
import { MAX_REASON_LENGTH, ModelFailure, type Remedy, remedyFor } from './ModelFailure';
import { newCallId, type WrittenCall } from './messages';

/** Returns the text of a server's error, which may be a string, an object or a list of them. */
export function errorText(value: unknown): string | undefined {
  if (Array.isArray(value)) return value.flatMap((each) => errorText(each) ?? []).join('; ') || undefined;
  const fields = record(value);
  if (!fields) return text(value)?.trim() || undefined;
  for (const name of ['error', 'errors', 'message', 'msg', 'detail']) {
    const found = errorText(fields[name]);
    if (found) return found;
  }
  return undefined;
}

/** Reads the content of a message, which is a text or a list of parts. */
const contentText = (content: unknown): string | undefined =>
  text(content) ??
  listOf(record)(content)
    ?.map((part) => text(part.text) ?? '')
    .join('');

interface GrowingCall {
  readonly index?: number;
  readonly id?: string;
  name: string;
  written: string;
}

const MAX_REPLY_LENGTH = 1_000_000;
/** Minimum length in characters of a repetition that counts as endless. */
const REPEATED = 2000;
/**
 * Minimum number of repetitions that count as endless. The room schedule of a hotel may have a hundred equal
 * rows.
 */
const MIN_PERIODS = 200;
const MAX_PERIOD = 200;
const THOUGHTS_START = '<think>';
const THOUGHTS_END = '</think>';

/** Assembles a reply of the model from streamed pieces. */
export class ReplyReader {
  /** Reason for the end of the reply; undefined until the server reports that the reply is complete. */
  end: string | undefined;
  usage: RunUsage | null = null;
  #content = '';
  #thoughts = '';
  #checked = 0;
  readonly #calls: GrowingCall[] = [];

  /**
   * `beginsInThoughts` is true if earlier replies began with thoughts without an opening tag. `retry` is the
   * remedy for errors that the server reports before it has written anything.
   */
  constructor(
    readonly beginsInThoughts = false,
    readonly retry?: Remedy,
  ) {}

  /**
   * Whether the reply contains thoughts without an opening tag, which some servers put into their prompt
   * template.
   */
  get hasUnopenedThoughts(): boolean {
    return this.#thoughtsEnd > 0 && !this.#content.trimStart().startsWith(THOUGHTS_START);
  }

  /** The text without thoughts, which some models write into it. */
  get text(): string {
    if (this.#thoughtsEnd > 0) return this.#content.slice(this.#thoughtsEnd).trimStart();
    const start = this.#content.trimStart();
    if (start.startsWith(THOUGHTS_START)) return '';
    const mayBeThoughts = this.beginsInThoughts || THOUGHTS_START.startsWith(start);
    return mayBeThoughts && !this.end ? '' : this.#content;
  }

  /** Index at which the answer begins after the thoughts, or 0 if there are none or they haven't ended. */
  get #thoughtsEnd(): number {
    const end = this.#content.indexOf(THOUGHTS_END);
    const before = this.#content.slice(0, Math.max(end, 0)).trimStart();
    // The answer itself may contain the tags.
    return end < 0 || before.lastIndexOf(THOUGHTS_START) > 0 ? 0 : end + THOUGHTS_END.length;
  }

  get isEmpty(): boolean {
    return this.#content === '' && this.#calls.length === 0;
  }

  get calls(): readonly WrittenCall[] {
    return this.#calls.map(({ name, written }) => ({
      id: newCallId(),
      type: 'function',
      function: { name, arguments: written },
    }));
  }

  take(data: string): void {
    if (data.trim() === '[DONE]') {
      // Some servers give no reason for the end.
      if (!this.isEmpty) this.end ??= 'stop';
      return;
    }
    const piece = parsedJson(data);
    const { choices, usage, error } = record(piece) ?? {};
    const reason = errorText(choices || usage ? error : (piece ?? data));
    if (reason) {
      const remedy = this.isEmpty ? (remedyFor(reason) ?? this.retry) : undefined;
      throw new ModelFailure(
        `The model’s server stopped with an error: “${reason.slice(0, MAX_REASON_LENGTH)}”`,
        remedy,
      );
    }
    const used = record(usage);
    if (used) this.usage = usageOf(used);
    const [{ delta, message, finish_reason } = {}] = listOf(record)(choices) ?? [];
    // Servers that can't stream send the whole message at once.
    const grown = record(delta) ?? record(message) ?? {};
    const { content, refusal, reasoning_content, reasoning, tool_calls } = grown;
    this.#content += contentText(content) ?? text(refusal) ?? '';
    this.#thoughts += text(reasoning_content) ?? text(reasoning) ?? '';
    for (const call of listOf(record)(tool_calls) ?? []) this.#takeCall(call);
    this.end = text(finish_reason) ?? this.end;
    this.#refuseEndless();
  }

  #takeCall(piece: Readonly<Record<string, unknown>>): void {
    const index = number(piece.index);
    const id = text(piece.id);
    const called = record(piece.function) ?? {};
    const name = text(called.name) ?? '';
    const args = called.arguments;
    // Some servers send a record where others send its JSON.
    const written = record(args) ? JSON.stringify(args) : (text(args) ?? '');
    const known =
      index === undefined ? this.#calls.at(-1) : this.#calls.findLast((call) => call.index === index);
    // If calls have no index or share the same one, a new name marks the next call.
    const isNext = index === undefined || (id !== undefined && id !== known?.id);
    if (!known || (name !== '' && known.name !== '' && isNext)) {
      this.#calls.push({ index, id, name, written });
      return;
    }
    known.name ||= name;
    known.written += written;
  }

  /** Throws if the model repeats itself without end, as small models sometimes do. */
  #refuseEndless(): void {
    const written = this.#calls.at(-1)?.written ?? '';
    const whole = this.#content.length + this.#thoughts.length + written.length;
    if (whole > MAX_REPLY_LENGTH) throw new ModelFailure('The model’s answer didn’t end, so I stopped it.');
    if (Math.abs(whole - this.#checked) < REPEATED / 4) return;
    this.#checked = whole;
    if ([this.#content, this.#thoughts, written].some((text) => periodOf(text) > 0)) {
      throw new ModelFailure('The model repeated the same text endlessly, so I stopped it.');
    }
  }
}

/** Returns the length of what a text repeats endlessly at its end, or 0. */
function periodOf(text: string): number {
  for (let period = 1; period <= MAX_PERIOD; period++) {
    const length = Math.max(REPEATED, period * MIN_PERIODS);
    if (text.length < length) return 0;
    const end = text.slice(-length);
    if (end.startsWith(end.slice(period))) return period;
  }
  return 0;
}

/** Shortens endless repetitions at the end of a text. A model that reads its own would continue them. */
export function withoutRepetition(text: string): string {
  const period = periodOf(text);
  if (period === 0) return text;
  let start = text.length - period;
  while (text[start - 1] === text[start - 1 + period]) start -= 1;
  return `${text.slice(0, start + period)}…`;
}

function usageOf(usage: Readonly<Record<string, unknown>>): RunUsage {
  const { completion_tokens_details: written, prompt_tokens_details: read } = usage;
  return {
    input_tokens: number(usage.prompt_tokens) ?? 0,
    output_tokens: number(usage.completion_tokens) ?? 0,
    reasoning_tokens: number(record(written)?.reasoning_tokens) ?? 0,
    cached_tokens: number(record(read)?.cached_tokens) ?? 0,
  };
}
