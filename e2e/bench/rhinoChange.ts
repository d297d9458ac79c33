import { readFileSync } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';
import { createDocumentPages } from '../../src/main/cad/live/DocumentPages';
import { requestPort } from '../../src/main/cad/requests/portRequest';
import { createRhinoBridge, rhinoRequest } from '../../src/main/rhino/bridge';
import { createRhinoJournals } from '../../src/main/rhino/journal';
import { createRhinoLive } from '../../src/main/rhino/live/live';
import { createRhinoModels } from '../../src/main/rhino/models/models';
import { testFacts } from '../../src/main/rhino/testing/facts';
import { ElementScene } from '../../src/renderer/models/elements/ElementScene';
import { PatchedScene } from '../../src/renderer/models/live/PatchedScene';
import { loadGltf } from '../../src/renderer/models/loading/gltf/gltfLoader';
import { ScriptedPage, ScriptedShell } from '../../src/shell/scripted/ScriptedShell';
import { alternate, type Figure, timed } from './figure';
import { withSimulated } from './simulatedProgram';

const ELEMENTS = 2000;
/** Time in ms for which Rhino's changes are collected. Changes that follow each other are read together. */
const STATED_WAIT_MS = 80;
const ALLOWED_MS = 200;

export const rhinoChange: Figure = {
  name: 'A change in a Rhino model of 2,000 elements drawn in 3D',
  baseline: `its stated wait, Rhino's bare answers and ${ALLOWED_MS} ms`,
  atMost: 1,
  measure: () =>
    withSimulated('rhino', 'Large.3dm', ELEMENTS, async ({ port, home, path }) => {
      const facts = testFacts({ home, ports: [port] });
      const bridge = createRhinoBridge(facts);
      const models = createRhinoModels(facts, bridge);
      const services = { bridge, models, journals: createRhinoJournals(facts) };
      const live = createRhinoLive(facts, { ...services, pages: createDocumentPages() });

      const page = new ScriptedPage(1, new ScriptedShell());
      await live.watchRhinoDocument(path, page);
      const { path: glb } = await models.prepareRhino3D(path, () => {}, new AbortController().signal, false);
      const scene = new PatchedScene(await ElementScene.build(await loadGltf(readFileSync(glb))));
      const act = (action: string, fields: object) =>
        requestPort(port, { path: `/_sim/${action}`, body: fields, timeoutMs: 60_000 });
      const ask = async (route: string, body: object) =>
        Object(await rhinoRequest(port, 'POST', route, { body: { document: path, ...body } }));
      const { objects } = await ask('objects', { offset: 0, limit: 1 });
      const [{ id }] = objects as readonly [{ readonly id: string }];

      const draw = async () => {
        const patch = await models.patchRhino3D(path, page);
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
              page.pushed.some(([, record]) => (record as { readonly has3d?: boolean }).has3d);
            while (!isReported()) await wait(1);
            await draw();
          });
        },
        async () => {
          const answers = await timed(async () => {
            await ask('records', { ids: [id] });
            await rhinoRequest(port, 'GET', 'status');
            let reply = await ask('snapshot/3d', { ids: [id], output: { dir: home, prefix: 'bare' } });
            while (reply.done !== true) reply = await ask('snapshot/3d', { job: reply.job });
          });
          return STATED_WAIT_MS + ALLOWED_MS + answers;
        },
      );
      await live.stopAllRhinoLiveLinks();
      return times;
    }),
};
