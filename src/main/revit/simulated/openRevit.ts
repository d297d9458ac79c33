import { join } from 'node:path';
import { type RevitSimulator, startRevitSimulator } from '../../../simulators/revit/startRevitSimulator';
import { temporaryFolder } from '../../agent/testing/temporaryFolder';
import { AgentWork } from '../../cad/AgentWork';
import { createDocumentPages } from '../../cad/live/DocumentPages';
import { onTestEnd } from '../../cad/testing/onTestEnd';
import { createRevitBridge } from '../bridge';
import type { RevitFacts } from '../facts';
import { createRevitJournals } from '../journal';
import type { RevitOpener } from '../opening/opener';
import { testFacts } from '../testing/facts';

/** Starts a simulated Revit with a house open, and creates what the parts of the link to Revit need. */
export async function openRevit(facts: Partial<RevitFacts> = {}) {
  const home = temporaryFolder();
  const path = join(home, 'House.rvt');
  const revit = await startRevitSimulator({ port: 0, project: path, home });
  onTestEnd(() => revit.stop());
  const all = testFacts({
    home,
    ports: [revit.port],
    agentWork: new AgentWork(home, 'revit-state.json'),
    ...facts,
  });
  const bridge = createRevitBridge(all);
  /** Finds only documents that are already open. */
  const opener: Pick<RevitOpener, 'openRevitDocument'> = {
    async openRevitDocument(document) {
      const held = await bridge.documents.find(document);
      const message = 'The document is not open.';
      return held.status === 'open'
        ? { ok: true, ...held.holder }
        : { ok: false, result: { status: 'failed', app: 'revit', path: document, message } };
    },
  };
  const sent = (route: string): RevitSimulator['requests'] =>
    revit.requests.filter(({ command }) => command === route);
  return {
    home,
    path,
    revit,
    facts: all,
    bridge,
    opener,
    sent,
    journals: createRevitJournals(all),
    pages: createDocumentPages(),
  };
}
