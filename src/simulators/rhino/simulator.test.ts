import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { Box3 } from 'three';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { temporaryFolder } from '../../main/agent/testing/temporaryFolder';
import { EventServer } from '../../main/cad/live/EventServer';
import { rhinoCatalogOf, rhinoObjectsOf } from '../../main/rhino/answers/document';
import { createRhinoBridge, rhinoRequest } from '../../main/rhino/bridge';
import { readRhinoFile } from '../../main/rhino/reader/readRhinoFile';
import { testFacts } from '../../main/rhino/testing/facts';
import { loadGltf } from '../../renderer/models/loading/gltf/gltfLoader';
import type { RhinoObject } from '../../shared/cad/rhino/document';
import { type RhinoSimulator, startRhinoSimulator } from './startRhinoSimulator';

let home: string;
let simulator: RhinoSimulator;
beforeEach(async () => {
  home = temporaryFolder();
  simulator = await startRhinoSimulator({ port: 0, project: join(home, 'House.3dm'), home });
});
afterEach(() => simulator.stop());

const read = async (route: string, body: object = {}) =>
  (await rhinoRequest(simulator.port, 'POST', route, {
    body: { document: simulator.document.path, ...body },
  })) as Readonly<Record<string, unknown>>;
const write = (route: string, body: object = {}) => {
  const { rhinoWrite } = createRhinoBridge(testFacts({ home }));
  return rhinoWrite(simulator.port, route, simulator.document.path, { ...body });
};
const move = (ids: readonly string[], x: number) => ({
  op: 'rh.transform',
  ids,
  matrix: [1, 0, 0, x, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1],
});
const recordOf = async (id: string) => rhinoObjectsOf((await read('records', { ids: [id] })).objects)[0];

test('the response, the event, the status and the record agree after a change', async () => {
  const events = vi.fn();
  const server = new EventServer('/dolva/event', events);
  await server.start();
  const { path, serial, session } = simulator.document;
  await read('events/subscribe', { port: server.port, path: '/dolva/event', document: serial });
  const id = simulator.idOf('C-01');
  const before = await recordOf(id);
  const expected = { session, counter: 0 };
  const batch = { key: 'a', label: 'Move', operations: [move([id], 500)], expected };
  expect(await write('ops', batch)).toMatchObject({ counter: 1, replayed: false });
  expect(await write('ops', batch)).toMatchObject({ counter: 1, replayed: true });
  await expect(write('ops', { ...batch, key: 'b' })).rejects.toMatchObject({
    code: 'stale',
    detail: { ids: [id] },
  });
  const after = await recordOf(id);
  expect(after?.bounds?.[0][0]).toBeCloseTo((before?.bounds?.[0][0] ?? 0) + 500);
  expect(after?.geometry_crc).not.toBe(before?.geometry_crc);
  expect(await rhinoRequest(simulator.port, 'GET', 'status')).toMatchObject({
    documents: [{ path, serial, counter: 1, modified: true }],
  });
  await vi.waitFor(() =>
    expect(events).toHaveBeenCalledWith(
      expect.objectContaining({ type: 'doc-changed', modified: [id], counter: 1, source: 'editor' }),
    ),
  );
  server.stop();
});

test('a reopened document has its saved contents', async () => {
  const { path, state, session } = simulator.document;
  const id = simulator.idOf('C-01');
  await write('ops', { operations: [{ op: 'rh.attributes', ids: [id], set: { name: 'Post' } }] });
  await write('save');
  simulator.act('close');
  await simulator.act('open', { path });
  expect(simulator.document.session).not.toBe(session);
  expect(simulator.document.state.objects.size).toBe(state.objects.size);
  expect(simulator.idOf('Post')).toBe(id);
});

test('edits are refused while a command is running', async () => {
  const edit = { operations: [{ op: 'rh.delete', ids: [simulator.idOf('C-01')] }] };
  await write('command', { script: '_Wait' });
  await expect(write('ops', edit)).rejects.toMatchObject({
    code: 'command_running',
    detail: { prompt: 'Press Enter to go on' },
  });
  await write('command/enter');
  await write('ops', edit);
  await write('undo');
  await expect(write('undo')).rejects.toMatchObject({ code: 'undo_unavailable' });
  const catalog = rhinoCatalogOf(await read('catalog', { commands: true }));
  expect(catalog).toMatchObject({ units: 'Millimeters', counter: 2, commands: expect.any(Array) });
});

test('the 3D model is exported in steps, and its patches have the same origin', async () => {
  const snapshot = async (request: object) => {
    let reply = await read('snapshot/3d', request);
    expect(reply).toMatchObject({ done: false, total: expect.any(Number) });
    while (reply.done !== true) reply = await read('snapshot/3d', { job: reply.job });
    return reply;
  };
  const [column, text, gone] = ['C-01', 'TX-01', 'C-02'].map((name) => simulator.idOf(name));
  const whole = await snapshot({ output: { dir: home, prefix: 'model' } });
  expect(whole).toMatchObject({ path: join(home, 'model.glb'), origin: [0, 0, 0], removed: [] });
  const { root } = await loadGltf(new Uint8Array(readFileSync(String(whole.path))));
  const object = root.getObjectByName(column ?? '');
  expect(object?.userData).toMatchObject({ name: 'C-01', layer: 'Ground Floor::Structure', type: 'Brep' });
  const { min, max } = new Box3().setFromObject(object ?? root);
  const bounds = (await recordOf(column ?? ''))?.bounds ?? [];
  const expected = bounds.map(([x, y, z]) => [x / 1000, z / 1000, -y / 1000]);
  expect([min.x, max.y, max.z]).toEqual([
    expect.closeTo(expected[0]?.[0] ?? 0),
    expect.closeTo(expected[1]?.[1] ?? 0),
    expect.closeTo(expected[0]?.[2] ?? 0),
  ]);

  await write('ops', { operations: [{ op: 'rh.delete', ids: [gone] }] });
  const patch = { ids: [column, text, gone], origin: [0, 0, 0], output: { dir: home, prefix: 'patch-1' } };
  expect(await snapshot(patch)).toMatchObject({
    path: join(home, 'patch-1.glb'),
    ids: [column],
    empty: [text],
    removed: [gone],
  });
  expect(await snapshot({ ...patch, ids: [gone] })).toMatchObject({ path: '', removed: [gone] });
});

test('the saved file contains the same objects as the running program', async () => {
  const { package: saved } = await readRhinoFile(simulator.document.path, null, () => {});
  const summaries = (objects: readonly RhinoObject[], length = (value: number): unknown => value) =>
    objects.map(({ id, type, name, layer_path, color, bounds, user_text }) => ({
      id,
      type,
      name,
      layer_path,
      color,
      user_text,
      // For rotated blocks, the bounding box in the file is too large.
      bounds: type === 'InstanceReference' ? null : bounds?.flat().map(length),
    }));
  const { objects } = await read('objects', { offset: 0, limit: 2000 });
  expect(summaries(saved.objects)).toEqual(
    summaries(rhinoObjectsOf(objects), (value) => expect.closeTo(value, 1)),
  );
  const { layers, units } = rhinoCatalogOf(await read('catalog'));
  expect(saved.catalog.units).toBe(units);
  expect(saved.catalog.layers.map(({ id, path }) => [id, path])).toEqual(
    layers.map(({ id, path }) => [id, path]),
  );
});
