import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { RhinoPoint } from '../../../../shared/cad/rhino/document';
import type { RhinoOp } from '../../../../shared/cad/rhino/operations';
import { fakeDolva } from '../../../dev/fakeDolva';
import { spyOnToasts } from '../../../dev/spyOnToasts';
import { rhinoViewCPlanes } from '../canvas/viewPresets';
import type { RhinoCommandContext, RhinoQuestions, RhinoViewName } from '../editorTypes';
import { createRhinoDocStore } from '../store/createRhinoDocStore';
import { PATH, rhinoPackage } from '../testing/records';
import { createCommands } from './createCommands';
import { RhinoCommandRunner } from './RhinoCommandRunner';
import { rhinoCommandTable } from './table';

/** Waits until a command has reached its next question. */
const settle = () => new Promise((resolve) => setTimeout(resolve));

/** Simulates a tab without views. Points are clicked by their coordinates; everything else is typed. */
function openTab(selected: readonly string[] = [], answer: Promise<unknown> = Promise.resolve()) {
  const store = createRhinoDocStore(PATH);
  const state = () => store.getState();
  const plane = () => rhinoViewCPlanes[state().activeView];
  const runner = new RhinoCommandRunner(
    (next) => state().setRunner(next),
    () => 0.3048,
    plane,
  );
  const sent: { readonly label: string; readonly operations: readonly RhinoOp[] }[] = [];
  const nothing = async () => {};
  const undone = vi.fn();
  const context: RhinoCommandContext = {
    runner,
    plane,
    now: () => null,
    edit: async (label, operations) => {
      sent.push({ label, operations });
      await answer;
      return { status: 'done', reply: {} };
    },
    selection: () => [...state().selected],
    linesOf: () => [[[5, 0, 1]]],
    select: (ids) => state().setSelected(ids),
    undo: nothing,
    undoEdit: () => {
      undone();
      // Rhino is still working on it when the user goes on.
      return new Promise(() => {});
    },
    redo: nothing,
    save: nothing,
    zoomExtents() {},
    zoomSelected() {},
    selectAll() {},
  };
  state().setSelected(selected);
  const commands = createCommands(store, context);
  return {
    state,
    runner,
    sent,
    undone,
    commands,
    operations: () => sent.flatMap(({ operations }) => operations),
    async do(...steps: readonly (string | RhinoPoint)[]) {
      for (const step of steps) {
        if (typeof step === 'string') commands.submit(step);
        else runner.click(step);
        await settle();
      }
    },
  };
}

const rounded = (value: unknown): unknown =>
  JSON.parse(
    JSON.stringify(value, (_key, part) =>
      typeof part === 'number' ? Math.round(part * 1e6) / 1e6 + 0 : part,
    ),
  );

const AXES = { x: [1, 0, 0], y: [0, 1, 0] };
const O: RhinoPoint = [0, 0, 0];

test('Rhino gets commands with options at once, and a sentence only if the user confirms it', async () => {
  const scripts: string[] = [];
  const command = async (_src: string, { script }: { readonly script: string }) => {
    scripts.push(script);
    return { status: 'ok', result: {} } as const;
  };
  globalThis.dolva = fakeDolva({ rhino: { command } }).api;
  const toasts = spyOnToasts();
  const tab = openTab();
  tab.state().setPackage(rhinoPackage('live', []));
  await tab.do('-Layer New Roof Enter', 'SelName Tree', 'Delete the old tree');
  expect(scripts).toEqual(['-Layer New Roof Enter', 'SelName Tree']);
  expect(toasts.texts).toEqual(['Run “Delete the old tree” as a command?']);
  toasts.press('Run in Rhino');
  expect(scripts.at(-1)).toBe('Delete the old tree');
});

test.each<[view: RhinoViewName, steps: readonly (string | RhinoPoint)[], operation: object]>([
  ['Top', ['LINE', '1,1', '@5,0'], { kind: 'line', from: [1, 1, 0], to: [6, 1, 0] }],
  ['Front', ['line', '10,20', 'w10,20'], { kind: 'line', from: [10, 0, 20], to: [10, 20, 0] }],
  ['Top', ['line', O, 'r3<90'], { from: O, to: [0, 3, 0] }],
  ['Top', ['line', O, '<45', [4, 0, 0]], { to: [2, 2, 0] }],
  ['Top', ['line', O, '5', [6, 8, 0]], { to: [3, 4, 0] }],
  ['Top', ['line', O, '10', '<90', [1, 1, 0]], { to: [0, 10, 0] }],
  ['Top', ['polyline', O, [1, 0, 0], [1, 1, 0], ''], { kind: 'polyline', points: [O, [1, 0, 0], [1, 1, 0]] }],
  ['Top', ['curve', O, [1, 0, 0], ''], { kind: 'curve', points: [O, [1, 0, 0]], interpolate: true }],
  ['Top', ['polyline', '0', [4, 0, 0], [4, 3, 0], 'c'], { points: [O, [4, 0, 0], [4, 3, 0], O] }],
  ['Top', ['polyline', 'w0', [4, 0, 0], [4, 3, 0], O], { points: [O, [4, 0, 0], [4, 3, 0], O] }],
  ['Top', ['polyline', O, [4, 0, 0], [9, 9, 0], 'u', [4, 3, 0], ''], { points: [O, [4, 0, 0], [4, 3, 0]] }],
  // The model is in feet.
  ['Top', ['line', O, `10'6"`, [1, 0, 0]], { to: [10.5, 0, 0] }],
  ['Top', ['line', O, '3.048m', [1, 0, 0]], { to: [10, 0, 0] }],
  ['Top', ['box', O, [4, 3, 0], `10'`], { min: O, max: [4, 3, 10] }],
  ['Top', ['circle', O, '2.5'], { kind: 'circle', center: O, radius: 2.5, plane: AXES }],
  ['Top', ['arc', O, [2, 0, 0], [1, 1, 0]], { kind: 'arc', start: O, through: [1, 1, 0], end: [2, 0, 0] }],
  ['Front', ['rectangle', O, [2, 5, 3]], { points: [O, [2, 0, 0], [2, 0, 3], [0, 0, 3]], closed: true }],
  ['Front', ['rectangle', O, '4', '3'], { points: [O, [4, 0, 0], [4, 0, 3], [0, 0, 3]] }],
  ['Top', ['rectangle', O, '4', [-1, 2, 0]], { points: [O, [-4, 0, 0], [-4, 2, 0], [0, 2, 0]] }],
  ['Top', ['rectangle', O, '@4,1.25'], { points: [O, [4, 0, 0], [4, 1.25, 0], [0, 1.25, 0]] }],
  ['Top', ['box', O, [4, 3, 0], ''], { kind: 'box', min: O, max: [4, 3, 2.5] }],
  ['Top', ['box', O, [4, 3, 0], [4, 3, 7]], { min: O, max: [4, 3, 7] }],
  ['Top', ['box', O, [4, 3, 0], '2,5'], { min: O, max: [4, 3, 2.5] }],
  ['Top', ['box', O, [4, 3, 0], '0,0,7'], { min: O, max: [4, 3, 7] }],
  ['Top', ['box', O, [4, 3, 0], '-1'], { min: [0, 0, -1], max: [4, 3, 0] }],
  ['Top', ['sphere', O, '1e3'], { kind: 'sphere', center: O, radius: 1000 }],
  ['Top', ['cylinder', O, '2', ''], { kind: 'cylinder', center: O, radius: 2, height: 4, plane: AXES }],
  ['Right', ['cone', O, '2', '7'], { kind: 'cone', height: 7, plane: { x: [0, 1, 0], y: [0, 0, 1] } }],
])('in %s, %j creates the object', async (view, steps, operation) => {
  const tab = openTab();
  tab.state().setActiveView(view);
  await tab.do(...steps);
  expect(rounded(tab.operations())).toMatchObject([{ op: 'rh.create', ...operation }]);
  expect(tab.state().runner).toMatchObject({ name: null, prompt: '' });
});

test.each<[steps: readonly (string | RhinoPoint)[], operations: readonly object[]]>([
  [['move', O, [1, 2, 3]], [{ matrix: [1, 0, 0, 1, 0, 1, 0, 2, 0, 0, 1, 3, 0, 0, 0, 1], copy: false }]],
  [['rotate', [1, 0, 0], ''], [{ matrix: [0, -1, 0, 1, 1, 0, 0, -1, 0, 0, 1, 0, 0, 0, 0, 1] }]],
  [
    ['rotate', [1, 0, 0], [3, 0, 0], [1, 5, 0]],
    [{ matrix: [0, -1, 0, 1, 1, 0, 0, -1, 0, 0, 1, 0, 0, 0, 0, 1] }],
  ],
  [['rotate', O, '180'], [{ matrix: [-1, 0, 0, 0, 0, -1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1] }]],
  [['rotate', O, O, [1, 0, 0]], []],
  [['scale', [1, 0, 0], '3,0', [1, 4, 0]], [{ matrix: [2, 0, 0, -1, 0, 2, 0, 0, 0, 0, 2, 0, 0, 0, 0, 1] }]],
  [['scale', [1, 0, 0], ''], [{ matrix: [2, 0, 0, -1, 0, 2, 0, 0, 0, 0, 2, 0, 0, 0, 0, 1] }]],
  [['mirror', O, [0, 1, 0]], [{ matrix: [-1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1], copy: true }]],
  [['mirror', O, O], []],
  [['lock'], [{ op: 'rh.visibility', ids: ['a', 'b'], locked: true }]],
  [
    ['extrudecrv', '3'],
    [
      { kind: 'extrude', curve: 'a', vector: [0, 0, 3] },
      { kind: 'extrude', curve: 'b', vector: [0, 0, 3] },
    ],
  ],
  [
    ['extrudecrv', [9, 9, 4]],
    [{ vector: [0, 0, 3] }, { vector: [0, 0, 3] }],
  ],
])('%j changes the selected objects', async (steps, operations) => {
  const tab = openTab(['a', 'b']);
  await tab.do(...steps);
  expect(rounded(tab.operations())).toMatchObject(operations);
  expect(tab.sent.length).toBeLessThanOrEqual(1);
});

test('a typed distance extrudes in the direction of the preview, even after a click in another view', async () => {
  const tab = openTab(['a']);
  await tab.do('extrudecrv');
  tab.state().setActiveView('Front');
  await tab.do('3');
  expect(tab.operations()).toMatchObject([{ vector: [0, 0, 3] }]);
});

/** The response of a Rhino that never finishes. */
const noAnswer = new Promise<never>(() => {});

test('all copies are measured from the same point, until the user presses Enter', async () => {
  const tab = openTab([], noAnswer);
  await tab.do('copy');
  expect(tab.state().runner.prompt).toBe('Select objects to copy. Press Enter when done');
  tab.state().setSelected(['a']);
  await tab.do('', [1, 0, 0], [2, 0, 0], [3, 0, 0], [4, 0, 0], '');
  const offsets = tab.operations().map((operation) => 'matrix' in operation && operation.matrix[3]);
  expect(offsets).toEqual([1, 2, 3]);
  expect(tab.runner.running).toBe(false);
});

test('undo takes back the last point or the last copy, and cancels a command without them', async () => {
  const tab = openTab(['a']);
  await tab.do('polyline', O, [1, 0, 0]);
  tab.runner.undo();
  await settle();
  expect(tab.state().runner).toMatchObject({ name: 'polyline', base: O });
  tab.runner.undo();
  await settle();
  expect(tab.runner.running).toBe(false);

  await tab.do('copy', O, [1, 0, 0]);
  tab.runner.undo();
  await settle();
  expect(tab.undone).toHaveBeenCalledOnce();
  expect(tab.runner.asks).toBe(true);
  tab.runner.undo();
  await settle();
  expect(tab.undone).toHaveBeenCalledOnce();
  expect(tab.runner.running).toBe(false);
});

test('invalid input is rejected, and the question stays open', async () => {
  const tab = openTab();
  await tab.do('line', '@5,0', '5', 'cen');
  expect(tab.state().runner).toMatchObject({ prompt: 'Start of line', snap: 'center' });
  await tab.do(O);
  expect(tab.state().runner).toMatchObject({ prompt: 'End of line', base: O, snap: null });
  await tab.do('', 'box', O, [4, 3, 0], 'ab');
  expect(tab.state().runner.prompt).toBe('Height <2.5>');
  expect(tab.state().history.filter(({ kind }) => kind === 'error')).toEqual([
    { text: 'Unknown input: @5,0', kind: 'error' },
    { text: 'Unknown input: 5', kind: 'error' },
    { text: 'Unknown input: ab', kind: 'error' },
  ]);
  expect(tab.sent).toEqual([]);
});

test('quick clicks and typed points are handled in order, even if Rhino is still computing the first point', async () => {
  const tab = openTab();
  await tab.do('polyline');
  let compute = () => {};
  const computed = new Promise<void>((resolve) => {
    compute = resolve;
  });
  const { runner } = tab;
  void runner.inOrder(() => computed.then(() => runner.click(O)));
  void runner.inOrder(() => runner.click([1, 0, 0]));
  tab.commands.submit('2,0');
  tab.commands.submit('');
  compute();
  await vi.waitFor(() => expect(tab.operations()).toMatchObject([{ points: [O, [1, 0, 0], [2, 0, 0]] }]));
});

test("a replaced command doesn't affect the command that has replaced it", async () => {
  const tab = openTab();
  let finish = () => {};
  const ended = tab.runner.run('Slow', async (ask) => {
    await new Promise<void>((resolve) => {
      finish = resolve;
    });
    await ask.getPoint({ prompt: 'Too late' });
    tab.state().log('never');
  });
  tab.commands.start('Circle');
  tab.commands.start('Line');
  finish();
  await ended;
  expect(tab.state().runner).toMatchObject({ name: 'Line', prompt: 'Start of line' });
  await tab.do(O, [1, 0, 0]);
  expect(tab.sent.map(({ label }) => label)).toEqual(['Line']);
  expect(tab.state().history.map(({ text }) => text)).toEqual(['Circle', 'Line']);
});

const command = vi.fn();
beforeEach(() => vi.stubGlobal('dolva', { rhino: { command } }));
afterEach(() => {
  vi.unstubAllGlobals();
  command.mockReset();
});

test('commands unknown to the viewer are sent to Rhino, and its errors are shown', async () => {
  const tab = openTab();
  await tab.do('', 'Fillet');
  expect(tab.state().history).toEqual([{ text: 'Fillet needs the model open in Rhino', kind: 'error' }]);
  tab.state().setPackage(rhinoPackage('live', []));
  command.mockResolvedValue({ status: 'busy', message: 'Dolva is working in this model.' });
  await tab.do(' Fillet ', '-_Line 0,0,0 10,0,0', '!');
  expect(command.mock.calls.map(([path, request]) => [path, request.script, request.label])).toEqual([
    [PATH, '_-Fillet', 'Fillet'],
    [PATH, '-_Line 0,0,0 10,0,0', '-_Line 0,0,0 10,0,0'],
    [PATH, '!', '!'],
  ]);
  expect(tab.state().history.at(-1)).toEqual({ text: 'Dolva is working in this model.', kind: 'error' });
});

test('Enter repeats the last command, even before Rhino has responded', async () => {
  const tab = openTab([], noAnswer);
  await tab.do('Point', O);
  expect(tab.state().runner).toMatchObject({ name: 'Point', prompt: '' });
  await tab.do('', [1, 0, 0]);
  expect(tab.operations()).toMatchObject([{ point: O }, { point: [1, 0, 0] }]);
});

test('the history shows the result of a command', async () => {
  const measure = async (_context: RhinoCommandContext, ask: RhinoQuestions) =>
    `Length = ${await ask.getLengthOrPoint({ prompt: 'Length' }, 1)}`;
  vi.spyOn(rhinoCommandTable, 'get').mockReturnValue(measure);
  const tab = openTab();
  await tab.do('length', '5');
  expect(tab.state().history.map(({ text }) => text)).toEqual(['length', 'Length = 5']);
});
