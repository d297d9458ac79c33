import { beforeEach, expect, test, vi } from 'vitest';
import type { RhinoPatch } from '../../shared/cad/rhino/link';
import type { RhinoOpsResult } from '../../shared/cad/rhino/operations';
import { ScriptedPage, ScriptedShell } from '../../shell/scripted/ScriptedShell';
import { createDocumentPages } from '../cad/live/DocumentPages';
import { cutEachRequest } from '../cad/testing/cutEachRequest';
import { onTestEnd } from '../cad/testing/onTestEnd';
import { createRhinoEditing } from './edits/edits';
import { createRhinoLive } from './live/live';
import { openRhino } from './simulated/openRhino';

beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}));

async function begin() {
  const open = await openRhino();
  const { facts, bridge, journals, models, path, rhino } = open;
  const pages = createDocumentPages();
  const live = createRhinoLive(facts, { bridge, journals, models, pages });
  onTestEnd(live.stopAllRhinoLiveLinks);
  const page = new ScriptedPage(1, new ScriptedShell());
  await live.watchRhinoDocument(path, page);
  const editing = createRhinoEditing({ bridge, journals, live });
  const column = rhino.idOf('C-01');
  /** Whether the column exists according to the patches that the page has received. */
  const shown = () =>
    page.pushed.reduce((isThere, [channel, record]) => {
      if (channel !== 'MODELS_RHINO_PATCH') return isThere;
      const { objects, removed } = record as RhinoPatch;
      return objects.some(({ id }) => id === column) || (isThere && !removed.includes(column));
    }, true);
  const isThere = () => rhino.document.state.objects.has(column);
  return { ...open, editing, column, shown, isThere };
}

type World = Awaited<ReturnType<typeof begin>>;

const remove = ({ editing, path, column }: World) =>
  editing.rhinoOpsCall(path, { key: 'k', label: 'Delete', operations: [{ op: 'rh.delete', ids: [column] }] });

/** `isDone` is whether the document shows the edit. */
async function expectTruth({ journals, path }: World, { status }: RhinoOpsResult, isDone: boolean) {
  if (status !== 'unknown') expect(status === 'ok').toBe(isDone);
  const own = (await journals.readRhinoJournal(path)).filter(({ result }) => result !== 'observed');
  // The journal stays empty if the edit failed before Rhino was asked for it.
  if (status !== 'offline') expect(own.at(-1)?.result).toBe(status === 'ok' ? 'applied' : status);
}

test('page, journal, undo and Rhino agree, whichever request of an edit gets lost', async () => {
  await cutEachRequest({
    begin,
    programOf: ({ rhino }) => rhino,
    async run(world) {
      const outcome = await remove(world);
      // Requests that follow the edit may get lost as well.
      await expect.poll(world.shown).toBe(world.isThere());
      return outcome;
    },
    async check(world, outcome) {
      const { editing, path, shown, isThere } = world;
      await expectTruth(world, outcome, !isThere());
      if (isThere()) return;
      expect(await editing.rhinoEditCall(path, 'undo', {})).toMatchObject({ status: 'ok' });
      expect(isThere()).toBe(true);
      await expect.poll(shown).toBe(true);
    },
  });
});

test('a lost request of an undo never undoes a second step', async () => {
  await cutEachRequest({
    async begin() {
      const world = await begin();
      world.rhino.act('set', { ids: ['C-02'], name: 'Post' });
      await remove(world);
      return world;
    },
    programOf: ({ rhino }) => rhino,
    run: ({ editing, path }) => editing.rhinoEditCall(path, 'undo', {}),
    async check(world, outcome) {
      await expectTruth(world, outcome, world.isThere());
      expect(world.rhino.idOf('Post')).not.toBe('');
    },
  });
});

test('a lost event hides no change', async () => {
  const { rhino, isThere, shown, column, journals, path } = await begin();
  rhino.act('lose-events');
  rhino.act('delete', { ids: ['C-01'] });
  expect(isThere()).toBe(false);
  await expect.poll(shown).toBe(false);
  await expect
    .poll(() => journals.readRhinoJournal(path))
    .toMatchObject([{ kind: 'doc-changed', ids: [column] }]);
});
