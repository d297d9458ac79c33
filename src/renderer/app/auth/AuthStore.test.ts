import { toast } from 'sonner';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Profile, SignInSession } from '../../../shared/protocol/rest';
import { fakeDolva } from '../../dev/fakeDolva';
import { offerUndo } from '../../kit/notices/offerUndo';
import { deferredResponse, fakeService, noConnection, refusal } from '../backend/fakeService';
import { ProjectsStore } from '../projects/ProjectsStore';
import { UiSettingsStore } from '../settings/UiSettingsStore';
import { AuthStore, endSignIn } from './AuthStore';
import { hostedAuthClient } from './hostedAuthClient';
import { SESSION_KEY, sessionOf, storedSession } from './sessionFixture';

const auth = () => AuthStore.getState();
const profileOf = (id: string): Profile => ({
  user: { id, email: `${id}@office.test`, full_name: id, avatar_url: null },
  profile_complete: true,
});
const CATALOGUES = {
  'GET /models': () => ({ models: [] }),
  'GET /commands': () => ({ categories: [] }),
  'GET /projects': () => ({ items: [] }),
  'POST /logout': () => null,
};

let core: ReturnType<typeof fakeDolva>;
const lastToken = () => core.calls.findLast(({ method }) => method === 'sync.setAccessToken')?.args[0];

beforeEach(() => {
  core = fakeDolva();
  vi.stubGlobal('dolva', core.api);
});

afterEach(async () => {
  fakeService(CATALOGUES);
  await auth().signOut();
  endSignIn();
  AuthStore.setState(AuthStore.getInitialState(), true);
});

async function launch(answers: Parameters<typeof fakeService>[0], session?: SignInSession) {
  if (session) await dolva.store.set(SESSION_KEY, storedSession(session));
  const service = fakeService({ ...CATALOGUES, ...answers });
  await auth().init();
  return service;
}

test('while the service is unreachable, a stored session signs the user in, or asks for a missing name', async () => {
  await launch({ 'GET /auth/me': noConnection }, sessionOf('ada', 'token'));
  expect(auth()).toMatchObject({ status: 'signed_in', user: { full_name: 'ada' } });
  endSignIn();
  const nameless = { ...sessionOf('eve', 'token'), user: { id: 'eve', email: 'eve@x.y', user_metadata: {} } };
  await launch({ 'GET /auth/me': noConnection }, nameless);
  expect(auth()).toMatchObject({ status: 'needs_profile', user: { email: 'eve@x.y', full_name: null } });
});

test.each([
  [
    refusal(403, 'email_not_allowed'),
    'This email is not allowed to use Dolva. Ask your administrator for access.',
  ],
  [refusal(401, 'unauthorized'), 'Your session has expired. Please sign in again.'],
])('a correct code doesn’t sign in a user whom the service refuses (%#)', async (answer, error) => {
  await launch({
    'POST /verify': () => sessionOf('ada', 'token'),
    'POST /token': () => refusal(401, 'unauthorized'),
    'GET /auth/me': () => answer.clone(),
  });
  expect(await auth().verifyOtp('ada@office.test', '123456')).toEqual({ error });
  expect(auth()).toMatchObject({ status: 'signed_out', session: null, user: null, blockedMessage: error });
  await vi.waitFor(async () => expect(await dolva.store.get(SESSION_KEY)).toBeNull());
  expect(lastToken()).toBeNull();
});

test.each([
  [
    'a response without a session',
    () => null,
    'That code is invalid or has expired. Please request a new one.',
  ],
  ['no connection', noConnection, 'Cannot reach the Dolva backend. Check your connection.'],
])('%s prevents the sign-in, and the form shows the reason', async (_, answer, error) => {
  await launch({ 'POST /verify': answer });
  expect(await auth().verifyOtp('ada@office.test', '123456')).toEqual({ error });
  expect(auth()).toMatchObject({ status: 'signed_out', session: null });
});

test('the sign-in isn’t completed if the name can’t be saved, and the form shows the reason', async () => {
  await launch({ 'PUT /user': noConnection });
  const error = 'Cannot reach the Dolva backend. Check your connection.';
  expect(await auth().completeProfile('Ada')).toEqual({ error });
  expect(auth().status).toBe('signed_out');
});

test('a sign-out closes the offers to undo something', async () => {
  await launch({ 'GET /auth/me': () => profileOf('ada') }, sessionOf('ada', 'token'));
  vi.spyOn(toast, 'message').mockReturnValue('offer');
  const dismiss = vi.spyOn(toast, 'dismiss').mockReturnValue('');
  offerUndo('Closed a chat with an unsent message', () => {});
  expect(dismiss).not.toHaveBeenCalled();
  await auth().signOut();
  expect(dismiss).toHaveBeenCalledWith('offer');
});

test('a sign-out during a sign-in takes effect', async () => {
  const profile = deferredResponse<Profile>();
  const service = await launch({
    'POST /verify': () => sessionOf('ada', 'token'),
    'GET /auth/me': profile.answer,
  });
  const verified = auth().verifyOtp('ada@office.test', '123456');
  await vi.waitFor(() => expect(service.count('GET /auth/me')).toBe(1));
  await auth().signOut();
  profile.give(profileOf('ada'));
  expect(await verified).toEqual({});
  expect(auth()).toMatchObject({ status: 'signed_out', session: null, user: null });
});

test('a sign-in is cancelled if its session ends in another window', async () => {
  const profile = deferredResponse<Profile>();
  const launched = launch({ 'GET /auth/me': profile.answer }, sessionOf('ada', 'token'));
  await vi.waitFor(() => expect(auth().session).not.toBeNull());
  await dolva.store.delete(SESSION_KEY);
  await hostedAuthClient().session();
  profile.give(profileOf('ada'));
  await launched;
  expect(auth()).toMatchObject({ status: 'signed_out', session: null, user: null });
});

test('signing out without a connection clears all local data and reports the failure', async () => {
  await launch(
    { 'GET /auth/me': () => profileOf('ada'), 'POST /logout': noConnection },
    sessionOf('ada', 'token'),
  );
  ProjectsStore.getState().select('project', 'chat');
  await expect(auth().signOut()).rejects.toThrow('fetch');
  expect(auth()).toMatchObject({ status: 'signed_out', session: null, user: null, pendingEmail: '' });
  expect(await dolva.store.get(SESSION_KEY)).toBeNull();
  expect(lastToken()).toBeNull();
  expect(ProjectsStore.getState().selectedProjectId).toBeNull();
});

test('an expired session signs the user out with a message, and keeps the e-mail address in the form', async () => {
  const service = await launch({ 'GET /auth/me': () => profileOf('ada') }, sessionOf('ada', 'token'));
  service.answers['POST /token'] = () => refusal(401, 'unauthorized');
  service.answers['GET /projects/p'] = () => refusal(401, 'unauthorized');
  await ProjectsStore.getState().loadProject('p');
  expect(auth()).toMatchObject({
    status: 'signed_out',
    pendingEmail: 'ada@office.test',
    blockedMessage: 'Your session has expired. Please sign in again.',
  });
});

test('a window reports a sign-out in another window, and follows the next sign-in there', async () => {
  const profile = { ...profileOf('eve'), profile_complete: false };
  const unnamed = { ...profile, user: { ...profile.user, full_name: null } };
  await launch(
    { 'GET /auth/me': ({ token }) => (token === 'eve' ? unnamed : profileOf('ada')) },
    sessionOf('ada', 'ada'),
  );
  const become = async (session: SignInSession | null) => {
    await (session ? dolva.store.set(SESSION_KEY, storedSession(session)) : dolva.store.delete(SESSION_KEY));
    await hostedAuthClient().session();
  };
  await become(null);
  expect(auth()).toMatchObject({ status: 'signed_out', blockedMessage: 'You signed out in another window.' });
  const eve = sessionOf('eve', 'eve');
  await become({ ...eve, user: { ...eve.user, user_metadata: {} } });
  await vi.waitFor(() => expect(auth().status).toBe('needs_profile'));
  await become({ ...eve, user: { ...eve.user, user_metadata: { full_name: 'Eve' } } });
  expect(auth()).toMatchObject({ status: 'signed_in', user: { id: 'eve', full_name: 'Eve' } });
});

test('a window follows when another user signs in in another window', async () => {
  await launch({ 'GET /auth/me': ({ token }) => profileOf(token ?? '') }, sessionOf('ada', 'ada'));
  ProjectsStore.getState().select('project of ada', null);
  UiSettingsStore.getState().openDialog({ kind: 'share', projectId: 'project of ada' });
  await dolva.store.set(SESSION_KEY, storedSession(sessionOf('eve', 'eve')));
  await hostedAuthClient().session();
  await vi.waitFor(() => expect(auth()).toMatchObject({ status: 'signed_in', user: { id: 'eve' } }));
  expect(ProjectsStore.getState().selectedProjectId).toBeNull();
  expect(UiSettingsStore.getState().dialogs).toEqual([]);
  expect(lastToken()).toBe('eve');
});

test('what could not be loaded while the sign-in service was unavailable is loaded with the next token', async () => {
  vi.useFakeTimers();
  const { answers } = await launch(
    {
      'GET /projects': ({ token }) => (token === 'fresh' ? { items: [] } : refusal(401, 'expired')),
      'POST /token': () => refusal(503, 'unavailable'),
    },
    sessionOf('ada', 'token'),
  );
  await vi.advanceTimersByTimeAsync(60_000);
  expect(auth().status).toBe('signed_in');
  answers['POST /token'] = () => sessionOf('ada', 'fresh');
  core.push('sync.onTokenRefused', 'token');
  await vi.advanceTimersByTimeAsync(100);
  expect(ProjectsStore.getState().loaded).toBe(true);
  vi.useRealTimers();
});

test('a token that was refused for the core is renewed', async () => {
  const answers = { 'GET /auth/me': () => profileOf('ada') };
  await launch({ ...answers, 'POST /token': () => sessionOf('ada', 'fresh') }, sessionOf('ada', 'token'));
  core.push('sync.onTokenRefused', 'token');
  await vi.waitFor(() => expect(lastToken()).toBe('fresh'));
  fakeService({ ...CATALOGUES, ...answers, 'POST /token': () => refusal(503, 'unavailable') });
  const handedOver = () => core.calls.filter(({ method }) => method === 'sync.setAccessToken').length;
  const before = handedOver();
  core.push('sync.onTokenRefused', 'fresh');
  await vi.waitFor(() => expect(handedOver()).toBe(before + 1));
  expect(lastToken()).toBe('fresh');
});
