import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { tapirCall, withArchicadLock } from '../../src/main/archicad/bridge';
import { createArchicadInstances } from '../../src/main/archicad/instances';
import { createArchicadJournals } from '../../src/main/archicad/journal/journals';
import { testFacts } from '../../src/main/archicad/testing/facts';
import { startArchicadSimulator } from '../../src/simulators/archicad/startArchicadSimulator';
import { alternate, type Figure, timed } from './figure';

const CHANGES_A_MINUTE = 10_000;
const EVERY_MS = 100;

export const journal: Figure = {
  name: 'An edit in Archicad while 10,000 changes a minute are followed',
  baseline: 'the same edit while nobody follows them',
  atMost: 1.2,
  async measure() {
    const home = mkdtempSync(join(tmpdir(), 'dolva-bench-'));
    const begin = (name: string) => startArchicadSimulator({ port: 0, project: join(home, name) });
    const followed = await begin('Followed.pln');
    const alone = await begin('Alone.pln');
    const facts = testFacts({ home });
    const journals = createArchicadJournals(facts, createArchicadInstances(facts, [followed.port]));
    const journal = await journals.acquireJournal(join(home, 'Followed.pln'), 'viewer');
    await journal.reconnect();

    let reported = 0;
    journal.onSet(({ modified }) => {
      reported += modified.length;
    });
    const changing = setInterval(() => {
      for (const { act, house, archicad } of [followed, alone]) {
        const ids = [...house.elements.keys()].slice(0, (CHANGES_A_MINUTE / 60_000) * EVERY_MS);
        act('change', { ids, layerIndex: 1 });
        archicad.tellOfEvent('AllInputFinished');
      }
    }, EVERY_MS);
    const edit = async ({ port, house }: typeof alone) => {
      const elementId = { guid: [...house.elements.keys()].at(-1) };
      const elementsWithMoveVectors = [{ elementId, moveVector: { x: 1, y: 0, z: 0 } }];
      await wait(25);
      return timed(() =>
        withArchicadLock(port, () => tapirCall(port, 'MoveElements', { elementsWithMoveVectors }), 'high'),
      );
    };
    const times = await alternate(
      200,
      () => edit(followed),
      () => edit(alone),
    );
    clearInterval(changing);
    await journals.stopAllJournals();
    await Promise.all([followed.stop(), alone.stop()]);
    rmSync(home, { recursive: true });
    if (reported === 0) throw new Error('the journal saw none of the changes');
    return times;
  },
};
