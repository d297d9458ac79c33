import { cpSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { SignInSession } from '../../shared/protocol/rest';
import type { ChatPage } from '../testing/ChatPage';
import { TestService } from '../testing/TestService';

let folder: string;
let service: TestService;
let session: SignInSession;
let page: ChatPage;
beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'dolva-scenarios-'));
  cpSync(import.meta.dirname, folder, { recursive: true, filter: (path) => !path.endsWith('.ts') });
  service = await TestService.start({ scenariosFolder: folder });
  session = await service.signIn();
  page = await service.openChat(await service.createChat(session), session);
});
afterEach(() => {
  service.end();
  rmSync(folder, { recursive: true, maxRetries: 10 });
});

test('plays a question', async () => {
  page.ask('scenario question');
  const { call_id, options } = await page.next('user.question');
  expect(options).toHaveLength(2);
  page.send({ type: 'user.answer', call_id, answer: 'Flat roof', answers: ['Flat roof'] });
  expect(await page.answer()).toBe('Thank you, I have noted the roof.');
  await page.next('run.completed');
});

test('plays an approval and a command, and fails after an unexpected reply', async () => {
  page.ask('scenario approval');
  await page.approveNext();
  await page.runNextCommand();
  await page.next('run.completed');
  page.ask('scenario approval');
  await page.approveNext(false);
  const { error } = await page.next('run.failed');
  expect(error).toMatchObject({ code: 'scenario_failed', message: expect.stringMatching(/^Step 2 waited/) });
});

test('plays a subagent', async () => {
  page.ask('scenario subagent');
  expect(await page.next('subagent.started')).toMatchObject({ title: 'Count the doors' });
  await page.runNextCommand();
  expect(await page.next('subagent.completed')).toMatchObject({ status: 'completed' });
  await page.next('run.completed');
});

test('requests are refused as long as the refusals file lists them', async () => {
  const refusal = {
    method: 'GET',
    path: '/api/v1/projects',
    status: 429,
    code: 'too_many_requests',
    retry_after: 7,
  };
  writeFileSync(join(folder, 'refusals.json'), JSON.stringify([refusal]));
  const refused = await service.call('GET', '/api/v1/projects', undefined, session);
  expect([refused.status, refused.headers.get('Retry-After')]).toEqual([429, '7']);
  rmSync(join(folder, 'refusals.json'));
  expect((await service.call('GET', '/api/v1/projects', undefined, session)).status).toBe(200);
});
