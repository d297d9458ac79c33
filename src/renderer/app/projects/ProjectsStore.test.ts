import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { fakeDolva } from '../../dev/fakeDolva';
import { deferredResponse, fakeService, refusal } from '../backend/fakeService';
import { ProjectsStore } from './ProjectsStore';

const store = () => ProjectsStore.getState();
const projectOf = (id: string) => ({ id, name: id, role: 'owner', updated_at: '2026-01-01T00:00:00Z' });
const ids = () => store().projects.map(({ id }) => id);

beforeEach(() =>
  vi.stubGlobal('dolva', fakeDolva({ projects: { setRoots: async (_, roots) => roots } }).api),
);
afterEach(() => {
  vi.useRealTimers();
  store().reset();
});

test('the list is loaded even if only the fifth attempt succeeds', async () => {
  vi.useFakeTimers();
  const service = fakeService({ 'GET /projects': () => refusal(503, 'down') });
  const loaded = Promise.all([store().load(), store().load()]);
  await vi.advanceTimersByTimeAsync(51_000);
  expect(service.count('GET /projects')).toBe(4);
  service.answers['GET /projects'] = () => ({ items: [projectOf('a')] });
  await vi.advanceTimersByTimeAsync(1_000);
  await loaded;
  expect(store().loaded).toBe(true);
  expect(ids()).toEqual(['a']);
});

test('the next user gets neither the list nor the pending retries of the previous one', async () => {
  const formerList = deferredResponse();
  const { answers } = fakeService({ 'GET /projects': formerList.answer });
  const former = store().load();
  store().reset();
  answers['GET /projects'] = () => ({ items: [projectOf('mine')] });
  await store().load();
  formerList.give({ items: [projectOf('theirs')] });
  await former;
  expect(ids()).toEqual(['mine']);
});

test('a project that is created while the list is loading stays in it', async () => {
  const list = deferredResponse();
  fakeService({ 'GET /projects': list.answer, 'POST /projects': () => projectOf('new') });
  const loaded = store().load();
  await store().createProject({ name: 'new' });
  list.give({ items: [projectOf('old')] });
  await loaded;
  expect(ids()).toEqual(['new', 'old']);
});

test('a project is only removed from the list if the service no longer knows it', async () => {
  const { answers } = fakeService({
    'GET /projects': () => ({ items: [projectOf('a'), projectOf('b')] }),
    'GET /projects/a': () => refusal(500, 'internal_error'),
  });
  await store().load();
  store().select('a', 'chat');
  expect(await store().loadProject('a')).toBeNull();
  // A proxy names no error code.
  answers['GET /projects/a'] = () => new Response('<html></html>', { status: 404 });
  expect(await store().loadProject('a')).toBeNull();
  expect(ids()).toEqual(['a', 'b']);
  answers['GET /projects/a'] = () => refusal(404, 'not_found');
  expect(await store().loadProject('a')).toBeNull();
  expect(store()).toMatchObject({ selectedProjectId: 'b', selectedChatId: null, chatTabs: [] });
});

test('a chat is renamed immediately, and moves up when the service responds', async () => {
  const chatOf = (id: string, updated_at: string) => ({ id, name: id, updated_at, commands: [] });
  const answer = deferredResponse();
  const service = fakeService({
    'GET /projects/p/chats': () => ({ items: [chatOf('new', '2026-02-01'), chatOf('old', '2026-01-01')] }),
    'PATCH /chats/old': answer.answer,
  });
  await store().loadChats('p');
  const patched = store().patchChat('old', { name: 'Stairs' });
  expect(store().chatsByProject.p?.map(({ name }) => name)).toEqual(['new', 'Stairs']);
  answer.give({ ...chatOf('old', '2026-03-01'), name: 'Stairs' });
  await patched;
  expect(store().chatsByProject.p?.map(({ name }) => name)).toEqual(['Stairs', 'new']);

  service.answers['PATCH /chats/old'] = () => refusal(400, 'invalid_request');
  await expect(store().patchChat('old', { name: 'x'.repeat(999) })).rejects.toThrow();
  expect(store().chatsByProject.p?.map(({ name }) => name)).toEqual(['Stairs', 'new']);
});

test('incomplete records from the service are listed if they have an id', async () => {
  fakeService({
    'GET /projects/p/chats': () => ({ items: [null, { name: 'Of no chat' }, { id: 'a', commands: 'x' }] }),
    'GET /projects/p': () => ({ id: 'p', name: 'House' }),
  });
  expect(await store().loadChats('p')).toMatchObject([{ id: 'a', name: 'Untitled chat', commands: [] }]);
  expect(await store().loadProject('p')).toMatchObject({ name: 'House', sources: [] });
});
