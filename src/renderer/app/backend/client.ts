import { parsedJson } from '../../../shared/parsedJson';
import type { Read } from '../../../shared/read';
import { accessTokenAfter, currentAccessToken } from '../auth/hostedAuthClient';
import { buildSettings } from '../buildSettings';

/**
 * Time in ms without any data after which a request is aborted. Some networks accept requests and never
 * respond.
 */
const SILENCE_MS = 20_000;
/**
 * Time in ms until the response to an upload or download must begin. Files may be large and connections slow.
 */
const TRANSFER_MS = 600_000;

/** Thrown when the hosted service responds with an error. */
export class ApiError extends Error {
  override readonly name = 'ApiError';

  constructor(
    readonly status: number,
    readonly code: string,
    message: string,
    /** Time in seconds after which to retry, or null if the service specifies none. */
    readonly retryAfter: number | null = null,
  ) {
    super(message);
  }

  get isUnauthorized(): boolean {
    return this.status === 401 || this.code === 'unauthorized';
  }
}

/** Code of errors for which the response names none. */
const UNNAMED_ERROR = 'internal_error';

/**
 * Whether the service has refused a request with this status. Proxies and the login pages of networks may
 * respond with the same status, but name no error code.
 */
export function isRefusal(error: unknown, status: 403 | 404): boolean {
  return error instanceof ApiError && error.status === status && error.code !== UNNAMED_ERROR;
}

export interface BackendRequestOptions {
  readonly method?: string;
  /** Payload that is sent as JSON. */
  readonly body?: unknown;
  /** Takes precedence over `body`. */
  readonly formData?: FormData;
  /** Query parameters. Null, undefined and empty values are left out. */
  readonly query?: Readonly<Record<string, string | number | boolean | null | undefined>>;
  /** Whether to send the user's access token, and to renew it when it is refused. Defaults to true. */
  readonly auth?: boolean;
  readonly signal?: AbortSignal;
  readonly accept?: string;
  /** Time in ms without any data after which the request is aborted. */
  readonly silenceMs?: number;
}

let onUnauthorized: (() => void) | null = null;

/**
 * Sets the handler for requests that stay unauthorized even with a renewed token. Replaces the previous
 * handler.
 */
export function setUnauthorizedHandler(handler: () => void): void {
  onUnauthorized = handler;
}

export async function backendFetch(path: string, options: BackendRequestOptions = {}): Promise<Response> {
  const address = addressOf(path, options.query);
  // The token gives access to the user's account, so it must not be sent to any other host.
  const auth = options.auth !== false && (!isFullUrl(path) || isBackend(address));
  const token = auth ? await currentAccessToken() : null;
  let response = await send(address, options, token);
  if (response.status === 401 && auth) {
    const renewed = await renewedToken(token);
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

/**
 * Returns a new access token, or null if the session has ended. Throws if the sign-in service doesn't respond,
 * because the session may still be valid then, and the user must stay signed in.
 */
function renewedToken(refused: string | null): Promise<string | null> {
  return accessTokenAfter(refused).catch(() => {
    const message = 'The sign-in service is not responding. Please try again in a minute.';
    throw new ApiError(503, 'sign_in_unavailable', message);
  });
}

/** Sends a request and returns its response, validated by `read`. */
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

/**
 * Returns the error for a successful response that isn't from the service but from a proxy or the sign-in
 * page of a network.
 */
function unreadable({ status }: Response): ApiError {
  const message = 'The response did not come from Dolva. Check your network connection.';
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

/** Fetches a response, and aborts if the response doesn't begin in time or if its body stalls. */
async function fetchUntilSilent(
  address: string,
  request: RequestInit,
  beginsWithinMs: number,
  silenceMs: number,
): Promise<Response> {
  const silence = new AbortController();
  const giveUp = () => silence.abort(new DOMException('The service stopped responding.', 'TimeoutError'));
  let timer = setTimeout(giveUp, beginsWithinMs);
  const signal = request.signal ? AbortSignal.any([request.signal, silence.signal]) : silence.signal;
  // With a cache, the browser would delay a request until an identical one, which may hang, has finished.
  const response = await fetch(address, { ...request, signal, cache: 'no-store' }).finally(() =>
    clearTimeout(timer),
  );
  // The browser may give a 204 response a body, but `new Response` throws for this status.
  if (!response.body || response.status === 204) return response;
  const rest = () => {
    clearTimeout(timer);
    timer = setTimeout(giveUp, silenceMs);
  };
  const monitored = new TransformStream<Uint8Array<ArrayBuffer>, Uint8Array<ArrayBuffer>>({
    start: rest,
    transform(piece, body) {
      rest();
      body.enqueue(piece);
    },
    flush: () => clearTimeout(timer),
  });
  return new Response(response.body.pipeThrough(monitored), response);
}

function addressOf(path: string, query: BackendRequestOptions['query'] = {}): string {
  const address = isFullUrl(path)
    ? path
    : `${buildSettings().backendBase}${path.startsWith('/') ? '' : '/'}${path}`;
  const parameters = new URLSearchParams();
  for (const [name, value] of Object.entries(query)) {
    if (value !== null && value !== undefined && value !== '') parameters.set(name, String(value));
  }
  if (parameters.size === 0) return address;
  return `${address}${address.includes('?') ? '&' : '?'}${parameters}`;
}

function isFullUrl(path: string): boolean {
  return /^https?:\/\//i.test(path);
}

function isBackend(address: string): boolean {
  return new URL(address).origin === new URL(buildSettings().backendBase).origin;
}

async function errorOf(response: Response): Promise<ApiError> {
  const details = await errorDetailsOf(response);
  const code = details.code ?? (response.status === 401 ? 'unauthorized' : UNNAMED_ERROR);
  const message = details.message ?? `${response.status} ${response.statusText}`;
  const seconds = Number(response.headers.get('Retry-After'));
  return new ApiError(response.status, code, message, seconds > 0 ? seconds : null);
}

async function errorDetailsOf(
  response: Response,
): Promise<{ readonly code?: string; readonly message?: string }> {
  try {
    const { error } = (await response.json()) as { error?: Record<string, unknown> };
    return {
      code: typeof error?.code === 'string' ? error.code : undefined,
      message: typeof error?.message === 'string' ? error.message : undefined,
    };
  } catch {
    // The body is missing or a proxy's HTML page. The caller falls back to the status.
    return {};
  }
}
