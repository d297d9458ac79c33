import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from './testing/temporaryFolder';
import { createWorkspaces, safeFolderName, subagentFolderPath } from './workspace';

test.each([
  ['/../chat:1', 'chat1'],
  ['...', 'item'],
  ['x'.repeat(100), 'x'.repeat(80)],
])('the chat %s has the folder %s', (id, name) => {
  expect(safeFolderName(id)).toBe(name);
});

test('creates the folders of a chat and its subagents', async () => {
  const { ensureChatWorkspace, ensureSubagentFolder } = createWorkspaces(temporaryFolder());
  const { root, subagents } = await ensureChatWorkspace('chat_1');
  expect(await ensureChatWorkspace('chat_1')).toMatchObject({ root });
  expect(readdirSync(root).sort()).toEqual(['intermediate', 'outputs', 'subagents']);
  await ensureSubagentFolder(subagents, 'sub_1');
  expect(readdirSync(subagents)).toEqual(['sub_1']);
});

test.each([
  [' /base/facade ', '/base/facade'],
  ['facade', '/base/sub_1'],
  ['/base', '/base/sub_1'],
  ['/base/a/b', '/base/sub_1'],
  ['/base/../etc', '/base/sub_1'],
  [undefined, '/base/sub_1'],
])('a sub-agent told to use %s works in %s', (folder, path) => {
  expect(subagentFolderPath('/base', 'sub_1', folder)).toBe(join(path));
});
