import { createParser } from 'eventsource-parser';
import { ModelFailure, type Remedy } from './ModelFailure';
import { type ModelSettings, withoutKey } from './modelSettings';
import { errorText, ReplyReader } from './ReplyReader';

/** Models on a slow machine take minutes to read a long conversation. */
const SILENCE_MS = 15 * 60_000;
const LONGEST_PIECE = 8 * 1024 * 1024;
const LONGEST_REASON = 300;

/** The server that the language model answers from. */
export class ModelServer {
  constructor(readonly settings: ModelSettings) {}

  /** One reply; `grown` is called for each piece of it. Whatever goes wrong is a `ModelFailure`. */
  async ask(request: object, signal: AbortSignal, grown: (reply: ReplyReader) => void): Promise<ReplyReader> {
    const patience = new AbortController();
    const silent = new ModelFailure('The model has sent nothing for 15 minutes, so I stopped waiting.');
    const timer = setTimeout(() => patience.abort(silent), SILENCE_MS);
    const reply = new ReplyReader();
    try {
      const response = await this.#post(request, AbortSignal.any([signal, patience.signal]));
      if (!response.ok) throw refusal(response, await response.text());
      const parser = createParser({
        maxBufferSize: LONGEST_PIECE,
        onEvent: ({ data }) => {
          reply.take(data);
          grown(reply);
        },
      });
      const decoder = new TextDecoder();
      for await (const bytes of response.body ?? []) {
        timer.refresh();
        parser.feed(decoder.decode(bytes, { stream: true }));
      }
    } catch (error) {
      signal.throwIfAborted();
      patience.signal.throwIfAborted();
      throw this.#failureOf(error);
    } finally {
      clearTimeout(timer);
      // Whatever else the server would send is for nobody.
      patience.abort(silent);
    }
    if (reply.end === undefined) {
      throw new ModelFailure(
        reply.text === ''
          ? `What ${this.settings.address} sent is no answer of a language model. Is DOLVA_MODEL_ADDRESS right?`
          : 'The connection to the model’s server ended in the middle of the answer.',
      );
    }
    return reply;
  }

  #post(request: object, signal: AbortSignal): Promise<Response> {
    const { address, model, key } = this.settings;
    return fetch(`${address}/chat/completions`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', ...(key && { Authorization: `Bearer ${key}` }) },
      body: JSON.stringify({ model, stream: true, stream_options: { include_usage: true }, ...request }),
      // The key is for this address alone.
      redirect: 'error',
      signal,
    });
  }

  #failureOf(error: unknown): ModelFailure {
    if (error instanceof ModelFailure) {
      return new ModelFailure(withoutKey(error.message, this.settings), error.remedy);
    }
    const { cause, message } = error as Error;
    const reason = (cause as NodeJS.ErrnoException | undefined)?.code ?? message;
    return new ModelFailure(
      `The connection to the model’s server at ${this.settings.address} failed (${reason}). Does it run?`,
    );
  }
}

/** What the server says when it doesn't even begin to answer. */
function refusal({ status, headers }: Response, body: string): ModelFailure {
  let said: string | undefined;
  try {
    said = errorText(JSON.parse(body));
  } catch {
    said = body.startsWith('<') ? undefined : body;
  }
  const reason = said?.trim() ? `“${said.trim().slice(0, LONGEST_REASON)}”` : `status ${status}`;
  if (status === 401 || status === 403) {
    return new ModelFailure(`The model’s server doesn’t accept the key in DOLVA_MODEL_KEY: ${reason}`);
  }
  if (status === 429 || status >= 502) {
    const wait = Number(headers.get('retry-after') ?? Number.NaN);
    const remedy: Remedy = { with: 'time', s: Number.isFinite(wait) ? wait : undefined };
    // More patience adds no money.
    const isBroke = /quota|billing|credit/i.test(reason);
    return new ModelFailure(
      `The model’s server takes no more requests for now: ${reason}`,
      isBroke ? undefined : remedy,
    );
  }
  return new ModelFailure(`The model’s server refused the request: ${reason}`, remedyFor(status, reason));
}

function remedyFor(status: number, reason: string): Remedy | undefined {
  if (status === 413 || /context|too (?:long|large|many tokens)|maximum.*length/i.test(reason)) {
    return { with: 'less' };
  }
  return /image|vision|multimodal|content.*(?:string|type)/i.test(reason)
    ? { with: 'no pictures' }
    : undefined;
}
