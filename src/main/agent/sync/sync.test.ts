import { randomBytes } from 'node:crypto';
import { mkdirSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { hasLinks, posixTest } from '../../../shell/testing/systems';
import { createBackend } from '../../backend';
import { temporaryFolder } from '../testing/temporaryFolder';
import { createWorkspaces } from '../workspace';
import { createSync, type Sync } from './sync';
import { BlobStorage } from './testing/BlobStorage';

const TIMES = { quiet: 20, latest: 80, linger: 60, retry: 5, resume: 50, longestResume: 100 };

let home: string;
let project: string;
let storage: BlobStorage;
let backend: ReturnType<typeof createBackend>;
let sync: Sync;
let complaints: ReturnType<typeof vi.spyOn>;

function startSync(times = TIMES): void {
  const workspaces = createWorkspaces(home);
  const settings = { getMachineId: () => 'machine' };
  const userData = join(home, 'data');
  sync = createSync({ platform: process.platform, home, userData, backend, settings, workspaces, times });
}

beforeEach(async () => {
  home = temporaryFolder();
  project = join(home, 'house');
  storage = new BlobStorage();
  const address = await storage.start();
  backend = createBackend(async () => address);
  backend.setAccessToken('token');
  complaints = vi.spyOn(console, 'warn').mockImplementation(() => {});
  startSync();
});
afterEach(() => {
  sync.stop();
  storage.stop();
});

function write(files: Readonly<Record<string, string | Buffer>>): void {
  for (const [path, content] of Object.entries(files)) {
    mkdirSync(dirname(join(home, path)), { recursive: true });
    writeFileSync(join(home, path), content);
  }
}

function track(chat_id = 'c1', folder: string | undefined = project): void {
  const workspace = createWorkspaces(home).chatWorkspacePaths(chat_id);
  sync.track({
    chat_id,
    project_id: 'p',
    workspace: folder ? { ...workspace, project: folder } : workspace,
  });
}

const uploaded = () => [...storage.blobs].map(([name, content]) => `${name}: ${content}`).sort();
const uploads = () => storage.log.filter((line) => line.startsWith('PUT'));
const until = (check: () => void) => vi.waitFor(check, { interval: 10 });
/** Waits long enough to show that no further upload happens. */
const quiet = () => wait(3 * TIMES.latest);

test('uploads the files of the chat and its project, then their changes, and nothing twice', async () => {
  write({ 'Dolva/chats/c1/outputs/a.txt': 'a', 'house/plans/b.dwg': 'b', 'house/c': '' });
  write({ 'house/.DS_Store': 'x', 'house/thumbs.DB': 'x', 'house/~$b.docx': 'x', 'secret/key': 'x' });
  write({ 'house/Passwords.txt': 'x', 'house/.git/config': 'x' });
  if (hasLinks) {
    symlinkSync(join(home, 'secret'), join(project, 'link'));
    symlinkSync(join(home, 'secret/key'), join(project, 'key'));
  }
  track();
  const first = ['chat/outputs/a.txt: a', 'project/c: ', 'project/plans/b.dwg: b'];
  await until(() => expect(uploaded()).toEqual(first));

  storage.log.length = 0;
  write({ 'house/plans/b.dwg': 'b2' });
  await until(() => expect(uploaded()).toContain('project/plans/b.dwg: b2'));
  expect(storage.log).toEqual(['c1 on machine: plans/b.dwg', 'PUT project/plans/b.dwg']);

  renameSync(join(project, 'plans'), join(project, 'drawings'));
  await until(() => expect(uploaded()).toContain('project/drawings/b.dwg: b2'));
  await quiet();
  sync.stop();
  storage.log.length = 0;
  startSync();
  renameSync(join(project, 'drawings'), join(project, 'plans'));
  track();
  // Only the renamed file is uploaded again: its old path was removed from the manifest.
  await until(() => expect(storage.log).toEqual(['c1 on machine: plans/b.dwg', 'PUT project/plans/b.dwg']));
});

test('a large file is uploaded in blocks, and failed blocks are retried', async () => {
  const content = randomBytes(9 * 1024 * 1024);
  write({ 'house/model.ifc': content });
  let failures = 2;
  storage.refuseUpload = (_path, query) => (/blockid|list/.test(query) && failures-- > 0 ? 0 : undefined);
  track();
  await until(() => expect(storage.blobs.get('project/model.ifc')?.equals(content)).toBe(true));
  expect(uploads()).toHaveLength(2 + 2 + 1);
});

test('interrupted uploads continue when the connection is back', async () => {
  let isDown = true;
  storage.refuseUrls = () => (isDown ? 0 : undefined);
  storage.refuseUpload = (path) => (path.endsWith('b') && isDown ? 503 : undefined);
  write({ 'house/a': 'a', 'house/b': 'b' });
  track();
  await until(() => expect(complaints).toHaveBeenCalled());
  storage.refuseUrls = () => undefined;
  await until(() => expect(uploaded()).toEqual(['project/a: a']));
  isDown = false;
  await until(() => expect(uploaded()).toEqual(['project/a: a', 'project/b: b']));
  expect(uploads().filter((line) => line.endsWith('a'))).toHaveLength(1);
});

test('after a rejected token, uploads wait for a new one', async () => {
  storage.refuseUrls = (_files, token) => (token === 'token' ? 401 : undefined);
  write({ 'house/a': 'a' });
  track();
  await until(() => expect(storage.log).toHaveLength(1));
  backend.setAccessToken('token');
  await quiet();
  expect(storage.log).toHaveLength(1);
  backend.setAccessToken('fresh');
  await until(() => expect(uploaded()).toEqual(['project/a: a']));
});

test('nothing is uploaded after a sign-out, not even on behalf of the next user', async () => {
  write({ 'house/a': 'a', 'house/large': Buffer.alloc(9 * 1024 * 1024) });
  storage.refuseUpload = () => {
    backend.setAccessToken(null);
    return 503;
  };
  track();
  await until(() => expect(backend.currentAccessToken()).toBeNull());
  await quiet();
  storage.log.length = 0;
  track();
  backend.setAccessToken('somebody else');
  write({ 'house/b': 'b' });
  await quiet();
  expect(storage.log).toEqual([]);
  expect(storage.blobs.size).toBe(0);
});

test.each([
  // Columns: the service's response, whether files of other chats are still uploaded, and whether those of
  // the next user are.
  [[503, 'file_sync_disabled'], false, false],
  [403, false, true],
  [404, true, true],
] as const)('after the response %j, no more requests are sent', async (refusal, otherChats, nextUser) => {
  storage.refuseUrls = () => refusal as number | [number, string];
  write({ 'house/a': 'a' });
  track();
  await until(() => expect(storage.log).toHaveLength(1));
  write({ 'house/b': 'b' });
  await quiet();
  track();
  await quiet();
  expect(storage.log).toHaveLength(1);

  storage.refuseUrls = () => undefined;
  const expectUploads = async (count: number) => {
    if (count === 0) await quiet();
    await until(() => expect(storage.blobs.size).toBe(count));
  };
  track('c2');
  await expectUploads(otherChats ? 2 : 0);
  backend.setAccessToken(null);
  backend.setAccessToken('next');
  track('c3');
  await expectUploads(nextUser ? 2 : 0);
});

test('a refused group of files doesn’t block the next group', async () => {
  write(Object.fromEntries(Array.from({ length: 501 }, (_, index) => [`house/${index}`, ''])));
  storage.refuseUrls = (files) => (files === 500 ? 400 : undefined);
  track();
  await until(() => expect(storage.blobs.size).toBe(1));
});

test('tracks the folders until some time after the last run, then uploads the remaining changes', async () => {
  write({ 'house/a': 'a', 'Dolva/chats/c1/b': 'b' });
  track();
  await until(() => expect(storage.blobs.size).toBe(2));
  sync.runEnded({ chat_id: 'c1' });
  track();
  await quiet();
  write({ 'house/a': 'a2' });
  await until(() => expect(uploaded()).toContain('project/a: a2'));
  sync.runEnded({ chat_id: 'c1' });
  await wait(TIMES.linger - 10);
  write({ 'house/last': 'last' });
  await until(() => expect(uploaded()).toContain('project/last: last'));
  await quiet();
  write({ 'house/later': 'later' });
  await quiet();
  expect(storage.blobs.has('project/later')).toBe(false);
});

test.each(['.', '/', 'Dolva', 'link', 'data'])(
  'the project folder %s isn’t uploaded, because it contains the app’s own files',
  async (folder) => {
    write({ a: 'a', 'data/d': 'd', 'Dolva/chats/c1/b': 'b' });
    symlinkSync(home, join(home, 'link'));
    track('c1', resolve(home, folder));
    await until(() => expect(uploaded()).toEqual(['chat/b: b']));
    await quiet();
    expect(storage.log).toHaveLength(2);
  },
);

posixTest('a folder that was replaced by a link isn’t followed', async () => {
  write({ 'house/plans/a': 'a', 'secret/a': 'secret' });
  track();
  await until(() => expect(uploaded()).toEqual(['project/plans/a: a']));
  writeFileSync(join(project, 'plans/a'), 'new');
  rmSync(join(project, 'plans'), { recursive: true });
  symlinkSync(join(home, 'secret'), join(project, 'plans'));
  await quiet();
  // The new file's name and size were not sent either.
  expect(storage.log).toEqual(['c1 on machine: plans/a', 'PUT project/plans/a']);
});
