import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { ChatSummary, SignInSession } from '../../shared/protocol/rest';
import { TestService } from '../testing/TestService';

let service: TestService;
let anna: SignInSession;
let chat: ChatSummary;
beforeEach(async () => {
  service = await TestService.start();
  anna = await service.signIn();
  chat = await service.createChat(anna);
});
afterEach(() => service.end());

const ask = (area: string, path: string, session = anna) =>
  service.call(
    'POST',
    `/api/v1/chats/${chat.id}/files/upload-urls`,
    { machine_id: 'm', files: [{ area, path, size: 1 }] },
    session,
  );

async function addressOf(area: string, path: string): Promise<string> {
  const { body } = await ask(area, path);
  expect(body.items).toEqual([{ area, path, url: expect.any(String) }]);
  return body.items[0].url;
}

const put = async (address: string, body: string) => (await fetch(address, { method: 'PUT', body })).status;

test('keeps copies of the folders, whole or from blocks, until the project goes', async () => {
  const { body: projects } = await service.call('GET', '/api/v1/projects', undefined, anna);
  const folder = join(service.folder, 'copies', projects.items[0].id);
  const kept = (path: string) => readFileSync(join(folder, path), 'utf8');

  const plan = await addressOf('project', 'plans/Größe 1.dwg');
  expect(await put(plan, 'lines')).toBe(204);
  expect(kept('folder/plans/Größe 1.dwg')).toBe('lines');

  const model = await addressOf('chat', 'outputs/model.ifc');
  for (const id of ['Yg==', 'YQ==']) await put(`${model}&comp=block&blockid=${encodeURIComponent(id)}`, id);
  await put(`${model}&comp=blocklist`, '<BlockList><Latest>YQ==</Latest><Latest>Yg==</Latest></BlockList>');
  expect(kept(`chats/${chat.id}/outputs/model.ifc`)).toBe('YQ==Yg==');

  // A file where a folder was, and back.
  await put(await addressOf('project', 'plans'), 'one file');
  expect(kept('folder/plans')).toBe('one file');
  await put(plan, 'lines');
  expect(kept('folder/plans/Größe 1.dwg')).toBe('lines');

  await service.call('DELETE', `/api/v1/chats/${chat.id}`, undefined, anna);
  expect(existsSync(join(folder, 'chats', chat.id))).toBe(false);
  await service.call('DELETE', `/api/v1/projects/${projects.items[0].id}`, undefined, anna);
  expect(existsSync(folder)).toBe(false);
});

test('only files of the chat’s folders, and only at addresses that the service gave out', async () => {
  expect((await ask('project', '../../other/file')).status).toBe(400);
  expect((await ask('project', 'a', await service.signIn('ben@example.com'))).status).toBe(404);
  const address = await addressOf('project', 'a');
  expect(await put(address.replace('%2Fa?', '%2Fb?'), 'x')).toBe(403);
  expect(await put(address.replace(/expires=\d/, 'expires=9'), 'x')).toBe(403);
  expect(await put(address.replace(/\?.*/, ''), 'x')).toBe(403);
});
