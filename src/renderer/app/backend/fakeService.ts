import { vi } from 'vitest';
// Tests are type-checked separately from the pages. This import declares the global `dolva` for them.
import '../../dolva';

export interface ServiceRequest {
  /** Method and path such as `GET /projects`. The prefixes `/api/v1` and `/auth/v1` are removed. */
  readonly call: string;
  /** Query string with its question mark, or an empty string. */
  readonly query: string;
  readonly token: string | null;
  readonly body: unknown;
}

type Answers = Record<string, (request: ServiceRequest) => unknown>;

/** Responds to the page's requests in a test. Values other than a `Response` are sent as JSON. */
export function fakeService(given: Answers): {
  readonly answers: Answers;
  readonly requests: readonly ServiceRequest[];
  /** Returns how often a call was received. */
  count(call: string): number;
} {
  const answers = { ...given };
  const requests: ServiceRequest[] = [];
  const settings = {
    backendBase: 'https://service.test/api/v1',
    signInBase: 'https://service.test/auth/v1',
  };
  const querySelector = (wanted: string) =>
    wanted.startsWith('meta') ? { content: JSON.stringify(settings) } : null;
  vi.stubGlobal('document', { querySelector });
  vi.stubGlobal('fetch', async (address: string, init: RequestInit) => {
    const { pathname, search } = new URL(address);
    const path = pathname.replace(/^\/(?:api|auth)\/v1/, '');
    const request = {
      call: `${init.method} ${path}`,
      query: search,
      token: new Headers(init.headers).get('Authorization')?.replace('Bearer ', '') ?? null,
      body: typeof init.body === 'string' ? JSON.parse(init.body) : null,
    };
    requests.push(request);
    const answer = answers[request.call];
    const value = answer ? await answer(request) : refusal(501, 'no_answer', `${request.call} has no answer`);
    return value instanceof Response ? value : Response.json(value ?? null);
  });
  return { answers, requests, count: (call) => requests.filter((request) => request.call === call).length };
}

export function refusal(status: number, code: string, message = code): Response {
  return Response.json({ error: { code, message } }, { status });
}

/** Throws the error with which the browser reports a missing connection. */
export function noConnection(): never {
  throw new TypeError('Failed to fetch');
}

/** Returns a response that stays pending until the test resolves it with `give`. */
export function deferredResponse<Value>(): {
  readonly answer: () => Promise<Value>;
  give(value: Value): void;
} {
  let give: (value: Value) => void = () => {};
  const promise = new Promise<Value>((resolve) => {
    give = resolve;
  });
  return { answer: () => promise, give: (value) => give(value) };
}
