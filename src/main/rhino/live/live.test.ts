import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import type { RhinoLiveState, RhinoPatch } from '../../../shared/cad/rhino/link';
import { ScriptedPage, ScriptedShell } from '../../../shell/scripted/ScriptedShell';
import { createDocumentPages } from '../../cad/live/DocumentPages';
import { requestPort } from '../../cad/requests/portRequest';
import { onTestEnd } from '../../cad/testing/onTestEnd';
import { openRhino } from '../simulated/openRhino';
import { createRhinoLive } from './live';

async function begin() {
  const noteModelChanged = vi.fn();
  const open = await openRhino({ noteModelChanged });
  const { facts, bridge, journals } = open;
  const models = { noteRhino3DViewer: vi.fn(), noteRhino3DChanges: vi.fn() };
  const live = createRhinoLive(facts, { bridge, journals, models, pages: createDocumentPages() });
  onTestEnd(live.stopAllRhinoLiveLinks);
  const shell = new ScriptedShell();
  return { ...open, models, live, noteModelChanged, openPage: () => new ScriptedPage(1, shell) };
}

const pushedTo = (page: ScriptedPage, channel: string) =>
  page.pushed.filter(([key]) => key === `MODELS_RHINO_${channel}`).map(([, record]) => record);

test('all pages learn what changed in Rhino, and who changed it', async () => {
  const { rhino, live, path, journals, models, noteModelChanged, openPage } = await begin();
  const first = openPage();
  const second = openPage();
  const { session, serial } = rhino.document;
  expect(await live.watchRhinoDocument(path, first)).toMatchObject({
    path,
    state: 'live',
    message: 'Following Rhino',
    port: rhino.port,
    serial,
    session,
    counter: 0,
  });
  expect(await live.watchRhinoDocument(`${path}/`, second)).toMatchObject({ path: `${path}/` });
  // If the state were also pushed, a viewer would reload a document that it is just loading.
  expect([first, second].flatMap((page) => pushedTo(page, 'LIVE'))).toEqual([]);

  const moved = rhino.idOf('C-01');
  const gone = rhino.idOf('C-02');
  rhino.act('move', { ids: [moved], by: [1, 0] });
  rhino.act('delete', { ids: [gone] });
  rhino.act('layer', { name: 'Roofs', visible: false });
  const { revision } = rhino.document;
  // On a slow machine the changes may arrive in several patches.
  const patches = () => pushedTo(second, 'PATCH') as readonly RhinoPatch[];
  await expect
    .poll(() => ({
      ids: patches().flatMap(({ objects }) => objects.map(({ id }) => id)),
      removed: patches().flatMap(({ removed }) => removed),
      layers: patches().some(({ catalog }) => catalog?.layers.some(({ visible }) => !visible)),
    }))
    .toEqual({ ids: [moved], removed: [gone], layers: true });
  expect(patches().at(-1)).toMatchObject({ path: `${path}/`, reach: { to: `${session}.3` } });
  expect(patches()[0]).toMatchObject({ has3d: true });
  expect(models.noteRhino3DChanges).toHaveBeenCalledWith(path, [moved], expect.any(Array));
  expect(noteModelChanged).toHaveBeenCalledWith(path, 'rhino');
  expect(live.rhinoEditExpectation(path)).toEqual({ session, counter: 3 });
  expect(pushedTo(first, 'EVENT')).toMatchObject([
    { path, kind: 'change', source: 'rhino', label: 'Move', ids: [moved] },
    { ids: [gone] },
    { ids: [] },
  ]);

  await rhino.act('save');
  rhino.act('select', { ids: [moved] });
  rhino.act('type', { script: 'SelNone' });
  await expect.poll(() => pushedTo(first, 'COMMAND_FINISHED')).toMatchObject([{ path, ok: true }]);
  expect(pushedTo(first, 'SELECTION')).toMatchObject([{ ids: [moved], truncated: false }, { ids: [] }]);
  expect(pushedTo(first, 'COMMAND')).toMatchObject([
    { command: { active: true, name: 'SelNone' } },
    { command: { active: false } },
  ]);
  expect(pushedTo(first, 'LIVE').at(-1)).toMatchObject({ modified: false });
  await expect
    .poll(() => journals.readRhinoJournal(path))
    .toMatchObject([
      { source: 'rhino', kind: 'doc-changed', ids: [moved], result: 'observed', label: 'Move' },
      { kind: 'doc-changed' },
      { kind: 'doc-changed' },
      { kind: 'saved', revision_after: revision },
    ]);
});

test('a burst of edits is read at once, with changes that no event reported', async () => {
  const { rhino, live, path, sent, openPage } = await begin();
  const page = openPage();
  await live.watchRhinoDocument(path, page);
  const [first, second] = ['C-01', 'C-02'].map((name) => rhino.idOf(name));
  rhino.act('move', { ids: [first], by: [1, 0] });
  await expect.poll(() => pushedTo(page, 'PATCH')).toHaveLength(1);

  // Rhino sends no event for this change.
  rhino.document.undo('rhino');
  rhino.act('move', { ids: [second], by: [1, 0] });
  await expect.poll(() => pushedTo(page, 'PATCH')).toHaveLength(2);
  expect(pushedTo(page, 'PATCH')[1]).toMatchObject({
    objects: [{ id: second }, { id: first }],
    reach: { to: `${rhino.document.session}.3` },
  });
  expect(sent('changes')).toHaveLength(1);

  rhino.document.undo('rhino');
  // Rhino no longer has the history of these changes.
  rhino.document.sets = [];
  rhino.act('move', { ids: [second], by: [1, 0] });
  const patchedTo = `${rhino.document.session}.5`;
  await expect.poll(() => pushedTo(page, 'LIVE').at(-1)).toMatchObject({ patchedTo });
  expect(pushedTo(page, 'PATCH')).toHaveLength(2);
});

test('while Rhino shows a dialog, edits wait and the document stays live', async () => {
  const { rhino, live, path, openPage } = await begin();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const page = openPage();
  await live.watchRhinoDocument(path, page);
  rhino.act('move', { ids: ['C-01'], by: [1, 0] });
  rhino.act('dialog', { title: 'Options' });
  await expect.poll(() => pushedTo(page, 'COMMAND')).toMatchObject([{ command: { dialog: true } }]);
  expect(await live.watchRhinoDocument(path, openPage())).toMatchObject({ state: 'live' });
  expect(pushedTo(page, 'PATCH')).toEqual([]);
  const problem = () => (pushedTo(page, 'LIVE').at(-1) as RhinoLiveState).planProblem;
  await expect.poll(problem).toMatch(/^Rhino is busy/);
  rhino.act('dialog', { title: null });
  await expect.poll(() => pushedTo(page, 'PATCH')).toMatchObject([{ has3d: true }]);
  expect(problem()).toBeNull();
});

test('reports why a document cannot be followed, and finds it again after it is reopened', async () => {
  const { rhino, live, home, path, openPage } = await begin();
  const page = openPage();
  const where = (message: RegExp) => ({ state: 'offline', message: expect.stringMatching(message) });
  expect(await live.watchRhinoDocument(join(home, 'Barn.3dm'), openPage())).toMatchObject(where(/^Not open/));
  rhino.act('plugin', { protocol: 2 });
  expect(await live.watchRhinoDocument(path, page)).toMatchObject({
    ...where(/^Restart Rhino/),
    outdated: true,
  });
  rhino.act('plugin', { protocol: 1 });
  await live.watchRhinoDocument(path, page);
  expect(pushedTo(page, 'LIVE').at(-1)).toMatchObject({ state: 'live', outdated: false });

  rhino.act('close');
  await expect.poll(() => pushedTo(page, 'LIVE').at(-1)).toMatchObject(where(/^Not open/));
  expect(pushedTo(page, 'EVENT')).toMatchObject([{ kind: 'closed', revision: null }]);
  await rhino.act('open', { path });
  const { session } = rhino.document;
  await expect.poll(() => pushedTo(page, 'LIVE').at(-1)).toMatchObject({ state: 'live', session });

  // The document is closed and opened again between two checks.
  rhino.rhino.documents = [];
  await rhino.act('open', { path });
  await live.watchRhinoDocument(path, page);
  expect(pushedTo(page, 'LIVE').at(-1)).toMatchObject({ patchedTo: `${rhino.document.session}.0` });
  await rhino.stop();
  expect(await live.watchRhinoDocument(path, page)).toMatchObject(where(/^Rhino is not running/));
});

test('events of other documents are ignored', async () => {
  const { live, path, sent, rhino, openPage } = await begin();
  const page = openPage();
  await live.watchRhinoDocument(path, page);
  const listener = Object(sent('events/subscribe')[0]?.parameters);
  const { port, path: address } = listener as { readonly port: number; readonly path: string };
  const post = (document: number | undefined) => {
    const body = { type: 'selection', document, ids: ['a'], seq: 1 };
    return requestPort(port, { path: address, body, timeoutMs: 5000 });
  };
  await post(rhino.document.serial + 1);
  expect(pushedTo(page, 'SELECTION')).toEqual([]);
  await post(undefined);
  expect(pushedTo(page, 'SELECTION')).toHaveLength(1);
  // Events are also ignored if the sender knows only the port and not the path.
  const guess = { path: '/dolva/event', body: { type: 'selection', ids: ['a'] }, timeoutMs: 5000 };
  expect(await requestPort(port, guess)).toMatchObject({ status: 404 });
});

test('the link ends with its last page', async () => {
  const { live, path, sent, openPage } = await begin();
  const first = openPage();
  const second = openPage();
  await Promise.all([live.watchRhinoDocument(path, first), live.watchRhinoDocument(path, second)]);
  await live.unwatchRhinoDocument(path, first);
  expect(live.rhinoEditExpectation(path)).not.toBeNull();
  await live.unwatchRhinoDocument(path, second);
  expect([live.rhinoEditExpectation(path), sent('events/unsubscribe').length]).toEqual([null, 1]);
});
