import { toast } from 'sonner';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { ModelIndexStatus, ProjectIndexOffer } from '../../../../shared/records/models';
import { type FakeDolva, fakeDolva } from '../../../dev/fakeDolva';
import { IndexStatusStore } from './IndexStatusStore';
import { indexProjectModels } from './indexProjectModels';
import { installPlugin } from './installPlugin';
import {
  currentModel,
  indexPercent,
  pluginNeedText,
  stalledMessage,
  stalledModels,
  timeLeft,
} from './progress';
import { queuedModel } from './testing/queuedModel';

describe('the progress', () => {
  test('adds up the known sizes of the models', () => {
    const models = [
      queuedModel({ state: 'ready', total: 10 }),
      queuedModel({ name: 'B', state: 'building', total: 10, done: 4, etaS: 150 }),
      queuedModel({ state: 'queued', etaS: 45 }),
    ];
    expect([indexPercent(models), timeLeft(models), currentModel(models)?.name]).toEqual([
      70,
      'about 3 minutes left',
      'B',
    ]);
    expect(indexPercent([queuedModel({})])).toBe(0);
  });

  test('no longer lists a failed model that the user has skipped', () => {
    const models = [queuedModel({ state: 'failed', skipped: true }), queuedModel({ state: 'failed' })];
    expect(stalledModels(models)).toEqual([models[1]]);
  });

  test.each([
    [[30, 45], 'less than a minute left'],
    [[89], 'about a minute left'],
    [[null], null],
  ])('formats %j as the remaining time', (seconds, text) => {
    expect(timeLeft(seconds.map((etaS) => queuedModel({ etaS })))).toBe(text);
  });

  test('says what a model is waiting for', () => {
    expect(stalledMessage(queuedModel({ state: 'waiting', app: 'revit' }))).toBe('Waiting for Revit');
    expect(stalledMessage(queuedModel({ state: 'failed', error: 'No room.' }))).toBe('No room.');
    const revit = { plugin: 'revit', files: ['/p/a.rvt'], installable: false };
    expect(pluginNeedText(revit)).toBe(
      'Revit runs on Windows only, so this model cannot be indexed on this computer.',
    );
  });
});

describe('the choice to index a project', () => {
  let fake: FakeDolva;
  let offer: ProjectIndexOffer | Promise<ProjectIndexOffer>;
  const statusOf = (projectId: string): ModelIndexStatus => ({
    projectId,
    folder: '',
    models: [],
    blocking: true,
    plugins: [],
  });
  beforeEach(() => {
    fake = fakeDolva({
      models: {
        indexOffer: async () => offer,
        startIndex: async (id) => statusOf(id),
        indexStatus: async (id) => statusOf(id),
        declineIndex: () => Promise.reject(new Error('no disk')),
      },
    });
    vi.stubGlobal('dolva', fake.api);
  });
  afterEach(() => {
    IndexStatusStore.getState().reset();
    vi.unstubAllGlobals();
  });
  const choice = () => IndexStatusStore.getState().choice.p;
  const asked = () => fake.calls.map(({ method }) => method);

  test.each([
    [{ indexing: false, declined: false, models: 3 }, 'ask'],
    [{ indexing: false, declined: false, models: 0 }, undefined],
    [{ indexing: false, declined: true, models: 3 }, 'skip'],
    [{ indexing: true, declined: false, models: 3 }, undefined],
  ])('follows the offer %j of the core', async (given, chosen) => {
    offer = given;
    await IndexStatusStore.getState().open('p', ['/p']);
    expect(choice()).toBe(chosen);
    expect(asked().includes('models.startIndex')).toBe(given.indexing);
  });

  test('the user can start after declining, and a late offer changes nothing', async () => {
    const { open, accept, decline } = IndexStatusStore.getState();
    decline('p');
    expect(choice()).toBe('skip');
    await accept('p', ['/p']);
    expect([choice(), IndexStatusStore.getState().byProject.p?.blocking]).toEqual(['start', true]);

    IndexStatusStore.getState().reset();
    let answer = (_offer: ProjectIndexOffer) => {};
    offer = new Promise((resolve) => {
      answer = resolve;
    });
    const opened = open('p', ['/p']);
    await accept('p', ['/p']);
    answer({ indexing: false, declined: true, models: 1 });
    await opened;
    expect(choice()).toBe('start');
  });

  test('the command to index a project includes models that the user has skipped', async () => {
    const models = [queuedModel({ path: '/p/a.pln', skipped: true }), queuedModel({ path: '/p/b.pln' })];
    const retryIndex = vi.fn(async () => statusOf('p'));
    const indexStatus = async () => ({ ...statusOf('p'), models });
    vi.stubGlobal('dolva', fakeDolva({ models: { indexStatus, retryIndex } }).api);
    await indexProjectModels('p');
    expect(retryIndex.mock.calls).toEqual([['p', '/p/a.pln']]);
  });

  test('the command to index a project says which models can’t be indexed on this computer', async () => {
    const plugins = [{ plugin: 'revit', files: ['/p/a.rvt'], installable: false }];
    const indexStatus = async () => ({ ...statusOf('p'), models: [queuedModel()], plugins });
    vi.stubGlobal('dolva', fakeDolva({ models: { indexStatus } }).api);
    await indexProjectModels('p');
    expect(toast.getToasts().at(-1)).toMatchObject({ description: expect.stringContaining('Windows only') });
  });

  test('only reads the status of a project without local folders', async () => {
    await IndexStatusStore.getState().open('p', []);
    expect(asked()).toEqual(['models.indexStatus']);
  });

  test('is updated by the core', () => {
    const { subscribeIndexStatus } = IndexStatusStore.getState();
    subscribeIndexStatus();
    fake.push('models.onIndexStatus', statusOf('q'));
    expect(IndexStatusStore.getState().byProject.q?.projectId).toBe('q');
  });
});

test('an installed plug-in shows what the user still has to do', async () => {
  const archicad = {
    enabled: true,
    installed: true,
    version: '',
    libraryPath: '',
    copies: [],
    skillsUpdated: false,
    error: null,
    loaded: [{ archicad: 27, port: 19723, version: '1.0.0', ok: false }],
    conflicts: [{ archicad: 27, path: '/a' }],
    tooNew: [],
  };
  const setArchicad = vi.fn(async () => archicad);
  vi.stubGlobal('dolva', fakeDolva({ plugins: { setArchicad } }).api);
  const [conflict] = (await installPlugin('archicad')).notices;
  expect(conflict).toMatch(/^Another Archicad plugin/);
  setArchicad.mockResolvedValue({ ...archicad, conflicts: [] });
  const notices = ['Restart Archicad: it loads the new Archicad plugin when it starts.'];
  expect(await installPlugin('archicad')).toEqual({ error: null, notices });
  expect(await installPlugin('revit')).toEqual({ error: 'Could not install the Revit plugin.', notices: [] });
  vi.unstubAllGlobals();
});
