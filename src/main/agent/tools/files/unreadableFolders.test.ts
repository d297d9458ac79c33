import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { openAgent } from '../../testing/openAgent';
import { searchFiles } from './search/searchFiles';

/** Makes a function of the system fail in folders called "closed". Administrators may read every folder. */
function refusing<Args extends readonly unknown[], Result>(read: (...args: Args) => Result) {
  return (...args: Args): Result => {
    const path = String(args[0]);
    if (path.includes('closed')) throw Object.assign(new Error(), { code: 'EACCES', path });
    return read(...args);
  };
}
vi.mock('node:fs', async (original) => {
  const system = await original<typeof import('node:fs')>();
  return { ...system, readdirSync: refusing(system.readdirSync) };
});
vi.mock('node:fs/promises', async (original) => {
  const system = await original<typeof import('node:fs/promises')>();
  const readdir = refusing(system.readdir);
  const stat = refusing(system.stat);
  return {
    ...system,
    readdir: async (...args: Parameters<typeof readdir>) => readdir(...args),
    stat: async (...args: Parameters<typeof stat>) => stat(...args),
  };
});

test('folders that can’t be read are named, so that they don’t seem to be empty', async () => {
  const { call, home } = openAgent();
  const folder = join(home, 'project');
  const closed = join(folder, 'closed');
  mkdirSync(closed, { recursive: true });
  writeFileSync(join(folder, 'a.txt'), 'oak');
  const list = { name: 'list_dir', arguments: { path: folder, depth: 2 } };
  expect(await call('function', list, { roots: [folder] })).toMatchObject({
    result: { output: { folders_unreadable: [closed], entries: { length: 2 } } },
  });
  expect(
    searchFiles({ root: folder, pattern: 'oak', glob: null, maxResults: 9, timeMs: 10_000 }),
  ).toMatchObject({ folders_unreadable: [closed], files_scanned: 1 });
});

test('a file that can’t be read doesn’t seem to be missing', async () => {
  const { call, home } = openAgent();
  const path = join(home, 'closed', 'a.txt');
  const message = `Dolva has no permission for ${path}.`;
  expect(await call('function', { name: 'read_file', arguments: { path } })).toMatchObject({
    error: { message },
  });
  const operation = { type: 'update_file', path, diff: '+x' };
  expect(await call('apply_patch_call', { operation })).toMatchObject({
    result: { output: expect.stringContaining(message) },
  });
});
