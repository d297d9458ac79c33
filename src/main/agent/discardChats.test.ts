import { chmodSync, existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { ScriptedShell } from '../../shell/scripted/ScriptedShell';
import { AnswerLog } from '../answers';
import { UnsentMessages } from '../unsent';
import { discardChats } from './discardChats';
import { temporaryFolder } from './testing/temporaryFolder';
import { createWorkspaces } from './workspace';

test('what deleted chats leave on this computer goes to the trash, but nothing else', async () => {
  const home = temporaryFolder();
  const pasted = join(home, 'Dolva', 'pasted');
  mkdirSync(pasted, { recursive: true });
  const write = (path: string) => {
    writeFileSync(path, 'x');
    return path;
  };
  const workspaces = createWorkspaces(home);
  const worked = await workspaces.ensureChatWorkspace('worked');
  const idle = await workspaces.ensureChatWorkspace('idle');
  const other = await workspaces.ensureChatWorkspace('other');
  for (const { outputs } of [worked, other]) write(join(outputs, 'report.txt'));
  // As left by a command that ran with other rights.
  chmodSync(worked.subagents, 0);
  const free = write(join(pasted, 'a.png'));
  const own = write(join(home, 'b.png'));
  const { page } = new ScriptedShell().windows.createMain();
  const unsent = new UnsentMessages(home);
  unsent.keep(page, 'ada house', 'worked', { draft: 'Deleted' });
  unsent.keep(page, 'ada house', 'other', { draft: 'Kept' });

  const trashed: string[] = [];
  const moveToTrash = async (paths: readonly string[]) => {
    trashed.push(...paths);
    return paths.map((path) => (path === free ? 'The disk is full.' : null));
  };
  const pictures = [free, own, join(pasted, 'gone.png')];
  const failures = await discardChats(
    { home, workspaces, moveToTrash, unsent, answers: new AnswerLog(home) },
    { chatIds: ['worked', 'idle', '../other'], runIds: [], projectId: null, pictures },
  );
  chmodSync(worked.subagents, 0o700);
  expect(trashed).toEqual([worked.root, free]);
  expect(failures).toMatchObject([{ path: free, message: 'The disk is full.' }]);
  expect([idle, other].map(({ root }) => existsSync(root))).toEqual([false, true]);
  expect(Object.keys(new UnsentMessages(home).take(page, 'ada house'))).toEqual(['other']);

  await discardChats(
    { home, workspaces, moveToTrash, unsent, answers: new AnswerLog(home) },
    { chatIds: [], runIds: [], projectId: 'house', pictures: [] },
  );
  expect(new UnsentMessages(home).take(page, 'ada house')).toEqual({});
});
