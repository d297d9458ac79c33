import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { SignInSession } from '../../shared/protocol/rest';
import { TestService } from '../testing/TestService';

let service: TestService;
let anna: SignInSession;
beforeEach(async () => {
  service = await TestService.start();
  anna = await service.signIn();
});
afterEach(() => service.end());

const api = async (method: string, path: string, body?: object, session = anna) => {
  return service.call(method, `/api/v1${path}`, body, session);
};

test('projects and chats are kept after a restart', async () => {
  const { body: project } = await api('POST', '/projects', { name: 'House' });
  await api('PATCH', `/projects/${project.id}`, { instructions: 'Metric units' });
  const source = { path: '/plans', kind: 'folder' };
  const sources = await api('PUT', `/projects/${project.id}/sources`, { machine_id: 'm', sources: [source] });
  expect(sources.body).toEqual({ sources: [{ machine_id: 'm', ...source }] });
  const manifest = { machine_id: 'm', generated_at: '2026-01-01T00:00:00Z' };
  await api('PUT', `/projects/${project.id}/context-manifest`, { ...manifest, entries: [{}, {}] });
  const { body: chat } = await api('POST', `/projects/${project.id}/chats`, {});
  expect(chat).toMatchObject({ name: 'New chat', commands: [], model: null });
  await api('PATCH', `/chats/${chat.id}`, { model: 'local-agent', reasoning_effort: 'auto' });

  await service.restart();

  expect((await api('GET', `/projects/${project.id}`)).body).toMatchObject({
    name: 'House',
    role: 'owner',
    instructions: 'Metric units',
    sources: [{ machine_id: 'm', ...source }],
    context_manifest: { ...manifest, entry_count: 2 },
  });
  expect((await api('GET', `/projects/${project.id}/chats`)).body.items).toEqual([
    { ...chat, model: 'local-agent', reasoning_effort: 'auto' },
  ]);
  await api('DELETE', `/projects/${project.id}`);
  expect((await api('GET', `/chats/${chat.id}/messages`)).status).toBe(404);
});

test('only the owner and members can use a project', async () => {
  const ben = await service.signIn('ben@example.com');
  const { body: project } = await api('POST', '/projects', { name: 'House' });
  const path = `/projects/${project.id}`;
  expect((await api('GET', path, undefined, ben)).status).toBe(404);

  const { body: member } = await api('POST', `${path}/members`, { email: 'Ben@example.com' });
  expect(member).toMatchObject({
    email: 'ben@example.com',
    user_id: ben.user.id,
    accepted: true,
    role: 'member',
  });
  expect((await api('GET', '/projects', undefined, ben)).body.items).toMatchObject([{ role: 'member' }]);
  expect((await api('DELETE', path, undefined, ben)).status).toBe(403);
  expect((await api('POST', `${path}/members`, { email: 'x@example.com' }, ben)).status).toBe(403);

  const { body: chat } = await api('POST', `${path}/chats`, {});
  const page = await service.openChat(chat, ben);
  const closed = page.closeCode();
  await api('DELETE', `${path}/members/me`, undefined, ben);
  expect(await closed).toBe(4403);
  expect((await api('GET', path, undefined, ben)).status).toBe(404);
  expect((await api('GET', `${path}/members`)).body.items).toMatchObject([{ role: 'owner' }]);
});

test('an upload returns the type and size of the file, and the latest rating counts', async () => {
  const form = new FormData();
  form.set('file', new Blob(['pixels'], { type: 'image/png' }), 'plan.png');
  form.set('purpose', 'attachment');
  expect((await api('POST', '/uploads', form)).body).toMatchObject({ size: 6, mime: 'image/png' });

  const chat = await service.createChat(anna);
  for (const rating of ['good', 'bad']) {
    await api('POST', '/feedback', { source: 'chat', chat_id: chat.id, message_id: 'answer', rating });
  }
  const { body } = await api('GET', `/chats/${chat.id}/feedback`);
  expect(body.items).toEqual([{ message_id: 'answer', rating: 'bad' }]);
});

test.each(['chat', 'project'])('nothing on the disk contains the texts of a deleted %s', async (what) => {
  const chat = await service.createChat(anna);
  const page = await service.openChat(chat, anna);
  page.ask('Where is the marzipan?', service.folder);
  await page.next('run.started');
  const form = new FormData();
  form.set('file', new Blob(['marzipan'], { type: 'image/png' }), 'marzipan.png');
  await api('POST', '/uploads', form);
  const filesWithText = () =>
    readdirSync(service.folder, { recursive: true, withFileTypes: true })
      .filter((entry) => entry.isFile())
      .filter(({ parentPath, name }) => readFileSync(join(parentPath, name), 'latin1').includes('marzipan'))
      .map(({ name }) => name);
  expect(filesWithText()).not.toEqual([]);
  const [project] = (await api('GET', '/projects')).body.items;
  await api('DELETE', what === 'chat' ? `/chats/${chat.id}` : `/projects/${project.id}`);
  expect(filesWithText()).toEqual([]);
});

test('invalid requests get an error code and a message', async () => {
  expect(await api('POST', '/projects', { name: '  ' })).toMatchObject({
    status: 400,
    body: { error: { code: 'invalid_request', message: '“name” must not be empty.' } },
  });
  expect(await api('POST', '/transcriptions')).toMatchObject({
    status: 501,
    body: { error: { message: 'Voice input is not available on the local service.' } },
  });
  expect((await api('GET', '/nothing')).status).toBe(404);
});
