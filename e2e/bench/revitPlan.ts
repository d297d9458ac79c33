import { createDocumentPages } from '../../src/main/cad/live/DocumentPages';
import { createRevitBridge, revitRequest } from '../../src/main/revit/bridge';
import { createRevitPlans, type PlanParts } from '../../src/main/revit/plan/plans';
import { testFacts } from '../../src/main/revit/testing/facts';
import { ScriptedPage, ScriptedShell } from '../../src/shell/scripted/ScriptedShell';
import { alternate, type Figure, timed } from './figure';
import { withSimulated } from './simulatedProgram';

const ELEMENTS = 30_000;

export const revitPlan: Figure = {
  name: 'The first level of 30,000 elements read out of Revit',
  baseline: 'its bare answers, each of which names the next',
  atMost: 1.3,
  measure: () =>
    withSimulated('revit', 'Large.rvt', ELEMENTS, async ({ port, home, path }) => {
      const facts = testFacts({ home, ports: [port] });
      const bridge = createRevitBridge(facts);
      const found = await bridge.documents.find(path);
      if (found.status !== 'open') throw new Error('the document is not open');
      const opener: PlanParts['opener'] = { openRevitDocument: async () => ({ ok: true, ...found.holder }) };
      const plans = createRevitPlans(facts, { bridge, opener, pages: createDocumentPages() });
      const sender = new ScriptedPage(1, new ScriptedShell());

      const document = { path };
      const { levels } = await revitRequest(port, 'GET', 'levels', { query: { document: path } });
      const [level] = levels as readonly { readonly id: number }[];
      return await alternate(
        9,
        () =>
          timed(async () => {
            const { source } = await plans.prepareRevitPlan(path, () => {}, { force: true, sender });
            plans.cancelRevitPrepare(path);
            if (source !== 'converted') throw new Error('the plan was not read');
          }),
        () =>
          timed(async () => {
            for (let cursor: unknown = null, isFirst = true; isFirst || cursor; isFirst = false) {
              const body = { document, level_ids: [level?.id], cursor, limit: 300, cut_mode: 'fast' };
              ({ next_cursor: cursor } = await revitRequest(port, 'POST', 'snapshot/plan', { body }));
            }
          }),
      );
    }),
};
