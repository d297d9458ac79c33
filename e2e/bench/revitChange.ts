import { readFileSync } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';
import { createDocumentPages } from '../../src/main/cad/live/DocumentPages';
import { requestPort } from '../../src/main/cad/requests/portRequest';
import { createRevitBridge, revitRequest } from '../../src/main/revit/bridge';
import { createRevitJournals } from '../../src/main/revit/journal';
import { createRevitLive } from '../../src/main/revit/live/live';
import { createRevitModels } from '../../src/main/revit/models/models';
import type { RevitOpener } from '../../src/main/revit/opening/opener';
import { createRevitPlans } from '../../src/main/revit/plan/plans';
import { testFacts } from '../../src/main/revit/testing/facts';
import { ElementScene } from '../../src/renderer/models/elements/ElementScene';
import { PatchedScene } from '../../src/renderer/models/live/PatchedScene';
import { loadGltf } from '../../src/renderer/models/loading/gltf/gltfLoader';
import { ScriptedPage, ScriptedShell } from '../../src/shell/scripted/ScriptedShell';
import { alternate, type Figure, timed } from './figure';
import { withSimulated } from './simulatedProgram';

const ELEMENTS = 10_000;
/** Time in ms for which Revit's changes are collected. Changes that follow each other are read together. */
const STATED_WAIT_MS = 700;
const ALLOWED_MS = 200;

export const revitChange: Figure = {
  name: 'A change in a Revit model of 10,000 elements drawn in 3D',
  baseline: `its stated wait, Revit's bare answers and ${ALLOWED_MS} ms`,
  atMost: 1,
  measure: () =>
    withSimulated('revit', 'Large.rvt', ELEMENTS, async ({ port, home, path }) => {
      const facts = testFacts({ home, ports: [port] });
      const bridge = createRevitBridge(facts);
      const found = await bridge.documents.find(path);
      if (found.status !== 'open') throw new Error('the document is not open');
      // The tested code calls only this method.
      const opener: Partial<RevitOpener> = { openRevitDocument: async () => ({ ok: true, ...found.holder }) };
      const services = { bridge, opener: opener as RevitOpener, pages: createDocumentPages() };
      const plans = createRevitPlans(facts, services);
      const models = createRevitModels(facts, { ...services, plans });
      const live = createRevitLive(facts, {
        ...services,
        journals: createRevitJournals(facts),
        plans,
        models,
      });

      const page = new ScriptedPage(1, new ScriptedShell());
      await plans.prepareRevitPlan(path, () => {}, { sender: page });
      await live.watchRevitDocument(path, page);
      const { path: glb } = await models.prepareRevit3D(path, () => {}, new AbortController().signal, false);
      const scene = new PatchedScene(await ElementScene.build(await loadGltf(readFileSync(glb))));
      const act = (action: string, fields: object) =>
        requestPort(port, { path: `/_sim/${action}`, body: fields, timeoutMs: 60_000 });
      const { elements } = await revitRequest(port, 'GET', 'elements', { query: { document: path } });
      const [{ id } = { id: 0 }] = (elements as readonly { readonly id: number }[]).toReversed();

      const draw = async () => {
        const patch = await models.patchRevit3D(path, page);
        if (patch.status !== 'ready') throw new Error(`the patch is ${JSON.stringify(patch)}`);
        const model = patch.ids.length > 0 ? await loadGltf(new Uint8Array(readFileSync(patch.path))) : null;
        await scene.applyPatch(model, [...patch.ids, ...patch.empty], patch.removed);
      };
      const times = await alternate(
        7,
        async () => {
          page.pushed.length = 0;
          await act('move', { ids: [id], by: [0.1, 0] });
          return timed(async () => {
            const isReported = () =>
              page.pushed.some(([, record]) => (record as { readonly pending3d?: boolean }).pending3d);
            while (!isReported()) await wait(1);
            await draw();
          });
        },
        async () => {
          const document = { path };
          const plan = { document, ids: [id], levels: 'all', cut_mode: 'exact' };
          const output = { dir: home, prefix: 'bare' };
          const answers = await timed(async () => {
            await revitRequest(port, 'POST', 'snapshot/plan', { body: plan });
            await revitRequest(port, 'GET', 'status');
            await revitRequest(port, 'POST', 'snapshot/3d', {
              body: { document, element_ids: [id], output },
            });
          });
          return STATED_WAIT_MS + ALLOWED_MS + answers;
        },
      );
      await live.stopAllRevitLiveLinks();
      return times;
    }),
};
