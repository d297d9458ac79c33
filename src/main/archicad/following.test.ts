import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import type { ArchicadPlanPatch } from '../../shared/cad/archicad/link';
import { ScriptedPage, ScriptedShell } from '../../shell/scripted/ScriptedShell';
import { startArchicadSimulator } from '../../simulators/archicad/startArchicadSimulator';
import { createArchicadInstances } from './instances';
import { createArchicadJournals } from './journal/journals';
import { createArchicadLive } from './live/live';
import { createArchicadOpener } from './opening/opener';
import { createArchicadPlans } from './plan/plans';
import { testFacts } from './testing/facts';

test('elements drawn in Archicad reach the page in a single patch, and are stored in the plan', async () => {
  const home = mkdtempSync(join(tmpdir(), 'following-'));
  const file = join(home, 'House.pln');
  const archicad = await startArchicadSimulator({ port: 0, project: file });
  const facts = testFacts({ home });
  const instances = createArchicadInstances(facts, [archicad.port]);
  const journals = createArchicadJournals(facts, instances);
  const opener = createArchicadOpener(facts, { instances, journals });
  const plans = createArchicadPlans(facts, { instances, opener, journals });
  const live = createArchicadLive({ journals, plans });
  try {
    const page = new ScriptedPage(1, new ScriptedShell());
    archicad.act('delay', { command: 'CaptureElementState', ms: 300, times: 1 });
    const watching = live.watchArchicadProject(file, page);
    await vi.waitFor(() => expect(journals.runningJournal(file)).not.toBeNull());
    // Preparing the plan waits for the link, so that the plan doesn't have to be read again.
    const prepared = await plans.prepareArchicadPlan(file, () => {}, {});
    expect(prepared).toMatchObject({ status: 'ready' });
    expect((await plans.readCachedPlan(file))?.revision).toBe((await watching).revision);
    // Waits for the check that follows each new connection, because it would find some of these changes as
    // well.
    await journals.runningJournal(file)?.check('read');
    const before = [...archicad.house.elements.keys()];
    for (let count = 1; count <= 20; count += 1)
      archicad.act('draw', { like: Array(10).fill('IW-01'), by: [20 * count, 0] });
    const drawn = [...archicad.house.elements.keys()].filter((guid) => !before.includes(guid));
    const patches = () =>
      page.pushed.flatMap(([key, patch]) =>
        key === 'MODELS_ARCHICAD_PATCH' ? [patch as ArchicadPlanPatch] : [],
      );
    await vi.waitFor(() => expect(patches()).toHaveLength(1), { timeout: 15_000 });
    const guids = patches()[0]?.elements.map(({ guid }) => guid);
    expect(guids).toEqual(expect.arrayContaining(drawn));
    const plan = await plans.readCachedPlan(file);

    // Pages never accept the revisions of a session that has ended, so no patch may refer to one.
    const { session } = journals.runningJournal(file)?.revision() ?? {};
    archicad.act('restart');
    await journals.runningJournal(file)?.check('read');
    await vi.waitFor(() => expect(journals.runningJournal(file)?.revision().session).not.toBe(session));
    await vi.waitFor(() => expect(journals.runningJournal(file)?.status().tracking).toBe(true));
    archicad.act('stories', { stories: [{ name: 'Ground' }] });
    await vi.waitFor(() => expect(patches().at(-1)?.stories).toMatchObject([{ name: 'Ground' }]));
    expect(patches().at(-1)?.reach.to).toBe(journals.runningJournal(file)?.revision().revision);

    expect(plan?.elements.map(({ guid }) => guid)).toEqual(expect.arrayContaining(drawn));
  } finally {
    await live.stopAllArchicadWatches();
    await archicad.stop();
    rmSync(home, { recursive: true });
  }
});
