import { expect, test } from 'vitest';
import type { RhinoPackageAnswer } from '../../shared/cad/rhino/document';
import type { RhinoLiveState, RhinoPatch } from '../../shared/cad/rhino/link';
import { ScriptedShell } from '../../shell/scripted/ScriptedShell';
import { onTestEnd } from '../cad/testing/onTestEnd';
import { openPage } from '../handlers/testing/openPage';
import { createRhino } from './rhino';
import { openRhino } from './simulated/openRhino';

test('a page and Rhino stay in sync through a command, an undo and a reopening', async () => {
  const { rhino, path, facts } = await openRhino();
  const link = createRhino(facts);
  onTestEnd(link.stop);
  const page = openPage({ rhino: link }, new ScriptedShell());
  const ask = (method: string, ...args: readonly unknown[]) =>
    page.request(`dolva:${method}`, path, ...args) as Promise<object>;
  const pushed = <Kind>(channel: string) =>
    page.pushed.flatMap(([key, record]) => (key === `MODELS_RHINO_${channel}` ? [record as Kind] : []));
  const lastPatch = () => pushed<RhinoPatch>('PATCH').at(-1);

  expect(await ask('models:rhino-watch')).toMatchObject({ state: 'live' });
  const read = (await ask('rhino:read')) as RhinoPackageAnswer;
  const objects = read.status === 'ready' ? read.package.objects : [];
  const column = objects.find(({ name }) => name === 'C-01');
  const shown = await link.prepareRhino3D(path, () => {}, new AbortController().signal, false);
  expect(shown).toMatchObject({ status: 'ready', source: 'converted' });

  const matrix = [1, 0, 0, 500, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1];
  const move = (key: string) => ({
    key,
    label: 'Move',
    operations: [{ op: 'rh.transform', ids: [column?.id], matrix }],
  });
  expect(await ask('rhino:ops', move('a'))).toMatchObject({ status: 'ok' });
  await expect.poll(lastPatch).toMatchObject({ objects: [{ id: column?.id }], has3d: true });
  expect(lastPatch()?.objects[0]?.bounds?.[0][0]).toBeCloseTo((column?.bounds?.[0][0] ?? 0) + 500);
  expect(await ask('models:rhino-patch-3d')).toMatchObject({ status: 'ready', ids: [column?.id] });

  expect(await ask('rhino:command', { script: 'Wait', label: 'Wait' })).toMatchObject({ status: 'ok' });
  const prompt = 'Press Enter to go on';
  expect(await ask('rhino:ops', move('b'))).toMatchObject({ status: 'command_running', prompt });
  await ask('rhino:enter');
  expect(await ask('rhino:undo')).toMatchObject({ status: 'ok' });
  await expect.poll(() => lastPatch()?.objects[0]?.bounds).toEqual(column?.bounds);

  await ask('rhino:save');
  rhino.act('close');
  const state = () => pushed<RhinoLiveState>('LIVE').at(-1);
  await expect.poll(state).toMatchObject({ state: 'offline' });
  expect(await ask('rhino:undo')).toMatchObject({ status: 'offline' });
  await rhino.act('open', { path });
  await expect.poll(state).toMatchObject({ state: 'live', counter: 0 });
  expect(await ask('models:rhino-patch-3d')).toMatchObject({ status: 'rebuild' });
  const lines = (await ask('rhino:changes')) as readonly { readonly kind: string; readonly result: string }[];
  expect(
    lines.filter(({ result }) => result !== 'observed').map(({ kind, result }) => [kind, result]),
  ).toEqual([
    ['ops', 'applied'],
    ['command', 'applied'],
    ['ops', 'command_running'],
    ['undo', 'applied'],
    ['save', 'applied'],
  ]);
});
