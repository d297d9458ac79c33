import { createParser } from 'eventsource-parser';
import { parsedJson } from '../../../shared/parsedJson';
import { MAX_REASON_LENGTH, ModelFailure, type Remedy, remedyFor } from './ModelFailure';
import { type ModelSettings, withoutKey } from './modelSettings';
import { errorText, ReplyReader } from './ReplyReader';

/** Maximum time without any data. Models on a slow machine take minutes to read a long conversation. */
const SILENCE_MS = 15 * 60_000;
const MAX_PIECE_LENGTH = 8 * 1024 * 1024;
/** Request fields that some servers refuse and that aren't essential. */
const OPTIONAL = ['stream_options', 'reasoning_effort'];
const BROKEN_OFF = 'The connection to the model’s server ended in the middle of the answer.';

/**
 * Replaces halves of surrogate pairs. They remain where a long text was cut, and some servers reject them.
 */
const wellFormed = (_name: string, value: unknown): unknown =>
  typeof value === 'string' ? value.replace(/\p{Surrogate}/gu, '\uFFFD') : value;

/** Sends requests to the server of the language model. */
export class ModelServer {
  /** Optional fields that the server has refused. */
  readonly #unknown = new Set<string>();
  #beginsInThoughts = false;
  /**
   * Remedy for lost connections and errors of the server. Set after its first reply, because such failures are
   * probably temporary then, and a long run shouldn't end because of them.
   */
  #retry: Remedy | undefined;
  /** Whether the last request was given up because the server sent nothing. */
  #wasSilent = false;

  constructor(readonly settings: ModelSettings) {}

  /**
   * Requests a reply and returns it. Calls `grown` for each piece. All failures are thrown as `ModelFailure`.
   */
  async ask(request: object, signal: AbortSignal, grown: (reply: ReplyReader) => void): Promise<ReplyReader> {
    const patience = new AbortController();
    // Often, the computer was only asleep, so the first silence isn't the end of a run.
    const silent = new ModelFailure(
      'The model has sent nothing for 15 minutes, so I stopped waiting.',
      this.#wasSilent ? undefined : this.#retry,
    );
    const timer = setTimeout(() => patience.abort(silent), SILENCE_MS);
    const reply = new ReplyReader(this.#beginsInThoughts, this.#retry);
    const take = (data: string) => {
      reply.take(data);
      grown(reply);
    };
    try {
      const response = await this.#post(request, AbortSignal.any([signal, patience.signal]));
      const parser = createParser({ maxBufferSize: MAX_PIECE_LENGTH, onEvent: ({ data }) => take(data) });
      const decoder = new TextDecoder();
      let isRecord: boolean | undefined;
      for await (const bytes of response.body ?? []) {
        timer.refresh();
        const piece = decoder.decode(bytes, { stream: true });
        // Servers that can't stream send one JSON record, which is read as the data of a single event.
        if (isRecord === undefined) {
          isRecord = piece.trimStart().startsWith('{');
          if (isRecord) parser.feed('data: ');
        }
        parser.feed(isRecord ? piece.replace(/[\r\n]+/g, ' ') : piece);
      }
      if (isRecord) parser.feed('\n\ndata: [DONE]\n\n');
    } catch (error) {
      signal.throwIfAborted();
      this.#wasSilent = patience.signal.aborted;
      patience.signal.throwIfAborted();
      const isBrokenOff = !reply.isEmpty && !(error instanceof ModelFailure);
      throw isBrokenOff ? new ModelFailure(BROKEN_OFF, this.#retry) : this.#failureOf(error);
    } finally {
      clearTimeout(timer);
      // Closes the connection even if the server still sends data.
      patience.abort(silent);
    }
    this.#beginsInThoughts ||= reply.hasUnopenedThoughts;
    if (reply.end === undefined) {
      if (!reply.isEmpty || this.#retry) throw new ModelFailure(BROKEN_OFF, this.#retry);
      throw new ModelFailure(
        `What ${this.settings.address} sent isn’t a response from a language model. Is DOLVA_MODEL_ADDRESS right?`,
      );
    }
    this.#retry = { with: 'time' };
    this.#wasSilent = false;
    return reply;
  }

  /** Sends a request, and sends it again without each field that the server names as unknown. */
  async #post(request: object, signal: AbortSignal): Promise<Response> {
    const { address, model, key } = this.settings;
    for (;;) {
      const fields = { model, stream: true, stream_options: { include_usage: true }, ...request };
      const sent = Object.entries(fields).filter(([name]) => !this.#unknown.has(name));
      const response = await fetch(`${address}/chat/completions`, {
        method: 'POST',
        headers: { 'Content-Type': 'application/json', ...(key && { Authorization: `Bearer ${key}` }) },
        body: JSON.stringify(Object.fromEntries(sent), wellFormed),
        // Following a redirect would send the key to another address.
        redirect: 'manual',
        signal,
      });
      if (response.ok) return response;
      const body = await response.text();
      const unknown = OPTIONAL.find((name) => body.includes(name) && sent.some(([field]) => field === name));
      if (unknown === undefined || ![400, 422].includes(response.status)) {
        throw refusal(response, body, this.settings, this.#retry);
      }
      this.#unknown.add(unknown);
    }
  }

  #failureOf(error: unknown): ModelFailure {
    if (error instanceof ModelFailure) {
      return new ModelFailure(withoutKey(error.message, this.settings), error.remedy);
    }
    const { cause, message } = error as Error;
    const { code, message: explanation } = (cause ?? {}) as Partial<NodeJS.ErrnoException>;
    // Errors of the system have a code. Those of the app's own network code are sentences for the user.
    if (code === undefined && explanation?.endsWith('.')) {
      const text = `I can’t connect to the model’s server at ${this.settings.address}. ${explanation}`;
      return new ModelFailure(withoutKey(text, this.settings), this.#retry);
    }
    const reason = code ?? message;
    return new ModelFailure(
      `The connection to the model’s server at ${this.settings.address} failed (${reason}). Is it running?`,
      this.#retry,
    );
  }
}

/** Reads the `Retry-After` header, which is a number of seconds or a date. */
function secondsToWait(header: string | null): number | undefined {
  if (header === null) return undefined;
  const seconds = /^\s*\d/.test(header) ? Number(header) : (Date.parse(header) - Date.now()) / 1000;
  return Number.isFinite(seconds) ? Math.max(0, Math.ceil(seconds)) : undefined;
}

/** Returns the failure for a response with an error status. */
function refusal(
  response: Response,
  body: string,
  { address, key }: ModelSettings,
  retry: Remedy | undefined,
): ModelFailure {
  const { status, headers } = response;
  const errorMessage = errorText(parsedJson(body)) ?? (/^\s*[<{[]/.test(body) ? '' : body.trim());
  const reason = errorMessage ? `“${errorMessage.slice(0, MAX_REASON_LENGTH)}”` : `status ${status}`;
  const target = headers.get('location');
  if (status >= 300 && status < 400 && target !== null) {
    const { href, pathname, host } = new URL(target, `${address}/chat/completions`);
    const other = href.replace(/\/chat\/completions\/*$/, '');
    if (!/\/chat\/completions\/*$/.test(pathname)) {
      return new ModelFailure(
        `Requests to the model’s server at ${address} are redirected to a page of ${host}. Your network may require you to sign in first: open any website in your browser, then try again.`,
      );
    }
    return new ModelFailure(
      `The model’s server at ${address} redirects requests to ${other}. If you trust that address, set DOLVA_MODEL_ADDRESS to it.`,
    );
  }
  if (status === 404) {
    return new ModelFailure(
      errorMessage
        ? `The model’s server at ${address} reports ${reason}. Are DOLVA_MODEL_ADDRESS and DOLVA_MODEL right?`
        : `There is no language model at ${address}. Is DOLVA_MODEL_ADDRESS right?`,
      // Some servers choose the model for each request, and find none that can see images.
      remedyFor(errorMessage),
    );
  }
  if (status === 401) {
    return new ModelFailure(
      key
        ? `The model’s server doesn’t accept the key in DOLVA_MODEL_KEY: ${reason}`
        : `The model’s server requires a key, which you can set in DOLVA_MODEL_KEY: ${reason}`,
    );
  }
  if (status === 503 && /\b(?:loading|not loaded|starting|warming)\b/i.test(errorMessage)) {
    return new ModelFailure(`The model’s server is still loading the model: ${reason}`, { with: 'patience' });
  }
  if (status === 429 || status >= 502) {
    const s = secondsToWait(headers.get('retry-after'));
    const remedy: Remedy = { with: 'time', s };
    // Waiting doesn't help if the account has no credit left.
    const isBroke = /quota|billing|credit/i.test(reason);
    const what = status === 429 ? 'accepts no more requests for now' : 'can’t respond right now';
    const later = s !== undefined && s > 60 ? `. You can try again in ${Math.ceil(s / 60)} minutes.` : '';
    return new ModelFailure(`The model’s server ${what}: ${reason}${later}`, isBroke ? undefined : remedy);
  }
  const pause = status === 500 ? retry : undefined;
  const remedy = status === 413 ? { with: 'less' as const } : (remedyFor(errorMessage) ?? pause);
  return new ModelFailure(`The model’s server refused the request: ${reason}`, remedy);
}
