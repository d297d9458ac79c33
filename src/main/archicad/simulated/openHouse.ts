import { join } from 'node:path';
import { vi } from 'vitest';
import { startArchicadSimulator } from '../../../simulators/archicad/startArchicadSimulator';
import { temporaryFolder } from '../../agent/testing/temporaryFolder';
import { onTestEnd } from '../../cad/testing/onTestEnd';
import type { IndexConnectResult, IndexSession } from '../../modelIndex/session';
import { createArchicadIndexAdapter } from '../indexing/indexAdapter';
import { createArchicadInstances } from '../instances';
import { createArchicadJournals } from '../journal/journals';
import type { ArchicadOpener } from '../opening/opener';
import { testFacts } from '../testing/facts';

const looking = { allowLaunch: false, allowBackground: false, report: () => {} };

/** Opens the simulated house in Archicad, and creates the adapter that reads it for an index. */
export async function openHouse(elements?: number) {
  const home = temporaryFolder();
  const file = join(home, 'House.pln');
  const archicad = await startArchicadSimulator({ port: 0, project: file, elements });
  const facts = testFacts({ home });
  const instances = createArchicadInstances(facts, [archicad.port]);
  const journals = createArchicadJournals(facts, instances);
  onTestEnd(async () => {
    await journals.stopAllJournals();
    await archicad.stop();
  });
  const opener = {
    ensureArchicadDocument: vi.fn<ArchicadOpener['ensureArchicadDocument']>(),
    releaseOpenedArchicad: vi.fn<ArchicadOpener['releaseOpenedArchicad']>(async () => {}),
  };
  const live = { archicadViewerWatching: vi.fn(() => false) };
  const adapter = createArchicadIndexAdapter(facts, { instances, journals, opener, live });
  const connect = () => connected(adapter.connect(file, looking));
  return { home, file, archicad, instances, journals, opener, live, adapter, connect };
}

export async function connected(connecting: Promise<IndexConnectResult>): Promise<IndexSession> {
  const answer = await connecting;
  if (!answer.ok) throw new Error(answer.error);
  return answer.session;
}
