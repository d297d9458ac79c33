import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { isRecord } from '../../../shared/isRecord';
import type { PrepareResult } from '../../../shared/records/models';
import { temporaryFolder } from '../../agent/testing/temporaryFolder';
import { type ArchicadInstance, createArchicadInstances } from '../instances';
import type { ArchicadJournal, JournalStatus } from '../journal/ArchicadJournal';
import { answerAsArchicad, answered, done, refused } from '../testing/answerAsArchicad';
import { testFacts } from '../testing/facts';
import { createArchicadModels } from './models';

const NO_SURFACES = {
  surfaces: [],
  libraries: [],
  converter: null,
  used: null,
  objects: [],
  faces: [],
};

/** Creates models for an Archicad that has the project open. Its responses are keyed by command name. */
async function open(answers: Record<string, object | (() => object)> = {}) {
  const home = temporaryFolder();
  const path = join(home, 'house.pln');
  writeFileSync(path, 'project');
  const saves: object[] = [];
  const port = await answerAsArchicad((command, parameters) => {
    // Only the check whether the add-on has a command comes without parameters.
    if (!isRecord(parameters)) return answers.available ?? answered({ available: true });
    const { ifcFilePath } = parameters;
    if (ifcFilePath) saves.push(parameters);
    const answer = answers[command];
    if (answer) return typeof answer === 'function' ? answer() : answer;
    if (ifcFilePath) writeFileSync(String(ifcFilePath), 'ISO-10303-21;');
    return done(command === 'GetProjectInfo' ? { projectPath: path } : {});
  });
  const facts = testFacts({ home });
  /** What the other parts of the link return. Tests can change it. */
  const state = {
    revision: null as string | null,
    isAgentBusy: false,
    problem: null as PrepareResult | null,
  };
  facts.agentWork.isBusy = async () => state.isAgentBusy;
  const surfaces = { readSurfaceSource: async () => NO_SURFACES, writeSurfaces: vi.fn(async () => {}) };
  const status = { tracking: true } as JournalStatus;
  const journal = { status: () => status, freshen: async () => {} } as ArchicadJournal;
  const instance = { port } as ArchicadInstance;
  const models = createArchicadModels(facts, {
    instances: createArchicadInstances(facts, [port]),
    opener: {
      ensureArchicadDocument: async () =>
        state.problem ? { ok: false, result: state.problem } : { ok: true, instance, opened: 'held' },
      waitForArchicadRun: async () => false,
    },
    journals: { runningJournal: () => (state.revision === null ? null : journal) },
    live: { revisionToModel: () => state.revision },
    surfaces,
  });
  const prepare = (force = false, signal = new AbortController().signal, ofAgent = false) =>
    models.prepareArchicadModel(path, () => {}, signal, force, ofAgent);
  return { path, prepare, answers, state, surfaces, saves };
}

test('the agent gets a new export unless the last one is known to be current', async () => {
  const { prepare, state, saves } = await open();
  const look = () => prepare(false, undefined, true);
  await look();
  // No page follows the project, so it is unknown whether it has changed.
  await look();
  state.revision = 's.1.a';
  await look();
  expect(saves).toHaveLength(3);
  expect(await look()).toMatchObject({ source: 'cache' });
  state.revision = 's.2.b';
  expect(await look()).toMatchObject({ source: 'converted' });
});

test('an export with its surfaces is reused for two minutes', async () => {
  const translators = [{ name: 'Exact' }, { name: 'General Translator' }];
  const { prepare, surfaces, saves } = await open({ GetIFCExportTranslators: done({ translators }) });
  const exported = await prepare();
  expect(exported).toMatchObject({ status: 'ready', source: 'converted', app: 'archicad' });
  expect(existsSync(exported.path)).toBe(true);
  expect(surfaces.writeSurfaces).toHaveBeenCalledWith(
    join(exported.path, '..'),
    NO_SURFACES,
    expect.anything(),
  );
  expect(await prepare()).toEqual({ ...exported, source: 'cache' });
  expect(await prepare(true)).toEqual(exported);
  const request = { method: 'save', ifcFilePath: exported.path, fileType: 'ifc' };
  const whole = { ...request, translatorName: 'General Translator', elementsToExport: 'EntireProject' };
  expect(saves).toEqual([whole, whole]);
});

test.each<[string, Readonly<Record<string, object>>, string, RegExp]>([
  ['without the plugin', { available: { succeeded: false } }, 'app_missing', /^The Archicad plugin is not/],
  [
    'without a licence',
    { IFCFileOperation: done({ error: { code: -2130312312, message: 'No save' } }) },
    'failed',
    /refused to save it \(No save\)/,
  ],
  ['that writes nothing', { IFCFileOperation: done({}) }, 'failed', /failed: Archicad did not write the IFC/],
  [
    'that fails',
    { IFCFileOperation: { succeeded: false, error: { message: 'Busy' } } },
    'failed',
    /^IFC export failed: Busy\./,
  ],
])('reports an Archicad %s', async (_case, answers, status, message) => {
  const { prepare } = await open(answers);
  expect(await prepare()).toMatchObject({ status, message: expect.stringMatching(message) });
});

test('a failed export keeps the last one', async () => {
  const { path, prepare, answers, state } = await open();
  const { path: file } = await prepare();
  answers.IFCFileOperation = done({});
  expect(await prepare(true)).toMatchObject({ message: expect.stringMatching(/did not write the IFC/) });
  answers.IFCFileOperation = () => {
    writeFileSync(file, 'ISO-1');
    return refused(1, 'Disk full');
  };
  expect(await prepare(true)).toMatchObject({ message: expect.stringMatching(/Disk full/) });
  expect(readFileSync(file, 'utf8')).toBe('ISO-10303-21;');

  // Files as they are left when the app ends during an export.
  renameSync(file, `${file}.last`);
  writeFileSync(file, 'ISO-1');
  state.problem = { status: 'failed', app: 'archicad', path };
  expect(await prepare()).toMatchObject({ status: 'ready', source: 'cache' });
  expect(readFileSync(file, 'utf8')).toBe('ISO-10303-21;');
});

test('an export reports the revision at which it began, also from the cache', async () => {
  const { prepare, state, surfaces } = await open();
  state.revision = 's.1.a';
  surfaces.readSurfaceSource = async () => {
    state.revision = 's.2.b';
    return NO_SURFACES;
  };
  expect(await prepare()).toMatchObject({ source: 'converted', revision: 's.1.a' });
  expect(await prepare()).toMatchObject({ source: 'cache', revision: 's.1.a' });
  expect(await prepare(true)).toMatchObject({ revision: 's.2.b' });
});

test('the next request gets the result of a cancelled export', async () => {
  const { prepare, surfaces, saves } = await open();
  const cancel = new AbortController();
  surfaces.readSurfaceSource = async () => {
    cancel.abort();
    return NO_SURFACES;
  };
  const cancelled = prepare(false, cancel.signal);
  expect(await prepare()).toMatchObject({ status: 'ready', source: 'cache' });
  await cancelled;
  expect(saves).toHaveLength(1);
  expect(surfaces.writeSurfaces).toHaveBeenCalledOnce();
});

test('the last export is shown if Archicad is unavailable, but not while the agent works in it', async () => {
  const { path, prepare, state } = await open();
  await prepare();
  state.isAgentBusy = true;
  expect(await prepare(true)).toMatchObject({ status: 'busy' });
  state.problem = { status: 'failed', app: 'archicad', message: 'Archicad is not installed.', path };
  const warning = 'Showing the last 3D export from Archicad. Archicad is not installed.';
  expect(await prepare(true)).toMatchObject({ status: 'ready', source: 'cache', warning });
  expect(await prepare(true, AbortSignal.abort())).toMatchObject({ message: 'Cancelled.' });
});
