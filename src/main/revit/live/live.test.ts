import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { ScriptedPage, ScriptedShell } from '../../../shell/scripted/ScriptedShell';
import { requestPort } from '../../cad/requests/portRequest';
import { onTestEnd } from '../../cad/testing/onTestEnd';
import type { RevitModels } from '../models/models';
import type { RevitPlans } from '../plan/plans';
import { openRevit } from '../simulated/openRevit';
import { createRevitLive } from './live';

async function begin() {
  const open = await openRevit();
  const { facts, bridge, journals, pages } = open;
  const plans = {
    patchRevitPlan: vi.fn(async () => ({
      elements: [],
      removed: [],
      deleted: [],
      revision: null,
      isKept: true,
    })),
    patchRevitViewPlans: async () => [],
  };
  const models = { noteRevit3DViewer: () => {}, noteRevit3DChanges: () => {} };
  const parts = {
    bridge,
    journals,
    pages,
    // The casts are safe, because the link uses only these members.
    plans: plans as unknown as RevitPlans,
    models: models as unknown as RevitModels,
  };
  const live = createRevitLive(facts, parts);
  onTestEnd(live.stopAllRevitLiveLinks);
  const shell = new ScriptedShell();
  return { ...open, plans, live, openPage: () => new ScriptedPage(1, shell) };
}

const pushedTo = (page: ScriptedPage, channel: string) =>
  page.pushed.filter(([key]) => key === `MODELS_REVIT_${channel}`).map(([, record]) => record);

test('all pages learn what changed in Revit, and who changed it', async () => {
  const { revit, live, path, journals, plans, openPage } = await begin();
  const first = openPage();
  const second = openPage();
  const state = await live.watchRevitDocument(path, first);
  expect(state).toMatchObject({
    path,
    state: 'live',
    document: 'open',
    message: 'Following edits made in Revit.',
    revision: revit.document.revision,
    activeView: { type: 'FloorPlan' },
    port: revit.port,
  });
  expect(await live.watchRevitDocument(`${path}/`, second)).toMatchObject({ path: `${path}/` });

  const before = revit.document.revision;
  revit.act('move', { ids: ['F-01'], by: [1, 0] });
  const { revision: after } = revit.document;
  const ids = [revit.idOf('F-01')];
  await expect.poll(() => pushedTo(second, 'PATCH')).toMatchObject([{ path: `${path}/`, pending3d: true }]);
  const change = { kind: 'change', source: 'revit', ids, transactions: ['Move'] };
  expect(pushedTo(first, 'EVENT')).toMatchObject([{ path, ...change }]);
  expect(plans.patchRevitPlan).toHaveBeenCalledExactlyOnceWith(path, ids, [], { from: before, to: after });
  const { revision } = revit.document;
  expect(live.revitLiveState(path)).toMatchObject({ revision });

  live.notePendingRevitUndo(path, 'undo');
  revit.act('undo');
  live.markRevitSave(path)();
  revit.act('save');
  await expect
    .poll(() => pushedTo(first, 'EVENT'))
    .toMatchObject([
      change,
      { kind: 'undo', source: 'editor' },
      { kind: 'saved', source: 'editor', ids: [] },
    ]);
  expect(live.revitLiveState(path)).toMatchObject({ savedAt: expect.any(Number) });
  const line = { ids, result: 'observed', revision_before: before, revision_after: revision, op: 'Move' };
  await expect
    .poll(() => journals.readRevitJournal(path))
    .toMatchObject([{ kind: 'doc-changed', ...line }, { kind: 'undo' }, { kind: 'doc-saved' }]);
});

test('a closed document is followed again after it is opened', async () => {
  const { revit, live, path, openPage } = await begin();
  const page = openPage();
  await live.watchRevitDocument(path, page);
  revit.act('close');
  const message = 'The document was closed in Revit. Open it again to follow edits.';
  await expect.poll(() => pushedTo(page, 'LIVE').at(-1)).toMatchObject({ document: 'closed', message });
  revit.act('open', { path });
  await expect
    .poll(() => pushedTo(page, 'LIVE').at(-1))
    .toMatchObject({
      state: 'live',
      document: 'open',
      revision: revit.document.revision,
    });
});

test('reports why a document cannot be followed', async () => {
  const { revit, live, home, openPage } = await begin();
  const path = join(home, 'Barn.rvt');
  const look = () => live.watchRevitDocument(path, openPage());
  expect(await look()).toMatchObject({
    state: 'offline',
    message: expect.stringMatching(/not open in Revit/),
  });
  await revit.stop();
  expect(await look()).toMatchObject({ document: 'closed', message: expect.stringMatching(/^No Revit/) });
});

test('subscribing is tried again if Revit is busy', async () => {
  const { revit, live, path, openPage } = await begin();
  revit.act('dialog', { title: 'Save Project' });
  expect(await live.watchRevitDocument(path, openPage())).toMatchObject({
    state: 'offline',
    document: 'open',
    message: 'Revit is waiting in a dialog: Save Project. Dolva follows edits again when it responds.',
  });
  revit.act('dialog', { title: null });
  expect(await live.watchRevitDocument(path, openPage())).toMatchObject({ state: 'live' });
});

test('events of other documents are ignored, and no event redirects requests to another port', async () => {
  const { live, path, home, sent, revit, openPage } = await begin();
  const page = openPage();
  await live.watchRevitDocument(path, page);
  const [subscription] = sent('notify/subscribe');
  const { port, path: address } = Object(subscription?.parameters) as {
    readonly port: number;
    readonly path: string;
  };
  const post = (document: object) => {
    const body = { event: 'doc-changed', document, port: 9, data: { modified: [] } };
    return requestPort(port, { path: address, body, timeoutMs: 5000 });
  };
  await post({ path: join(home, 'Barn.rvt'), serial: 99 });
  await post({});
  expect(pushedTo(page, 'EVENT')).toEqual([]);
  await post({ path: 'X:\\House.rvt', serial: revit.document.serial });
  expect(pushedTo(page, 'EVENT')).toMatchObject([{ kind: 'change', ids: [] }]);
  expect(live.revitLiveState(path)).toMatchObject({ port: revit.port });
});

test('the link ends with its last page, even if that closes while the link is being made', async () => {
  const { live, path, sent, openPage } = await begin();
  const first = openPage();
  const second = openPage();
  await Promise.all([live.watchRevitDocument(path, first), live.watchRevitDocument(path, second)]);
  await live.unwatchRevitDocument(path, first);
  expect(live.revitLiveState(path)).not.toBeNull();
  await live.unwatchRevitDocument(path, second);
  expect([live.revitLiveState(path), sent('notify/unsubscribe').length]).toEqual([null, 1]);

  const leaving = openPage();
  const watching = live.watchRevitDocument(path, leaving);
  leaving.destroyed = true;
  leaving.onDestroyed.emit();
  await watching;
  expect(live.revitLiveState(path)).toBeNull();
  expect(sent('notify/subscribe')).toHaveLength(2);
});
