import { parsedJson } from '../../../shared/parsedJson';
import type { RunUsage } from '../../../shared/protocol/rest';
import { listOf, number, record, text } from '../../../shared/read';
import { ModelFailure } from './ModelFailure';
import { newCallId, type WrittenCall } from './messages';

/** What a server says of an error, in any of the usual forms. */
export function errorText(value: unknown): string | undefined {
  const { error, message, detail } = record(value) ?? {};
  return text(value) ?? text(message) ?? text(detail) ?? (error === undefined ? undefined : errorText(error));
}

interface GrowingCall {
  readonly index?: number;
  readonly id?: string;
  name: string;
  written: string;
}

const LONGEST_REPLY = 1_000_000;
const REPEATED = 2000;
const LONGEST_PERIOD = 200;

/** Puts one reply of the model together from its pieces. */
export class ReplyReader {
  /** Undefined until the server says that the reply is whole. */
  end: string | undefined;
  usage: RunUsage | null = null;
  #content = '';
  #thoughts = '';
  #checked = 0;
  readonly #calls: GrowingCall[] = [];

  /** Without thoughts, which some models write into their text. */
  get text(): string {
    const start = this.#content.trimStart();
    if (!start.startsWith('<think>')) return '<think>'.startsWith(start) && !this.end ? '' : this.#content;
    const end = start.indexOf('</think>');
    return end < 0 ? '' : start.slice(end + '</think>'.length).trimStart();
  }

  get calls(): readonly WrittenCall[] {
    return this.#calls.map(({ name, written }) => ({
      id: newCallId(),
      type: 'function',
      function: { name, arguments: written },
    }));
  }

  take(data: string): void {
    const { choices, usage, error } = record(parsedJson(data)) ?? {};
    const reason = errorText(error);
    if (reason) throw new ModelFailure(`The model’s server broke off: “${reason}”`);
    const used = record(usage);
    if (used) this.usage = usageOf(used);
    const [{ delta, finish_reason } = {}] = listOf(record)(choices) ?? [];
    const { content, refusal, reasoning_content, reasoning, tool_calls } = record(delta) ?? {};
    this.#content += text(content) ?? text(refusal) ?? '';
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
    // Without an index, or with the same one for all, a name begins the next call.
    const isNext = index === undefined || (id !== undefined && id !== known?.id);
    if (!known || (name !== '' && known.name !== '' && isNext)) {
      this.#calls.push({ index, id, name, written });
      return;
    }
    known.name ||= name;
    known.written += written;
  }

  /** Small models now and then write the same for ever. */
  #refuseEndless(): void {
    const whole = this.#content.length + this.#thoughts.length;
    if (whole > LONGEST_REPLY) throw new ModelFailure('The model found no end, so I stopped it.');
    if (whole - this.#checked < REPEATED / 4) return;
    this.#checked = whole;
    if (repeats(this.#content) || repeats(this.#thoughts)) {
      throw new ModelFailure('The model said the same over and over, so I stopped it.');
    }
  }
}

function repeats(text: string): boolean {
  if (text.length < REPEATED) return false;
  const end = text.slice(-REPEATED);
  for (let period = 1; period <= LONGEST_PERIOD; period++) {
    if (end.startsWith(end.slice(period))) return true;
  }
  return false;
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
