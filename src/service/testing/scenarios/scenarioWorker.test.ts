import { afterEach, beforeEach, expect, test } from 'vitest';
import type { ChatPage } from '../ChatPage';
import { TestService } from '../TestService';

let service: TestService;
let page: ChatPage;
beforeEach(async () => {
  service = await TestService.start({ scenariosFolder: import.meta.dirname });
  const session = await service.signIn();
  page = await service.openChat(await service.createChat(session), session);
});
afterEach(() => service.end());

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
