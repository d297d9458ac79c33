import { parsedJson } from '../../../shared/parsedJson';
import type { Read } from '../../../shared/read';
import { currentAccessToken, renewAccessToken } from '../auth/hostedAuthClient';
import { buildSettings } from '../buildSettings';

/** Some networks take a request and never answer it. What still flows may take as long as it needs. */
const SILENCE_MS = 20_000;
/** Until the answer to a file begins, which may be large and the line slow. */
const TRANSFER_MS = 600_000;

/** An answer of the hosted service that was no success. */
export class ApiError extends Error {
  override readonly name = 'ApiError';

  constructor(
    readonly status: number,
    readonly code: string,
    message: string,
    /** Seconds; null when the service names none. */
    readonly retryAfter: number | null = null,
  ) {
    super(message);
  }

  get isUnauthorized(): boolean {
    return this.status === 401 || this.code === 'unauthorized';
  }
}

export interface BackendRequestOptions {
  readonly method?: string;
  /** Sent as JSON. */
  readonly body?: unknown;
  /** Wins over `body`. */
  readonly formData?: FormData;
  /** Entries that are null or empty are left out. */
  readonly query?: Readonly<Record<string, string | number | boolean | null | undefined>>;
  /** Send the user's token and renew it when it is refused. On unless false. */
  readonly auth?: boolean;
  readonly signal?: AbortSignal;
  readonly accept?: string;
  /** How long the service may keep silent. */
  readonly silenceMs?: number;
}

let onUnauthorized: (() => void) | null = null;

/** Called when a request stays unauthorized with a renewed token. There is one handler at a time. */
export function setUnauthorizedHandler(handler: () => void): void {
  onUnauthorized = handler;
}

export async function backendFetch(path: string, options: BackendRequestOptions = {}): Promise<Response> {
  const address = addressOf(path, options.query);
  // The token opens the user's account: no other host may see it.
  const auth = options.auth !== false && (!isWhole(path) || isBackend(address));
  const token = auth ? await currentAccessToken() : null;
  let response = await send(address, options, token);
  if (response.status === 401 && auth) {
    const renewed = await renewAccessToken(token);
    if (renewed) response = await send(address, options, renewed);
    if (response.status === 401) {
      const error = await errorOf(response);
      onUnauthorized?.();
      throw error;
    }
  }
  if (!response.ok) throw await errorOf(response);
  return response;
}

/** The answer, read by what the caller expects of it. */
export async function backendJson<Answer>(
  read: Read<Answer>,
  path: string,
  options: BackendRequestOptions = {},
): Promise<Answer> {
  const response = await backendFetch(path, options);
  const text = response.status === 204 ? '' : await response.text();
  const answer = read(text === '' ? null : parsedJson(text));
  if (answer === undefined) throw unreadable(response);
  return answer;
}

export async function backendBytes(
  path: string,
  options: BackendRequestOptions = {},
): Promise<Uint8Array<ArrayBuffer>> {
  const response = await backendFetch(path, { ...options, accept: 'application/octet-stream' });
  if (response.headers.get('Content-Type')?.startsWith('text/html')) throw unreadable(response);
  return new Uint8Array(await response.arrayBuffer());
}

/** A proxy or the sign-in page of a network may answer in place of the service, and with success. */
function unreadable({ status }: Response): ApiError {
  const message = 'The answer did not come from Dolva. Check your network connection.';
  return new ApiError(status, 'unreadable_answer', message);
}

function send(address: string, options: BackendRequestOptions, token: string | null): Promise<Response> {
  const headers: Record<string, string> = { Accept: options.accept ?? 'application/json' };
  if (token) headers.Authorization = `Bearer ${token}`;
  let body: BodyInit | undefined = options.formData;
  if (!body && options.body !== undefined) {
    headers['Content-Type'] = 'application/json';
    body = JSON.stringify(options.body);
  }
  const isTransfer = options.formData !== undefined || options.accept !== undefined;
  const { method = 'GET', signal, silenceMs = SILENCE_MS } = options;
  return fetchUntilSilent(
    address,
    { method, headers, body, signal },
    isTransfer ? TRANSFER_MS : silenceMs,
    silenceMs,
  );
}

/** Gives up when nothing comes for so long, be it the answer's beginning or its next piece. */
async function fetchUntilSilent(
  address: string,
  request: RequestInit,
  beginsWithinMs: number,
  silenceMs: number,
): Promise<Response> {
  const silence = new AbortController();
  const giveUp = () => silence.abort(new DOMException('The service has fallen silent.', 'TimeoutError'));
  let timer = setTimeout(giveUp, beginsWithinMs);
  const signal = request.signal ? AbortSignal.any([request.signal, silence.signal]) : silence.signal;
  // Without a cache the browser doesn't hold a request back until an equal one, which may hang, has its answer.
  const response = await fetch(address, { ...request, signal, cache: 'no-store' }).finally(() =>
    clearTimeout(timer),
  );
  // The browser gives a 204 a body, and lets nobody make such an answer.
  if (!response.body || response.status === 204) return response;
  const rest = () => {
    clearTimeout(timer);
    timer = setTimeout(giveUp, silenceMs);
  };
  const heard = new TransformStream<Uint8Array<ArrayBuffer>, Uint8Array<ArrayBuffer>>({
    start: rest,
    transform(piece, body) {
      rest();
      body.enqueue(piece);
    },
    flush: () => clearTimeout(timer),
  });
  return new Response(response.body.pipeThrough(heard), response);
}

function addressOf(path: string, query: BackendRequestOptions['query'] = {}): string {
  const address = isWhole(path)
    ? path
    : `${buildSettings().backendBase}${path.startsWith('/') ? '' : '/'}${path}`;
  const parameters = new URLSearchParams();
  for (const [name, value] of Object.entries(query)) {
    if (value !== null && value !== undefined && value !== '') parameters.set(name, String(value));
  }
  if (parameters.size === 0) return address;
  return `${address}${address.includes('?') ? '&' : '?'}${parameters}`;
}

function isWhole(path: string): boolean {
  return /^https?:\/\//i.test(path);
}

function isBackend(address: string): boolean {
  return new URL(address).origin === new URL(buildSettings().backendBase).origin;
}

async function errorOf(response: Response): Promise<ApiError> {
  const told = await toldError(response);
  const code = told.code ?? (response.status === 401 ? 'unauthorized' : 'internal_error');
  const message = told.message ?? `${response.status} ${response.statusText}`;
  const seconds = Number(response.headers.get('Retry-After'));
  return new ApiError(response.status, code, message, seconds > 0 ? seconds : null);
}

async function toldError(response: Response): Promise<{ readonly code?: string; readonly message?: string }> {
  try {
    const { error } = (await response.json()) as { error?: Record<string, unknown> };
    return {
      code: typeof error?.code === 'string' ? error.code : undefined,
      message: typeof error?.message === 'string' ? error.message : undefined,
    };
  } catch {
    // A proxy's HTML page, or no body at all: the status has to do.
    return {};
  }
}
