import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { Owner } from '../../shared/lifecycle';
import { ScriptedShell } from '../../shell/scripted/ScriptedShell';
import { temporaryFolder } from '../agent/testing/temporaryFolder';
import { createFiles } from '../files/files';
import { createExplorer } from './explorer';

/** A mounted server, whose files are in a temporary folder. */
const server = vi.hoisted(() => ({
  path: process.platform === 'win32' ? 'S:\\office' : '/mnt/office',
  folder: '',
  isSilent: false,
  /** Number of requests that wait for the server. Each occupies one of Node's threads. */
  waiting: 0,
  /** Names of the functions that would have blocked the whole app. */
  blocking: [] as string[],
}));

const never = vi.hoisted(() => () => {
  server.waiting += 1;
  return new Promise(() => {});
});

/** Returns functions of Node that also reach the server. */
const withServer = vi.hoisted(() => <Module extends object>(module: Module): Module => {
  const wrapped = Object.entries(module).map(([name, value]) => {
    if (typeof value !== 'function' || /^[A-Z]/.test(name)) return [name, value];
    const call = (path: unknown, ...rest: unknown[]) => {
      if (typeof path !== 'string' || !path.startsWith(server.path)) return value(path, ...rest);
      const isBlocking = name.endsWith('Sync') || name === 'watch';
      if (server.isSilent && isBlocking) server.blocking.push(name);
      const isKnown = /^l?stat$/.test(name);
      if (server.isSilent && !isBlocking && !isKnown) return never();
      if (name === 'realpath') return Promise.resolve(path);
      const result = value(server.folder + path.slice(server.path.length), ...rest);
      // The system still describes known files, from its cache.
      return server.isSilent && isKnown ? result.catch(never) : result;
    };
    return [name, call];
  });
  return Object.fromEntries(wrapped);
});

vi.mock('node:fs', async (original) => withServer(await original<object>()));
vi.mock('node:fs/promises', async (original) => {
  const functions = withServer(await original<{ default: object }>());
  return { ...functions, default: functions };
});
// Saves the time that a server has to respond.
vi.mock('node:timers/promises', () => ({
  setTimeout: (ms: number, value: unknown) => new Promise((done) => setTimeout(done, ms / 20, value)),
}));

test('a server that stops responding takes few threads, however often it is clicked, and blocks nothing', async () => {
  server.folder = temporaryFolder();
  const home = temporaryFolder();
  const names = Array.from({ length: 60 }, (_, index) => `Floor ${index}`);
  for (const name of names) mkdirSync(join(server.folder, name));
  writeFileSync(join(server.folder, 'plan.pdf'), '');
  writeFileSync(join(home, 'notes.txt'), 'local');
  const owner = new Owner('explorer test');
  const explorer = createExplorer({ platform: process.platform, owner, moveToTrash: async () => [] });
  const files = createFiles({ home, shell: new ScriptedShell() });
  expect(await explorer.openRoot(1, home, () => {})).toMatchObject({ ok: true });
  expect(await explorer.openRoot(2, server.path, () => {})).toMatchObject({ ok: true });
  const listed = await explorer.readFolder(2, server.path);
  expect(listed).toMatchObject({ ok: true, entries: expect.arrayContaining([expect.anything()]) });

  server.isSilent = true;
  const clicks = names.map((name) => explorer.readFolder(2, join(server.path, name)));
  const reads = names.map(() => files.read(join(server.path, 'plan.pdf')).catch(String));
  expect(await explorer.readFolder(1, home)).toMatchObject({ ok: true, entries: [{ name: 'notes.txt' }] });
  expect(await files.read(join(home, 'notes.txt'))).toMatchObject({ path: join(home, 'notes.txt') });
  const unreachable = { ok: false, message: 'The drive or server of this folder doesn’t answer.' };
  for (const answer of await Promise.all(clicks)) expect(answer).toMatchObject(unreachable);
  expect(new Set(await Promise.all(reads))).toEqual(
    new Set(['Error: The drive or server of this file doesn’t answer.']),
  );
  // One request checks whether the server responds. The others had already begun, to watch its folders.
  expect(server.waiting).toBeLessThan(8);
  expect(server.blocking).toEqual([]);
  owner.end();
});
