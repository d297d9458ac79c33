import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { Box3 } from 'three';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { temporaryFolder } from '../../main/agent/testing/temporaryFolder';
import { EventServer } from '../../main/cad/live/EventServer';
import { createRevitBridge, revitRequest } from '../../main/revit/bridge';
import { testFacts } from '../../main/revit/testing/facts';
import { loadGltf } from '../../renderer/models/loading/gltf/gltfLoader';
import { type RevitSimulator, startRevitSimulator } from './startRevitSimulator';

let home: string;
let simulator: RevitSimulator;
beforeEach(async () => {
  home = temporaryFolder();
  simulator = await startRevitSimulator({ port: 0, project: join(home, 'House.rvt'), home });
});
afterEach(() => simulator.stop());

const documentNow = () => ({ document: { path: simulator.revit.front?.path } });
const post = (route: string, body: object) =>
  createRevitBridge(testFacts({ home })).revitPost(simulator.port, route, { ...documentNow(), ...body });

interface PlanReply {
  readonly elements: readonly {
    readonly id: number;
    readonly kind: string;
    readonly cut_polys?: unknown[];
  }[];
  readonly next_cursor: string | null;
  readonly expanded: readonly number[];
  readonly revision: string;
}
const plan = async (body: object) =>
  (await revitRequest(simulator.port, 'POST', 'snapshot/plan', {
    body: { ...documentNow(), ...body },
  })) as unknown as PlanReply;

test('a plan can be read in pages', async () => {
  const [level] = simulator.document.levels();
  const whole = await plan({ level_ids: [level?.id] });
  const first = await plan({ level_ids: [level?.id], limit: 50 });
  const second = await plan({ level_ids: [level?.id], limit: 50, cursor: first.next_cursor });
  expect([...first.elements, ...second.elements]).toEqual(whole.elements);
  expect(second.next_cursor).toBeNull();
});

test('the response, the event, the status and the plan agree after a change', async () => {
  const events = vi.fn();
  const server = new EventServer('/dolva/event', events);
  await server.start();
  await post('notify/subscribe', { port: server.port, path: '/dolva/event', events: ['doc-changed'] });
  const door = simulator.idOf('D-02');
  const wall = simulator.idOf('IW-02');
  const before = await plan({ ids: [wall] });
  const remove = { op: 'revit.delete', key: 'a', element_ids: [wall], cascade: 'refuse' };
  const batch = { key: 'one', operations: [remove], expected: { revision: before.revision } };
  await expect(post('ops', batch)).rejects.toMatchObject({
    status: 422,
    detail: { results: [{ error: { code: 'cascade_refused', detail: { cascade: [door] } } }] },
  });
  const removeDoor = { ...batch, operations: [{ ...remove, element_ids: [door] }] };
  const reply = await post('ops', removeDoor);
  const after = await plan({ ids: [wall, door] });
  expect(after.revision).toBe(reply.revision_after);
  expect(
    [before, after].map(({ elements }) => elements.find(({ id }) => id === wall)?.cut_polys?.length),
  ).toEqual([2, 1]);
  expect(after.elements.some(({ id }) => id === door)).toBe(false);
  await vi.waitFor(() => expect(events).toHaveBeenCalled());
  expect(events.mock.calls).toMatchObject([
    [
      {
        revision: after.revision,
        data: { deleted: [door], modified: [wall], operation: 'TransactionCommitted' },
      },
    ],
  ]);
  expect(await post('ops', removeDoor)).toMatchObject({ replayed: true });
  expect(simulator.document.revision).toBe(after.revision);
  const late = { ...batch, key: 'two', operations: [{ ...remove, element_ids: [wall], cascade: 'allow' }] };
  await expect(post('ops', late)).rejects.toMatchObject({
    code: 'precondition_failed',
    detail: { current: after.revision },
  });
  server.stop();
});

test('a moved element has the same position in the plan, the model and the index, and undo restores it', async () => {
  const id = simulator.idOf('F-01');
  const output = { dir: home, prefix: 'patch-1' };
  const seen = async () => {
    const { elements } = await plan({ ids: [id] });
    const patch = await post('snapshot/3d', { element_ids: [id], output });
    const { elements: described } = await post('elements/details', { ids: [id] });
    const { batches } = await post('index/ids', { ids: [String(id)] });
    const model = await loadGltf(new Uint8Array(readFileSync(join(home, 'patch-1.glb'))));
    const { min, max } = new Box3().setFromObject(model.root);
    expect(patch).toMatchObject({ done: true, ids_with_nodes: [id] });
    const places = [
      (elements[0] as { readonly bbox?: object }).bbox,
      (described as readonly { readonly bbox: object }[])[0]?.bbox,
      { min: [min.x, -max.z, min.y], max: [max.x, -min.z, max.y] },
    ];
    const box = (
      batches as readonly { readonly geometry: readonly { readonly bbox: readonly number[] }[] }[]
    )[0];
    const [bounds = []] = box?.geometry.map(({ bbox }) => bbox) ?? [];
    return [...places, { min: bounds.slice(0, 3), max: bounds.slice(3) }].map((place) =>
      JSON.stringify(place, (_key, value) => (typeof value === 'number' ? Math.round(value * 1000) : value)),
    );
  };
  const before = await seen();
  expect(new Set(before).size).toBe(1);
  const moved = { op: 'revit.update', element_ids: [id], changes: { move: { by: [1, 0.5, 0] } } };
  await post('ops', { key: 'move', operations: [moved] });
  const after = await seen();
  expect(new Set(after).size).toBe(1);
  expect(after[0]).not.toBe(before[0]);
  expect(await post('undo', { steps: 1 })).toMatchObject({ posted: true });
  await vi.waitFor(async () => expect(await seen()).toEqual(before));
  expect(await post('undo', { steps: 1 })).toMatchObject({ posted: false });
});

test('a reopened document has its saved contents and a new session', async () => {
  const { path, session } = simulator.document;
  simulator.act('delete', { ids: ['D-02'] });
  simulator.act('save');
  simulator.act('delete', { ids: ['D-03'] });
  simulator.act('close');
  expect((await revitRequest(simulator.port, 'GET', 'status')).documents).toEqual([]);
  await post('open', { path });
  expect(simulator.document.session).not.toBe(session);
  expect(() => simulator.idOf('D-02')).toThrow('no element');
  expect(simulator.idOf('D-03')).toBeGreaterThan(0);
});
