import { expect, test, vi } from 'vitest';
import type { ArchicadOp } from '../../shared/cad/archicad/operations';
import type { Element } from '../../simulators/archicad/Project';
import { type OpenProject, openForEditing, wall } from './edits/simulated/openForEditing';
import { contentOf } from './edits/simulated/undoAndRedo';

const ids = [wall('IW-02')];
const operations: readonly ArchicadOp[] = [
  { op: 'ac.move', ids, by: [1, 0, 0] },
  { op: 'ac.multiply', ids, count: 2, by: [0, 9, 0] },
];

/** Returns the elements that have changed. */
function changesSince(before: ReadonlyMap<string, Element>, { archicad }: OpenProject): readonly string[] {
  const { elements } = archicad.house;
  const all = new Set([...before.keys(), ...elements.keys()]);
  return [...all].filter((guid) => before.get(guid) !== elements.get(guid));
}

/** Returns the bounding box of each element in the plan. `force` reads the plan again. */
async function planOf({ plans, file }: OpenProject, force = false) {
  if (force) await plans.prepareArchicadPlan(file, () => {}, { force });
  const plan = await plans.readCachedPlan(file);
  return new Map(plan?.elements.map(({ guid, box }) => [guid, box]));
}

const WAYS = [
  ['edit', 'cut'],
  ['edit', 'lose'],
  ['undo', 'cut'],
  ['undo', 'lose'],
] as const;

test.each(WAYS)(
  'journal, plan and undo history agree if any request of an %s fails (%s)',
  async (what, way) => {
    const project = await openForEditing();
    const { archicad, journal, edits, plans, file } = project;
    const { house } = archicad;
    const known = new Set(house.elements.keys());
    await planOf(project, true);
    const reported = new Set<string>();
    journal.onSet((set) => {
      for (const guid of [...set.added, ...set.modified, ...set.deleted]) reported.add(guid);
    });
    /** Updates the plan like a page that watches the project. */
    const patchPlan = async () => {
      const changed = [...reported].filter((guid) => house.elements.has(guid));
      const deleted = [...reported].filter((guid) => !house.elements.has(guid));
      reported.clear();
      const { revision } = journal.revision();
      await plans.readPlanPatch(file, changed, deleted, { from: revision, to: revision });
    };

    let failed = 0;
    for (let after = 0, isThrough = false; !isThrough; after += 1) {
      const first = contentOf(house, known);
      await project.edit(...operations);
      await patchPlan();
      const second = contentOf(house, known);
      const elements = new Map(house.elements);

      const asked = archicad.requests.length;
      archicad.act(way, { after });
      const outcome = await (what === 'edit' ? project.edit(...operations) : project.undo());
      const { status } = outcome;
      isThrough = archicad.requests.length - asked <= after;
      archicad.act('heal');
      // If the journal's own request has failed, it would retry only a little later.
      await journal.check('read');
      const changes = changesSince(elements, project);
      expect([...reported]).toEqual(expect.arrayContaining([...changes]));

      if (status !== 'ok') {
        failed += 1;
        // The earlier step can still be undone. If it is unknown how much of it has already been undone, the
        // user is asked first.
        const { canUndo, undoChanged } = edits.archicadUndoStateOf(file);
        expect({ canUndo, undoChanged }).toEqual({ canUndo: true, undoChanged: status === 'unknown' });
        expect(outcome).toMatchObject({
          status: expect.stringMatching(/^(failed|offline|dialog|unknown)$/),
          message: expect.not.stringMatching(/socket|ECONN|abort/),
        });
        if (status === 'unknown') expect(changes).not.toEqual([]);
        else if (what === 'edit') expect(changes).toEqual([]);
        else {
          expect(await project.undo()).toMatchObject({ status: 'ok' });
          expect(contentOf(house, known)).toEqual(first);
        }
      } else if (what === 'edit') {
        await project.undo(true);
        expect(contentOf(house, known)).toEqual(second);
      } else {
        expect(contentOf(house, known)).toEqual(first);
      }
      await patchPlan();
    }
    expect(failed).toBeGreaterThan(1);
    expect(await planOf(project)).toEqual(await planOf(project, true));
  },
);

const other = (project: OpenProject) => `${project.file}.other.pln`;

test.each<[string, (project: OpenProject) => void, (project: OpenProject) => void, string]>([
  ['activates the 3D window', ({ archicad }) => archicad.act('window', { type: '3DModel' }), () => {}, 'ok'],
  [
    'opens a dialog',
    ({ archicad }) => archicad.act('dialog', { title: 'Save As' }),
    ({ archicad }) => archicad.act('dialog', { title: null }),
    'ok',
  ],
  ['closes the project', ({ archicad }) => archicad.act('close'), () => {}, 'offline'],
  ['reopens the project', ({ archicad, file }) => archicad.act('open', { path: file }), () => {}, 'ok'],
  [
    'renames the project',
    (project) => project.archicad.act('rename', { path: other(project) }),
    () => {},
    'offline',
  ],
])('the user %s in the middle of an edit', async (_what, act, end, next) => {
  for (let after = 0; after < 7; after += 1) {
    const project = await openForEditing();
    const { archicad, journal } = project;
    const asked = archicad.requests.length;
    archicad.act('delay', { after, ms: 30, times: 1 });
    const editing = project.edit(...operations);
    await vi.waitFor(() => expect(archicad.requests.length).toBeGreaterThan(asked + after), { interval: 1 });
    act(project);
    expect(['ok', 'dialog', 'offline', 'rejected', 'failed']).toContain((await editing).status);
    end(project);
    await vi.waitFor(async () => {
      await journal.reconnect();
      expect(await project.edit(...operations)).toMatchObject({ status: next });
    });
    if (next === 'ok') expect(await project.undo()).toMatchObject({ status: 'ok', result: { failed: [] } });
  }
});
