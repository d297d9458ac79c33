import { existsSync, mkdirSync, readdirSync, readFileSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { sha256Of } from '../../../node/sha256';
import { TestService } from '../../../service/testing/TestService';
import type { ScriptSync } from '../../../shared/protocol/rest';
import { expectMode } from '../../../shell/testing/systems';
import { createBackend } from '../../backend';
import { openAgent } from '../testing/openAgent';
import { temporaryFolder } from '../testing/temporaryFolder';
import { SkillsFolder } from './SkillsFolder';

const MINUTE = 60_000;
const entry = (path: string, text: string) => ({ path, sha256: sha256Of(Buffer.from(text)) });

function open(before: Readonly<Record<string, string>> = {}) {
  const root = join(temporaryFolder(), 'Dolva', '.skills');
  const write = (path: string, text = '') => {
    mkdirSync(join(root, path, '..'), { recursive: true });
    writeFileSync(join(root, path), text);
  };
  for (const [path, text] of Object.entries(before)) write(path, text);
  /** State of the scripted service, the requests it received, and conditions around the folder. */
  const world = {
    scripts: {} as Record<string, string>,
    sync: {} as Partial<ScriptSync>,
    asked: [] as string[],
    busy: false,
    retired: true,
    revit: false,
    now: Date.now(),
  };
  const folder = new SkillsFolder({
    root,
    server: {
      async files(_run, paths) {
        world.asked.push(...paths);
        const contentOf = (path: string) => Buffer.from(world.scripts[path] ?? '').toString('base64');
        return { files: paths.map((path) => ({ path, content_b64: contentOf(path) })) };
      },
      async sync(_run, paths) {
        world.asked.push(`sync ${paths}`);
        return world.sync;
      },
    },
    idleMs: 30 * MINUTE,
    isBusy: () => world.busy,
    onRootCreated: () => world.asked.push('created'),
    retirement: {
      done: () => world.retired,
      markDone: () => {
        world.retired = true;
      },
      keepRevitExtension: () => world.revit,
    },
    now: () => world.now,
  });
  const fetch = (scripts: Record<string, string>, version = '1') => {
    Object.assign(world.scripts, scripts);
    const entries = Object.entries(scripts).map(([path, text]) => entry(path, text));
    return folder.fetch('run', entries, version);
  };
  const read = (path: string) => readFileSync(join(root, path), 'utf8');
  const names = () => (existsSync(root) ? readdirSync(root).sort() : null);
  return { folder, world, fetch, write, read, names, root };
}

test('downloads scripts once, and notifies running scripts when files are replaced', async () => {
  const { fetch, world, read, names, root } = open();
  const scripts = { 'rhino/scripts/run.py': 'run', 'rhino/go.sh': 'go' };
  expect(await fetch(scripts)).toEqual({ downloaded: 2, files: 2 });
  expect(await fetch(scripts)).toEqual({ downloaded: 0, files: 2 });
  expect(world.asked).toEqual(['created', 'rhino/scripts/run.py', 'rhino/go.sh']);
  expectMode(root, 0o700);
  expectMode(join(root, 'rhino/go.sh'), 0o755);
  await fetch({ 'archicad/new.py': 'new' }, '2');
  expect(names()).toEqual(['.dolva-skills.json', 'archicad', 'rhino']);
  await fetch({ 'rhino/go.sh': 'go on' }, '2');
  expect(read('.scripts-version')).toBe('2\n');
  expect(JSON.parse(read('.dolva-skills.json'))).toEqual({
    version: 1,
    scripts_version: '1',
    files: Object.fromEntries(
      [
        entry('archicad/new.py', 'new'),
        entry('rhino/go.sh', 'go on'),
        entry('rhino/scripts/run.py', 'run'),
      ].map(({ path, sha256 }) => [path, sha256]),
    ),
  });
});

test('replaces nothing if the hash of one script is wrong', async () => {
  const { fetch, folder, world, read, names } = open();
  await fetch({ 'a/1.py': 'old' });
  world.scripts['a/2.py'] = 'good';
  const entries = [entry('a/2.py', 'good'), entry('a/1.py', 'new')];
  await expect(folder.fetch('run', entries, '1')).rejects.toThrow(
    'Hash mismatch for a/1.py; nothing was replaced. Call get_scripts again.',
  );
  expect([read('a/1.py'), names()]).toEqual(['old', ['.dolva-skills.json', 'a']]);
});

test.each<[files: unknown, message: string]>([
  [null, 'files must be an array'],
  [[{ path: 'a', sha256: 'A'.repeat(64) }], 'Invalid script entry: {"path":"a",'],
  [[entry('', '')], 'Invalid script entry: {"path":"",'],
  [[entry('/a', '')], 'Invalid script entry'],
  [[entry('a//b', '')], 'Invalid script entry'],
  [[entry('a/../../b', '')], 'Invalid script entry'],
  [[entry('a\\b', '')], 'Invalid script entry'],
  [[entry('C:/a', '')], 'Invalid script entry'],
])('refuses the entries %j', async (files, message) => {
  const { folder, names } = open();
  await expect(folder.fetch('run', files, '1')).rejects.toThrow(message);
  expect(names()).toBeNull();
});

test('updates the installed scripts', async () => {
  const { folder, fetch, world, read, names } = open();
  expect(await folder.sync('run', '1')).toEqual({ changed: false });
  await fetch({ 'a/1.py': 'one', 'b/deep/2.py': 'two' });
  world.asked = [];
  expect(await folder.sync('run', '1')).toEqual({ changed: false });
  expect(world.asked).toEqual([]);

  world.scripts['a/1.py'] = 'one more';
  world.sync = { files: [entry('a/1.py', 'one more')], removed: ['b/deep/2.py', '../outside'] };
  expect(await folder.sync('run', '2')).toEqual({ changed: true });
  expect([read('a/1.py'), read('.scripts-version')]).toEqual(['one more', '2\n']);
  expect(names()).toEqual(['.dolva-skills.json', '.scripts-version', 'a']);

  world.sync = {};
  expect(await folder.sync('run', '3')).toEqual({ changed: false, error: 'files must be an array' });
  await folder.tick();
  expect(names()).toEqual([]);
});

test('the folder is cleared when it is idle, but never while a script is running', async () => {
  const { folder, fetch, world, write, names, root } = open();
  await fetch({ 'a/1.py': 'one' });
  write('notes.txt');
  write('.leases/worker');
  const touch = (ageMs: number) => {
    utimesSync(join(root, '.leases/worker'), new Date(), new Date(world.now - ageMs));
  };
  world.now += 30 * MINUTE - 1;
  await folder.tick();
  expect(names()).not.toContain('.closing');
  world.now += 1;
  world.busy = true;
  await folder.tick();
  expect(names()).not.toContain('.closing');
  world.busy = false;
  touch(59_000);
  await folder.tick();
  expect(names()).toEqual(['.closing', '.dolva-skills.json', '.leases', 'a', 'notes.txt']);
  touch(60_000);
  await folder.tick();
  expect(names()).toEqual(['notes.txt']);

  await fetch({ 'a/1.py': 'one' });
  folder.clearForQuit();
  expect(names()).toEqual(['notes.txt']);
});

test('removes the library of earlier versions once, but keeps the extension that Revit loads', async () => {
  const { folder, world, names, write, root } = open({
    'old/a.py': '',
    'revit/b.py': '',
    'revit/extension/c.py': '',
  });
  Object.assign(world, { retired: false, revit: true });
  folder.start();
  await folder.tick();
  expect([names(), readdirSync(join(root, 'revit')), world.retired]).toEqual([
    ['revit'],
    ['extension'],
    false,
  ]);
  world.revit = false;
  folder.retryRetirement();
  await folder.tick();
  expect([names(), world.retired]).toEqual([[], true]);
  write('by hand.py');
  folder.signedOut();
  await folder.tick();
  expect(names()).toEqual(['by hand.py']);
  folder.stop();
});

test('downloads the agent’s scripts from the service', async () => {
  const service = await TestService.start();
  try {
    mkdirSync(join(service.folder, 'scripts', 'rhino'), { recursive: true });
    writeFileSync(join(service.folder, 'scripts', 'rhino', 'run.py'), 'print(1)');
    const session = await service.signIn();
    const page = await service.openChat(await service.createChat(session), session);
    page.ask('Hello!');
    const { run_id } = await page.next('run.started');

    const backend = createBackend(async () => `http://localhost:${service.port}/api/v1`);
    const { call, home } = openAgent({ backend });
    const use = (name: string, args: object) => call('function', { name, arguments: args }, { run_id });
    const files = [entry('rhino/run.py', 'print(1)')];
    expect(await use('fetch_skill_files', { files })).toMatchObject({
      error: { message: 'Not signed in, so scripts cannot be downloaded.' },
    });
    backend.setAccessToken(session.access_token);
    expect(await use('fetch_skill_files', { files, scripts_version: 1 })).toMatchObject({
      result: { output: { downloaded: 1, files: 1 } },
    });
    const script = join(home, 'Dolva', '.skills', 'rhino', 'run.py');
    expect(readFileSync(script, 'utf8')).toBe('print(1)');

    writeFileSync(join(service.folder, 'scripts', 'rhino', 'run.py'), 'print(2)');
    expect(await use('sync_skill_files', { scripts_version: 2 })).toMatchObject({
      result: { output: { changed: true } },
    });
    expect(readFileSync(script, 'utf8')).toBe('print(2)');
    expect(await use('fetch_skill_files', { files: [entry('../service.db', '')] })).toMatchObject({
      ok: false,
    });
    expect(await use('fetch_skill_files', { files: [entry('rhino/none.py', 'x')] })).toMatchObject({
      error: { message: 'Downloading scripts failed with HTTP 404.' },
    });
  } finally {
    service.end();
  }
});
