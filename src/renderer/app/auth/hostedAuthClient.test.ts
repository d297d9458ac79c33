import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { SignInSession } from '../../../shared/protocol/rest';
import { fakeDolva } from '../../dev/fakeDolva';
import { deferredResponse, fakeService, noConnection, refusal } from '../backend/fakeService';
import { HostedAuthClient } from './hostedAuthClient';
import { SESSION_KEY, sessionOf, storedSession } from './sessionFixture';
import { authSessionStorage } from './storedSession';

beforeEach(() => vi.stubGlobal('dolva', fakeDolva().api));
afterEach(() => vi.useRealTimers());

test('two windows renew their shared session only once', async () => {
  await dolva.store.set(SESSION_KEY, storedSession(sessionOf('ada', 'old'), 1000));
  const service = fakeService({ 'POST /token': () => sessionOf('ada', 'new') });
  const windows = [new HostedAuthClient(), new HostedAuthClient()];
  const sessions = await Promise.all(windows.map((window) => window.session()));
  expect(sessions.map((session) => session?.access_token)).toEqual(['new', 'new']);
  expect(service.count('POST /token')).toBe(1);
});

test('a request made during a sign-out still has its token', async () => {
  await dolva.store.set(SESSION_KEY, storedSession(sessionOf('ada', 'token')));
  fakeService({ 'POST /logout': () => null });
  const client = new HostedAuthClient();
  const asked = client.session();
  await client.signOut();
  expect(await asked).toMatchObject({ access_token: 'token' });
  expect(await client.session()).toBeNull();
});

test.each<[string, string, (there: HostedAuthClient) => Promise<unknown>]>([
  ['a renewal', 'POST /token', (there) => there.renew('old')],
  ['a new name', 'PUT /user', (there) => there.updateUser({ full_name: 'Ada' })],
])('a sign-out in one window is not undone by %s in the other', async (_, call, ask) => {
  await dolva.store.set(SESSION_KEY, storedSession(sessionOf('ada', 'old')));
  const late = deferredResponse<SignInSession>();
  const service = fakeService({ [call]: late.answer, 'POST /logout': () => null });
  const here = new HostedAuthClient();
  const there = new HostedAuthClient();
  await here.session();
  const seen = vi.fn();
  const stop = there.follow(seen);

  const asked = ask(there);
  await vi.waitFor(() => expect(service.count(call)).toBe(1));
  await here.signOut();
  late.give(sessionOf('ada', 'new'));

  await asked;
  expect(await dolva.store.get(SESSION_KEY)).toBeNull();
  expect(seen).toHaveBeenLastCalledWith(null, true);
  stop();
});

test('a session is renewed before it expires, retried after a failure, and ended if the service refuses it', async () => {
  vi.useFakeTimers();
  await dolva.store.set(SESSION_KEY, storedSession(sessionOf('ada', 'old'), 3_600_000));
  const { answers } = fakeService({ 'POST /token': noConnection });
  const client = new HostedAuthClient();
  const tokens: (string | undefined)[] = [];
  const stop = client.follow((session) => tokens.push(session?.access_token));
  await client.session();

  await vi.advanceTimersByTimeAsync(3_541_000);
  expect(tokens).toEqual(['old']);
  answers['POST /token'] = () => sessionOf('ada', 'new');
  await vi.advanceTimersByTimeAsync(30_000);
  expect(tokens).toEqual(['old', 'new']);
  answers['POST /token'] = () => refusal(401, 'unauthorized');
  await vi.advanceTimersByTimeAsync(3_600_000);
  expect(tokens).toEqual(['old', 'new', undefined]);
  stop();
});

test.each([
  ['without a connection', noConnection],
  ['while a proxy responds', () => new Response('<h1>Welcome</h1>')],
  ['while a web filter blocks the service', () => new Response('<h1>Blocked</h1>', { status: 403 })],
])('%s, an expired session still identifies the user', async (_, answer) => {
  await dolva.store.set(SESSION_KEY, storedSession(sessionOf('ada', 'old'), -1000));
  fakeService({ 'POST /token': answer });
  vi.useFakeTimers();
  const session = new HostedAuthClient().session();
  await vi.advanceTimersByTimeAsync(4_000);
  expect(await session).toMatchObject({ access_token: 'old', user: { id: 'ada' } });
});

test('a new name is stored regardless of the service’s response', async () => {
  await dolva.store.set(SESSION_KEY, storedSession(sessionOf('ada', 'old')));
  fakeService({ 'PUT /user': () => ({ id: 'ada' }) });
  const client = new HostedAuthClient();
  await client.updateUser({ full_name: 'Ada Byron' });
  expect(await client.session()).toMatchObject({
    access_token: 'old',
    user: { user_metadata: { full_name: 'Ada Byron' } },
  });
});

test('requests don’t wait for each other while the service doesn’t respond', async () => {
  await dolva.store.set(SESSION_KEY, storedSession(sessionOf('ada', 'old'), -1000));
  const late = deferredResponse<never>();
  const service = fakeService({ 'POST /token': late.answer });
  const client = new HostedAuthClient();
  const asked = [client.session(), client.session(), client.renew('old').catch(() => null)];
  await vi.waitFor(() => expect(service.count('POST /token')).toBe(1));
  service.answers['POST /token'] = noConnection;
  late.give(refusal(503, 'unavailable') as never);
  await Promise.all(asked);
  await client.session();
  expect(service.count('POST /token')).toBe(1);
});

test.each([
  ['the connection breaks', noConnection],
  ['a proxy reports a timeout', () => refusal(504, 'timeout')],
  [
    'no response arrives',
    () => new Promise((_, reject) => setTimeout(() => reject(new DOMException('', 'TimeoutError')), 4000)),
  ],
])('a renewal is requested again while its refresh token is still accepted if %s', async (_, lost) => {
  vi.useFakeTimers();
  await dolva.store.set(SESSION_KEY, storedSession(sessionOf('ada', 'old')));
  const service = fakeService({ 'POST /token': lost });
  const renewed = new HostedAuthClient().renew('old');
  await vi.advanceTimersByTimeAsync(3_900);
  service.answers['POST /token'] = () => sessionOf('ada', 'new');
  await vi.advanceTimersByTimeAsync(200);
  expect(await renewed).toMatchObject({ access_token: 'new' });
  expect(service.count('POST /token')).toBe(2);
});

test('each service has its own session', async () => {
  const use = (backendBase: string, service = 'hosted') => {
    const content = JSON.stringify({ backendBase, signInBase: 'https://sign-in.test/auth/v1', service });
    vi.stubGlobal('document', { querySelector: () => ({ content }) });
    return new HostedAuthClient().session();
  };
  expect(await use('https://one.test/api/v1')).toBeNull();
  await authSessionStorage.write({ ...sessionOf('ada', 'one'), expires_at: Date.now() + 3_600_000 });
  expect(await use('https://two.test/api/v1')).toBeNull();
  expect(await use('http://localhost:1/key/api/v1', 'local')).toBeNull();
  expect(await use('https://one.test/api/v1')).toMatchObject({ access_token: 'one' });
});
