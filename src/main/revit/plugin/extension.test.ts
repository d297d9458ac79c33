import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { temporaryFolder } from '../../agent/testing/temporaryFolder';
import { extensionReply } from '../testing/extensionReply';
import { downloadRevitExtension, revitExtensionRoot } from './extension';
import { syncFolderTree } from './syncFolderTree';

const START = 'Dolva.extension/startup.py';
const LIB = 'Dolva.extension/lib/walls/tools.py';

afterEach(() => void vi.useRealTimers());

/** Creates a user's folder, and a service whose responses the test chooses. */
function open() {
  const userData = temporaryFolder();
  const root = revitExtensionRoot(userData);
  const asked: string[] = [];
  const download = (reply: Response | null) =>
    downloadRevitExtension(
      {
        askBackend: async (path) => {
          asked.push(path);
          return reply;
        },
      },
      userData,
    );
  const read = (path: string) => readFileSync(join(root, path), 'utf8');
  const put = (path: string, content: string) => {
    mkdirSync(dirname(join(root, path)), { recursive: true });
    writeFileSync(join(root, path), content);
  };
  return { root, asked, download, read, put };
}

test('a new version replaces the old one, and files that the user changed or added are kept', async () => {
  const { root, asked, download, read, put } = open();
  const old = { [START]: 'old', [LIB]: 'old', 'Dolva.extension/old.py': 'old' };
  expect(await download(extensionReply('1 b', old))).toBe(true);
  put(START, 'edited');
  put('Dolva.extension/new.py', 'mine');
  put('Own.extension/startup.py', 'mine');
  expect(await download(extensionReply('2', { [START]: 'new', 'Dolva.extension/new.py': 'new' }))).toBe(true);
  expect(await download(extensionReply('2', {}))).toBe(false);
  expect(asked.map((path) => path.replace('plugins/revit/extension?known=', ''))).toEqual(['', '1%20b', '2']);
  expect([read(START), read('Dolva.extension/new.py')]).toEqual(['new', 'new']);
  expect(read('Own.extension/startup.py')).toBe('mine');
  expect(readdirSync(join(root, 'Dolva.extension')).sort()).toEqual(['new.py', 'startup.py']);
  const [time = ''] = readdirSync(join(root, '.backup'));
  expect(read(join('.backup', time, START))).toBe('edited');
  expect(read(join('.backup', time, 'Dolva.extension/new.py'))).toBe('mine');
  expect(existsSync(join(root, '.backup', time, 'Dolva.extension/old.py'))).toBe(false);

  rmSync(join(root, START));
  await download(extensionReply('2', { [START]: 'new' }));
  expect(asked.at(-1)).toBe('plugins/revit/extension?known=');
});

const damaged = (path: string, content = 'x') =>
  Response.json({ version: '2', files: [{ path, content_b64: btoa(content), sha256: '0'.repeat(64) }] });

test.each<[Response | null, string]>([
  [null, 'Sign in to Dolva to get the Revit extension.'],
  [
    new Response('', { status: 404 }),
    'This installation of Dolva has no service that provides the Revit extension.',
  ],
  [new Response('', { status: 503 }), 'The server answered HTTP 503.'],
  [new Response('<html>'), 'The server sent something that is not a Revit extension.'],
  [damaged(START), `The download of ${START} is damaged.`],
  [extensionReply('2', { [LIB]: 'new', '../x': 'new' }), 'The download of ../x is damaged.'],
  [extensionReply('2', { [LIB]: 'new', 'a\\x': 'new' }), 'The download of a\\x is damaged.'],
])('nothing is installed when %s: %s', async (reply, message) => {
  const { download, read, root } = open();
  await download(extensionReply('1', { [START]: 'old', [LIB]: 'old' }));
  await expect(download(reply)).rejects.toThrow(message);
  expect([read(LIB), read('.dolva-extension-version')]).toEqual(['old', '1\n']);
  expect(existsSync(join(root, '..', 'x'))).toBe(false);
});

test('a file that can’t be replaced is downloaded again', async () => {
  const { root, download, read } = open();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  mkdirSync(join(root, LIB), { recursive: true });
  const reply = () => extensionReply('1', { [START]: 'new', [LIB]: 'new' });
  await expect(download(reply())).rejects.toThrow('1 extension files could not be updated.');
  expect(read(START)).toBe('new');
  rmSync(join(root, LIB), { recursive: true });
  expect(await download(reply())).toBe(true);
  expect(read(LIB)).toBe('new');
});

test('a folder is synced without temporary files, and keeps its last three backups', async () => {
  const source = temporaryFolder();
  const target = temporaryFolder();
  const write = (path: string, content: string) => {
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, content);
  };
  write(join(source, 'a.py'), '0');
  for (const left of ['__pycache__/a.py', 'b.pyc', 'node_modules/c/d.js']) write(join(source, left), '');
  const none = { added: 0, updated: 0, removed: 0, unchanged: 0, backedUp: 0, failed: 0 };
  expect(await syncFolderTree(source, target)).toEqual({ ...none, added: 1 });
  expect(await syncFolderTree(source, target)).toEqual({ ...none, unchanged: 1 });
  expect(await syncFolderTree(source, `${source}/.`)).toEqual(none);
  for (let round = 1; round <= 4; round += 1) {
    write(join(target, 'a.py'), `edited ${round}`);
    write(join(source, 'a.py'), `${round}`);
    vi.setSystemTime(round * 1000);
    expect(await syncFolderTree(source, target)).toEqual({ ...none, updated: 1, backedUp: 1 });
  }
  const backups = readdirSync(join(target, '.backup')).sort();
  expect(backups).toEqual([2, 3, 4].map((second) => `1970-01-01T00-00-0${second}-000Z`));
  expect(readFileSync(join(target, '.backup', backups[0] ?? '', 'a.py'), 'utf8')).toBe('edited 2');
});
