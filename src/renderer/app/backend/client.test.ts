import { beforeEach, expect, test, vi } from 'vitest';
import { listOf, number, record } from '../../../shared/read';
import { fakeDolva } from '../../dev/fakeDolva';
import { SESSION_KEY, sessionOf, storedSession } from '../auth/sessionFixture';
import { ApiError, backendFetch, backendJson, setUnauthorizedHandler } from './client';
import { fakeService, noConnection, refusal } from './fakeService';
import { userErrorMessage } from './userErrorMessage';

const unauthorized = vi.fn();

beforeEach(async () => {
  vi.stubGlobal('dolva', fakeDolva().api);
  await dolva.store.set(SESSION_KEY, storedSession(sessionOf('ada', 'old')));
  unauthorized.mockClear();
  setUnauthorizedHandler(unauthorized);
});

test('requests with an expired token share one new token', async () => {
  const service = fakeService({
    'POST /token': () => sessionOf('ada', 'new'),
    'GET /projects': ({ token }) => (token === 'new' ? { items: [] } : refusal(401, 'unauthorized')),
  });
  const answers = await Promise.all([backendJson(record, '/projects'), backendJson(record, 'projects')]);
  expect(answers).toEqual([{ items: [] }, { items: [] }]);
  expect(service.count('POST /token')).toBe(1);
  expect(unauthorized).not.toHaveBeenCalled();
});

test.each([
  ['is also refused with the new token', () => sessionOf('ada', 'new')],
  ['belongs to an ended session', () => refusal(401, 'unauthorized')],
])('a request that %s signs the user out', async (_, renewal) => {
  fakeService({ 'POST /token': renewal, 'GET /projects': () => refusal(401, 'expired') });
  const error = await backendJson(record, '/projects').catch((reason: unknown) => reason);
  expect(error).toMatchObject({ status: 401, code: 'expired', isUnauthorized: true });
  expect(unauthorized).toHaveBeenCalledOnce();
});

test('a request whose token can’t be renewed now fails, but the user stays signed in', async () => {
  const service = fakeService({
    'POST /token': () => refusal(503, 'unavailable'),
    'GET /projects': ({ token }) => (token === 'new' ? {} : refusal(401, 'expired')),
  });
  const failure = await backendJson(record, '/projects').catch((reason: unknown) => reason);
  expect(failure).toMatchObject({ status: 503, isUnauthorized: false });
  expect(unauthorized).not.toHaveBeenCalled();
  service.answers['POST /token'] = () => sessionOf('ada', 'new');
  await expect(backendJson(record, '/projects')).resolves.toEqual({});
});

test('the token isn’t sent to other hosts', async () => {
  const { requests } = fakeService({ 'GET /picture': () => refusal(401, 'unauthorized') });
  await expect(backendFetch('https://elsewhere.test/picture')).rejects.toThrow(ApiError);
  expect(requests.map(({ token }) => token)).toEqual([null]);
  expect(unauthorized).not.toHaveBeenCalled();
});

test('a request without a response is aborted with a message', async () => {
  vi.stubGlobal('fetch', (_address: string, { signal }: RequestInit) => {
    return new Promise((_, reject) => signal?.addEventListener('abort', () => reject(signal.reason)));
  });
  const failure = backendJson(record, '/models', { auth: false, silenceMs: 20 }).catch(userErrorMessage);
  await expect(failure).resolves.toBe('Cannot reach the Dolva backend. Check your connection.');
});

test('a response may take longer than the timeout while data arrives', async () => {
  const slowly = new ReadableStream({
    async start(body) {
      for (const piece of '[1,2,3,4]') {
        body.enqueue(new TextEncoder().encode(piece));
        await new Promise((rest) => setTimeout(rest, 10));
      }
      body.close();
    },
  });
  fakeService({ 'GET /runs': () => new Response(slowly) });
  await expect(backendJson(listOf(number), '/runs', { silenceMs: 60 })).resolves.toEqual([1, 2, 3, 4]);
});

const busy = (after: string) =>
  Response.json({ error: { code: 'too_many_requests' } }, { status: 429, headers: { 'Retry-After': after } });

test.each([
  [() => new Response('<h1>Oops</h1>', { status: 502, statusText: 'Bad Gateway' }), '502 Bad Gateway'],
  [() => busy('12'), 'Too many attempts. Try again in 12s.'],
  [() => busy('0'), 'Too many attempts. Try again later.'],
  [noConnection, 'Cannot reach the Dolva backend. Check your connection.'],
  [
    () => new Response('<h1>Welcome to the hotel</h1>'),
    'The response did not come from Dolva. Check your network connection.',
  ],
])('a failure has a readable message (%#)', async (answer, sentence) => {
  fakeService({ 'GET /models': answer });
  await expect(backendJson(record, '/models').catch(userErrorMessage)).resolves.toBe(sentence);
});
