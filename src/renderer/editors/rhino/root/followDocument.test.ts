import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { RhinoLayer, RhinoPackageAnswer } from '../../../../shared/cad/rhino/document';
import type { Rhino3DPatchResult, RhinoLiveState } from '../../../../shared/cad/rhino/link';
import type { PrepareResult } from '../../../../shared/records/models';
import { pathKey } from '../../../app/folders/pathKey';
import { EditorTabsStore } from '../../../app/tabs/EditorTabsStore';
import { type FakeDolva, fakeDolva } from '../../../dev/fakeDolva';
import { glbOf } from '../../../models/loading/gltf/testing/glbOf';
import type { RhinoDocStore } from '../editorTypes';
import { SnapFinder } from '../snaps/RhinoSnapFinder';
import { createRhinoDocStore } from '../store/createRhinoDocStore';
import {
  PATH,
  rhinoCatalog,
  rhinoLayer,
  rhinoLive,
  rhinoObject,
  rhinoPackage,
  rhinoPatch,
} from '../testing/records';
import { type FollowedDocument, followDocument } from './followDocument';

/** Waits up to 10 seconds, because the machine may be busy. */
const soon = (assertion: () => void) => vi.waitFor(assertion, 10_000);

let page: FakeDolva;
let store: RhinoDocStore;
let followed: FollowedDocument;
let watched: RhinoLiveState;
let read: () => Promise<RhinoPackageAnswer>;
let prepare: () => Promise<PrepareResult>;
let cancel: () => void;
let change: Rhino3DPatchResult;

const file = () =>
  Promise.resolve({ status: 'ready', package: rhinoPackage('file', [rhinoObject('a')]) } as const);
const live = (counter: number) =>
  Promise.resolve({ status: 'ready', package: rhinoPackage('live', [rhinoObject('a')], counter) } as const);
const asked = (method: string) => page.calls.filter((call) => call.method === method);
const phase = () => followed.load.getState().state.phase;
const drawn = () => followed.drawn()?.layered.elements.map(({ id }) => id);
const lines = () => store.getState().history.map(({ text }) => text);

beforeEach(() => {
  [watched, read, change] = [rhinoLive({ state: 'offline' }), file, { status: 'none' }];
  const revision = () => (read === file ? null : 'one.1');
  prepare = async () => ({ status: 'ready', app: 'rhino', path: '/cache/a.glb', revision: revision() });
  cancel = () => {};
  page = fakeDolva({
    rhino: { read: () => read() },
    models: {
      prepare: () => prepare(),
      cancelPrepare: async () => cancel(),
      watchRhino: async () => watched,
      unwatchRhino: async () => {},
      patchRhino3D: async () => change,
    },
    fs: {
      stat: async () => ({ exists: true, kind: 'file', size: 1, ext: '', name: '', mime: null, mtimeMs: 0 }),
      readFileBuffer: async (path) => {
        if (path.includes('locked')) throw new Error('The file is in use');
        return glbOf(
          path
            .slice('/cache/'.length, -4)
            .split('+')
            .map((id) => ({ name: id, extras: { id }, mesh: 0 })),
          undefined,
          { origin: [path.includes('far') ? 300_000 : 0, 0, 0] },
        );
      },
    },
  });
  globalThis.dolva = page.api;
  store = createRhinoDocStore(PATH);
});
afterEach(() => followed.end());

async function follow(): Promise<void> {
  followed = followDocument(store, new SnapFinder(async () => []), () => {});
  await soon(() => expect(phase()).toBe('ready'));
}

test('a document is read again when Rhino opens it, and when Rhino closes it without saving', async () => {
  await follow();
  const loads = () => asked('models.prepare').map(({ args }) => args[1]);
  expect(loads()).toEqual([undefined]);
  read = () => live(1);
  page.push('models.onRhinoLive', rhinoLive());
  page.push('models.onRhinoLive', rhinoLive({ counter: 2, modified: true }));
  await soon(() => expect(phase()).toBe('ready'));
  expect(loads()).toEqual([undefined, undefined]);
  expect(store.getState().tier).toBe('live');

  page.push('models.onRhinoLive', rhinoLive({ state: 'offline', busy: true, savedTo: 'one.0' }));
  page.push('models.onRhinoLive', rhinoLive());
  expect(loads()).toHaveLength(2);

  read = file;
  page.push('models.onRhinoLive', rhinoLive({ state: 'offline', savedTo: 'one.0' }));
  expect(store.getState().tier).toBe('file');
  await soon(() => expect(loads()).toHaveLength(3));
  page.push('models.onRhinoLive', { ...rhinoLive(), path: '/Other.3dm' });
  await soon(() => expect(phase()).toBe('ready'));
  expect(loads()).toHaveLength(3);
});

test('Rhino can open a document while its file is still being prepared', async () => {
  const saved = prepare;
  prepare = () =>
    new Promise((resolve) => {
      cancel = () => resolve({ status: 'failed', app: 'rhino', path: PATH, message: 'Cancelled.' });
    });
  followed = followDocument(store, new SnapFinder(async () => []), () => {});
  await soon(() => expect(asked('models.prepare')).toHaveLength(1));
  page.push('models.onRhinoLive', rhinoLive());
  // All callers share one preparation, so the pending one must be cancelled first.
  expect(asked('models.cancelPrepare')).toHaveLength(1);
  prepare = saved;
  await soon(() => expect(phase()).toBe('ready'));
});

test('a file that could not be read is read again when it has changed', async () => {
  read = async () => ({ status: 'failed', message: 'Not a readable Rhino file.' });
  await follow();
  expect(store.getState().error).toBe('Not a readable Rhino file.');
  read = file;
  EditorTabsStore.setState({ fileVersion: { [pathKey(PATH)]: 1 } });
  await soon(() => expect(store.getState()).toMatchObject({ error: null, tier: 'file' }));
  await soon(() => expect(phase()).toBe('ready'));
});

test('changes that arrive while a document is being read are applied afterwards, to the records and in 3D', async () => {
  watched = rhinoLive();
  read = async () => {
    const changed = rhinoObject('a', { name: 'Moved' });
    page.push(
      'models.onRhinoPatch',
      rhinoPatch({ reach: { from: 'one.2', to: 'one.3' }, objects: [changed] }),
    );
    page.push(
      'models.onRhinoPatch',
      rhinoPatch({ reach: { from: 'one.4', to: 'one.5' }, objects: [rhinoObject('b')], has3d: true }),
    );
    await new Promise((wait) => setTimeout(wait, 150));
    // No 3D patch may be requested before the model has been read.
    expect(asked('models.patchRhino3D')).toEqual([]);
    return live(4);
  };
  change = {
    status: 'ready',
    path: '/cache/b.glb',
    ids: ['b'],
    empty: [],
    removed: ['a'],
    revision: null,
    seq: 1,
  };
  await follow();
  expect([...store.getState().objects.values()].map(({ id, name }) => id + name)).toEqual(['a', 'b']);
  await soon(() => expect(drawn()).toEqual(['b']));
});

test.each([
  ['has another origin, because another window had the model exported', '/cache/far.glb'],
  ['can’t be read', '/cache/locked.glb'],
])('the 3D model is loaded again after a patch that %s', async (_why, path) => {
  watched = rhinoLive();
  read = () => live(1);
  await follow();
  change = { status: 'ready', path, ids: ['far'], empty: [], removed: [], revision: null, seq: 1 };
  prepare = async () => ({ status: 'ready', app: 'rhino', path: '/cache/a+far.glb', revision: 'one.1' });
  page.push('models.onRhinoPatch', rhinoPatch({ has3d: true }));
  await soon(() => expect(drawn()).toEqual(['a', 'far']));
  expect(followed.drawn()?.frame.origin).toEqual([300_000, 0, 0]);
  expect(asked('models.prepare').map(({ args }) => args[1])).toEqual([undefined, undefined]);
});

test('the 3D view also follows changes that never pause', async () => {
  watched = rhinoLive();
  read = () => live(1);
  await follow();
  const changes = setInterval(() => page.push('models.onRhinoPatch', rhinoPatch({ has3d: true })), 50);
  try {
    await soon(() => expect(asked('models.patchRhino3D').length).toBeGreaterThan(1));
  } finally {
    clearInterval(changes);
  }
});

test('the 3D model is loaded again after a layer has given its objects another colour', async () => {
  watched = rhinoLive();
  read = () => live(1);
  await follow();
  const loads = () => asked('models.prepare').length;
  const setWalls = (counter: number, walls: Partial<RhinoLayer>) =>
    page.push(
      'models.onRhinoPatch',
      rhinoPatch({
        reach: { from: `one.${counter - 1}`, to: `one.${counter}` },
        catalog: rhinoCatalog({
          layers: [rhinoLayer('walls', walls), rhinoLayer('new', { color: [9, 9, 9] })],
        }),
      }),
    );
  setWalls(2, { locked: true });
  expect(loads()).toBe(1);
  prepare = async () => ({ status: 'ready', app: 'rhino', path: '/cache/a.glb', revision: 'one.3' });
  setWalls(3, { color: [255, 0, 0] });
  await soon(() => expect(loads()).toBe(2));
  expect(phase()).toBe('ready');
  expect(store.getState().objects.get('a')?.color).toEqual([255, 0, 0]);
});

test('the history shows the changes of others, and why the 3D view is not up to date', async () => {
  watched = rhinoLive();
  read = () => live(1);
  await follow();
  const event = { path: PATH, kind: 'change', label: null, ids: [], revision: null } as const;
  page.push('models.onRhinoEvent', { ...event, source: 'editor', count: 1 });
  page.push('models.onRhinoEvent', { ...event, source: 'agent', count: 300 });
  page.push('models.onRhinoEvent', { ...event, source: 'rhino', count: 1 });
  page.push('models.onRhinoEvent', { ...event, source: 'rhino', count: 0, label: 'Layer' });
  const output = Array.from({ length: 8 }, (_, line) => `${line}`);
  page.push('models.onRhinoCommandFinished', { path: PATH, key: 'k', ok: true, output });
  change = { status: 'failed', message: 'Rhino wrote no file.' };
  page.push('models.onRhinoPatch', rhinoPatch({ has3d: true }));
  await soon(() => expect(lines()).toHaveLength(10));
  expect(lines()).toEqual([
    'Dolva changed 300 objects',
    'Rhino changed 1 object',
    'Rhino changed the document (Layer)',
    '2',
    '3',
    '4',
    '5',
    '6',
    '7',
    'The 3D view did not update: Rhino wrote no file.',
  ]);
  expect(drawn()).toEqual(['a']);
});
