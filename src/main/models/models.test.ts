import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join, relative } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Owner } from '../../shared/lifecycle';
import type { SavedPicture } from '../../shared/records/models';
import { temporaryFolder } from '../agent/testing/temporaryFolder';
import { createWorkspaces } from '../agent/workspace';
import type { Archicad } from '../archicad/archicad';
import { noArchicad } from '../archicad/testing/noArchicad';
import { openPage } from '../handlers/testing/openPage';
import type { ProcessResult, RunProcessOptions } from '../os/process';
import { createRevit } from '../revit/revit';
import { testFacts as revitFacts } from '../revit/testing/facts';
import { createRhino } from '../rhino/rhino';
import { testFacts as rhinoFacts } from '../rhino/testing/facts';
import { createModels } from './models';
import { tidyModelsFolder } from './tidyModelsFolder';

const MIB = 1024 * 1024;
const ended: ProcessResult = { stdout: '', stderr: '', exit_code: 0, timed_out: false, pid: 1 };

let owner: Owner;
beforeEach(() => {
  owner = new Owner('app');
});
afterEach(() => owner.end());

/**
 * Creates models in a new home folder with a simulated Blender. `blender` gets the path of the GLB file to
 * write.
 */
function open(
  blender: (
    output: string,
    options: RunProcessOptions,
  ) => Partial<ProcessResult> | Promise<object> = () => ({}),
  archicad: Partial<Archicad> = {},
) {
  const home = temporaryFolder();
  const write = (name: string, content = '') => {
    writeFileSync(join(home, name), content);
    return join(home, name);
  };
  const runProcess = vi.fn(async (options: RunProcessOptions) => ({
    ...ended,
    ...(await blender(String(options.args?.at(-2)), options)),
  }));
  const models = createModels({
    home,
    owner,
    platform: 'linux',
    env: { DOLVA_BLENDER: write('blender') },
    runProcess,
    workspaces: createWorkspaces(home),
    archicad: { ...noArchicad(), ...archicad },
    revit: createRevit(revitFacts({ home })),
    rhino: createRhino(rhinoFacts({ home })),
  });
  const messages: string[] = [];
  const prepare = (path: string) => models.prepare(path, (message) => messages.push(message), {});
  return { home, write, models, prepare, messages, runProcess };
}

test.each([
  ['~/house.IFC', { status: 'ready', source: 'original', app: 'none', path: join('HOME', 'house.IFC') }],
  ['~/gone.rvt', { status: 'failed', app: 'revit', message: 'The file is not on this machine: ~/gone.rvt' }],
  ['house.IFC', { status: 'failed', message: 'The file is not on this machine: house.IFC' }],
  ['~/house.ifczip', { status: 'unsupported', message: expect.stringMatching(/^Zipped IFC/) }],
  ['~/house.pla', { status: 'unsupported', app: 'none', message: 'No viewer for .pla files.' }],
])('%s', async (path, expected) => {
  const { home, write, prepare } = open();
  for (const name of ['house.IFC', 'house.ifczip', 'house.pla']) write(name);
  const result = await prepare(path);
  expect({ ...result, path: result.path.replace(home, 'HOME') }).toMatchObject(expected);
});

test('a Blender file is converted once after each save, and only the latest model is kept', async () => {
  const { home, write, prepare, messages, runProcess } = open((output, { onData }) => {
    onData?.('stdout', `${'x'.repeat(121)}\n`);
    writeFileSync(output, 'glTF');
    return {};
  });
  const path = write('house.blend');
  const converted = await prepare('~/house.blend');
  expect(converted).toMatchObject({ status: 'ready', source: 'converted', app: 'blender' });
  expect(messages).toEqual(['Opening the file in Blender…', `${'x'.repeat(117)}…`]);
  expect(await prepare(path)).toEqual({ ...converted, source: 'cache' });
  expect(runProcess).toHaveBeenCalledTimes(1);

  write('house.blend', 'changed');
  expect(await prepare(path)).toMatchObject({ source: 'converted' });
  expect(readdirSync(join(home, 'Dolva', 'models'))).toHaveLength(1);
});

test('a file that is saved during its conversion is converted again afterwards', async () => {
  const ends: (() => void)[] = [];
  const { write, models, prepare } = open(async (output) => {
    await new Promise<void>((resolve) => ends.push(resolve));
    writeFileSync(output, `glTF ${ends.length}`);
    return {};
  });
  const path = write('house.blend');
  const first = prepare(path);
  await vi.waitFor(() => expect(ends).toHaveLength(1));
  write('house.blend', 'changed');
  // The window that asked first no longer waits.
  models.cancel(path);
  const second = prepare(path);
  ends[0]?.();
  await first;
  await vi.waitFor(() => expect(ends).toHaveLength(2));
  ends[1]?.();
  expect(readFileSync((await second).path, 'utf8')).toBe('glTF 2');
  expect(await prepare(path)).toMatchObject({ source: 'cache' });
});

test('the start removes half-written files', async () => {
  const home = temporaryFolder();
  const put = (path: string) => {
    const file = join(home, 'Dolva/models', path);
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, '');
    return file;
  };
  const half = '.3f0c2c5e-7f0e-4b57-9d51-0f6f3c5a1b2d.tmp';
  const gone = put(`rhino-a/patches/${half}`);
  const kept = put('b/notes.tmp');
  const startedAt = new Date(Date.now() + 1000);
  const late = put(`b/${half}`);
  utimesSync(late, startedAt, startedAt);
  await tidyModelsFolder(home, startedAt);
  expect([gone, kept, late].map((path) => existsSync(path))).toEqual([false, true, true]);
});

test.each<[string, Partial<ProcessResult>, number | null, RegExp, boolean]>([
  [
    'too heavy',
    { exit_code: 4, stdout: '[dolva] too-heavy 25400000\n' },
    null,
    /about 25 million triangles/,
    false,
  ],
  ['too large', {}, 512 * MIB + 1, /is 512 MB, more than the viewer can open/, false],
  ['late', { exit_code: 124, timed_out: true }, 1, /within 10 minutes/, true],
  ['refused', { exit_code: 1, stderr: 'a\nb\n\nc\nd\n' }, null, /export this file: b · c · d$/, true],
  ['silent', { exit_code: 11 }, null, /export this file: exit code 11$/, true],
  ['broken off', { exit_code: 1, stderr: 'No disk' }, 1, /export this file: No disk$/, true],
])('an export that is %s is reported and not kept', async (_case, end, size, message, keepsFolder) => {
  let folder = '';
  const { write, prepare, runProcess } = open((output) => {
    folder = join(output, '..');
    if (size !== null) {
      writeFileSync(output, '');
      truncateSync(output, size);
    }
    return end;
  });
  const path = write('house.blend');
  expect(await prepare(path)).toMatchObject({ status: 'failed', message: expect.stringMatching(message) });
  expect(existsSync(folder)).toBe(keepsFolder);
  await prepare(path);
  expect(runProcess).toHaveBeenCalledTimes(2);
});

test('the unfinished file of an export does not count as the result of the next one', async () => {
  const ends: Partial<ProcessResult>[] = [{ timed_out: true }, { exit_code: 1, stderr: 'No disk' }];
  const { write, prepare } = open((output) => {
    if (ends.length === 2) writeFileSync(output, 'gl');
    return ends.shift() ?? {};
  });
  const path = write('house.blend');
  await prepare(path);
  expect(await prepare(path)).toMatchObject({ message: 'Blender could not export this file: No disk' });
});

test('requests for the same file share a conversion, even after it was cancelled', async () => {
  let end = (_result: Partial<ProcessResult>) => {};
  const { write, models, prepare, runProcess } = open(
    () =>
      new Promise((resolve) => {
        end = resolve;
      }),
  );
  const path = write('house.blend');
  const first = prepare(path);
  const second = prepare(path);
  models.cancel('~/house.blend');
  const third = prepare(path);
  await vi.waitFor(() => expect(runProcess).toHaveBeenCalled());
  end({ stderr: 'No disk' });
  const results = await Promise.all([first, second, third]);
  expect(new Set(results.map(({ message }) => message))).toEqual(
    new Set(['Blender could not export this file: No disk']),
  );
  expect(runProcess).toHaveBeenCalledTimes(1);
});

test('the agent gets a model while the user waits for its run to end', async () => {
  let endRun = () => {};
  const run = new Promise<void>((resolve) => {
    endRun = resolve;
  });
  const { write, models, prepare } = open(undefined, {
    async prepareArchicadModel(path, _progress, _signal, _force, ofAgent) {
      if (!ofAgent) await run;
      return { status: 'ready', app: 'archicad', path };
    },
  });
  const path = write('House.pln');
  const user = prepare(path);
  expect(await models.prepare(path, () => {}, { ofAgent: true })).toMatchObject({ status: 'ready' });
  endRun();
  expect(await user).toMatchObject({ status: 'ready' });
});

test('captures are saved in their chat, and renders in the project under a free name', async () => {
  const { home, models } = open();
  const bytes = Uint8Array.of(1, 2, 3);
  const capture = (name: string) => models.saveCapture({ chatId: 'c1', name, bytes });
  const captures = join(home, 'Dolva/chats/c1/intermediate/captures');
  const path = join(captures, 'House-model-3d-10-15.png');
  expect(await capture('House model/3d 10:15.png')).toEqual({ path, size: 3 });
  expect((await capture('§§')).path).toBe(join(captures, 'capture.png'));

  const render = (folder: string) => models.saveRender({ folder, name: '../View.PNG', bytes });
  const closed = join(home, 'closed');
  mkdirSync(closed);
  // Prevents the folder for renders in this project.
  writeFileSync(join(closed, 'renders'), '');
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const folders = ['~', '~', home, 'gone', closed];
  const paths: SavedPicture[] = [];
  for (const folder of folders) paths.push(await render(folder));
  expect(paths.map((saved) => relative(home, saved.path))).toEqual([
    join('renders', 'View.png'),
    join('renders', 'View-2.png'),
    join('renders', 'View-3.png'),
    join('Dolva', 'renders', 'View.png'),
    join('Dolva', 'renders', 'View-2.png'),
  ]);
});

test('plans are prepared by the program of the file', async () => {
  const home = temporaryFolder();
  const calls: string[] = [];
  const archicad = noArchicad();
  const revit = createRevit(revitFacts({ home }));
  const ready = { status: 'ready', app: '', path: '' } as const;
  const models = createModels({
    home,
    owner,
    platform: 'linux',
    env: {},
    runProcess: async () => ended,
    workspaces: createWorkspaces(home),
    rhino: createRhino(rhinoFacts({ home })),
    revit: {
      ...revit,
      async prepareRevitPlan() {
        calls.push('revit');
        return ready;
      },
    },
    archicad: {
      ...archicad,
      async prepareArchicadPlan(_path, progress) {
        calls.push('archicad');
        progress('Half way');
        return ready;
      },
    },
  });
  const page = openPage({ models });
  const prepare = (path: string) => page.request('dolva:models:prepare-plan', path);
  expect(await prepare('model.3DM')).toMatchObject({ status: 'unsupported', app: 'rhino' });
  for (const name of ['a.rvt', 'a.pln']) writeFileSync(join(home, name), '');
  await prepare(' ~/a.rvt ');
  await prepare('~/a.pln');
  expect(await prepare('~/gone.pln')).toMatchObject({
    status: 'failed',
    app: 'archicad',
    message: 'The file is not on this machine: ~/gone.pln',
  });
  expect(calls).toEqual(['revit', 'archicad']);
  expect(page.pushed).toEqual([['MODELS_PREPARE_PROGRESS', { path: '~/a.pln', message: 'Half way' }]]);
});
