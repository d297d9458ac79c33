import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { RevitLiveState } from '../../../../shared/cad/revit/link';
import { fakeDolva } from '../../../dev/fakeDolva';
import { type ShownToasts, spyOnToasts } from '../../../dev/spyOnToasts';
import { planElement, planOf } from '../../../plans/testing/planOf';
import type { RevitDocState, RevitDocStore, RevitEditor, RibbonItem } from '../editorTypes';
import { createRevitDocStore } from '../store/createRevitDocStore';
import { REVIT_3D_VIEW } from '../store/readers';
import { NOT_OPEN, type RibbonContext, revitRibbonItemState } from './availability';
import { selectByIds } from './elementIds';
import { createRevitKeys } from './keys';
import { revitRibbonTabs } from './table';

let store: RevitDocStore;
let toasts: ShownToasts;
/** Names of the called functions of `edits` and `tools`, with their simple arguments. */
let calls: string[];
/** The running tool. */
let tool: { anchor(): object | null } | null;
/** Whether the running tool can undo a step of its own sketch; undefined if it has no sketch. */
let sketching: boolean | undefined;
let press: (key: string, held?: string, keyCode?: number) => boolean;
let click: (isInDrawing: boolean) => void;

const state = () => store.getState();
const type = (letters: string) => letters.split('').every((letter) => press(letter));

const called = (prefix: string, known: object = {}): object =>
  new Proxy(known, {
    get: (_target, name) =>
      name in known
        ? Reflect.get(known, name)
        : (...args: readonly unknown[]) => {
            const texts = args.filter((arg) => typeof arg !== 'object');
            calls.push([prefix + String(name), ...texts].join(' '));
          },
  });

beforeEach(() => {
  vi.useFakeTimers();
  globalThis.dolva = fakeDolva().api;
  toasts = spyOnToasts();
  [calls, tool, sketching] = [[], null, undefined];
  store = createRevitDocStore('/house.rvt');
  const wall = planElement('Wall', '7');
  const door = planElement('Door', '8', { story: 1 });
  const stories = [0, 1].map((index) => ({ index, name: `Level ${index}`, level: 3 * index, height: 3 }));
  state().setPlan(planOf([wall, door], { app: 'revit', stories, activeStory: 0 }), null);
  state().setCatalog({ status: { bridge: { implemented_phase: 5 } } });
  const tools = called('tools.', { active: () => tool, onKey: () => false, pressed: () => sketching });
  // Keyboard shortcuts use only these parts of an editor.
  const editor = { src: '/house.rvt', store, tools, edits: called('') } as unknown as RevitEditor;
  const { onKey, onClick } = createRevitKeys(editor);
  click = onClick;
  press = (key, held = '', keyCode = 0) =>
    onKey({
      key,
      keyCode,
      shiftKey: held.includes('shift'),
      ctrlKey: held.includes('ctrl'),
      altKey: held.includes('alt'),
      metaKey: false,
      timeStamp: Date.now(),
      // Only the fields of the event that the handler reads.
    } as KeyboardEvent);
});
afterEach(() => {
  vi.useRealTimers();
});

test.each<[letters: string, selected: readonly string[], call: string]>([
  ['pn', ['7'], 'runEdit'],
  ['de', ['7'], 'deleteSelection'],
  ['MV', ['7'], 'tools.start'],
  // The ribbon has two commands for these letters, and one of them has no function yet.
  ['rt', [], 'tools.start'],
  ['hh', ['7'], 'hideElements'],
  ['rh', [], 'toggleReveal'],
])('%s with %j selected: %s', (letters, selected, call) => {
  state().setSelected(selected);
  expect(type(letters)).toBe(true);
  vi.advanceTimersByTime(400);
  expect(calls).toEqual([call]);
});

test('unavailable commands say why', () => {
  for (const letters of ['ro', 'hh', 'al']) type(letters);
  state().setLive({ state: 'offline', agentBusy: true, savedAt: null } as RevitLiveState);
  for (const letters of ['de', 'co']) {
    vi.advanceTimersByTime(400);
    type(letters);
    vi.advanceTimersByTime(400);
  }
  expect(toasts.texts).toEqual([
    'Rotate (RO) — select elements first',
    'Hide Element: select elements first',
    'Align (coming soon)',
    'Delete (DE) — Dolva is working in this model',
    'Copy (CO) — Dolva is working in this model (coming soon)',
  ]);
  expect(calls).toEqual([]);
});

const FREE: RibbonContext = {
  selection: 0,
  agentBusy: false,
  away: false,
  unshared: false,
  ready: true,
  inflight: false,
  editing: false,
  bridgePhase: 5,
};
const reload = 'Reload the Dolva bridge in Revit';

const items = revitRibbonTabs.flatMap(({ groups }) => groups.flatMap((group) => group.items));

test.each<[id: string, Partial<RibbonContext>, title: string]>([
  ['arch.wall', {}, 'Wall (WA)'],
  ['arch.wall', { ready: false, agentBusy: true }, 'Wall (WA) — Dolva is working in this model'],
  ['arch.wall', { ready: false }, 'Wall (WA) — the model is still loading'],
  ['arch.wall', { away: true }, `Wall (WA) — ${NOT_OPEN}`],
  ['mod.properties', { away: true }, 'Properties (PP)'],
  ['arch.wall', { bridgePhase: null }, 'Wall (WA) — waiting for the Revit bridge to answer'],
  [
    'arch.wall',
    { bridgePhase: 2 },
    `Wall (WA) — this Revit bridge implements Phase 2; placing elements needs Phase 3. ${reload}`,
  ],
  ['mod.delete', { selection: 1, inflight: true }, 'Delete (DE) — an edit is being applied in Revit'],
  ['mod.delete', { selection: 1, inflight: true, editing: true }, 'Delete (DE)'],
  ['mod.move', { selection: 1, inflight: true, editing: true }, 'Move (MV)'],
  // The centre of the elements is not known yet.
  [
    'mod.rotate',
    { selection: 1, inflight: true, editing: true },
    'Rotate (RO) — an edit is being applied in Revit',
  ],
  ['col.sync', { unshared: true }, 'Synchronize with Central — not a workshared model'],
  ['mod.properties', { agentBusy: true, bridgePhase: 0 }, 'Properties (PP)'],
])('%s with %j: %s', (id, context, title) => {
  const state = revitRibbonItemState(items.find((item) => item.id === id) as RibbonItem, {
    ...FREE,
    ...context,
  });
  expect(state).toMatchObject({ title, disabled: title.includes('—') });
});

test('every item of the ribbon has its own id', () => {
  const ids = items.map(({ id }) => id);
  expect(ids.filter((id, at) => ids.indexOf(id) !== at)).toEqual([]);
});

test('only tools with the same settings share the name under which these are stored', () => {
  const tools = items.flatMap(({ tool }) => tool ?? []);
  const others = tools.filter(({ tool, settings }) => {
    const first = tools.find((each) => each.tool === tool);
    return settings?.values !== first?.settings?.values;
  });
  expect(others.map(({ tool }) => tool)).toEqual([]);
});

test('Create Similar starts the tool with the type of the selection, or says that there is none', () => {
  const wall = planElement('Wall', '7', {
    category: 'Walls',
    family: 'Basic Wall',
    typeName: 'Brick',
    typeId: 40,
  });
  const tree = planElement('Object', '8', { category: 'Roads' });
  state().setPlan(planOf([wall, tree], { app: 'revit', activeStory: 0 }), null);
  state().setCatalog({ categories: [{ builtin: 'OST_Walls', name: 'Walls' }] });
  for (const id of ['7', '8']) {
    state().setSelected([id]);
    type('cs');
  }
  expect(calls).toEqual(['tools.start']);
  expect(state().placement).toMatchObject({
    tool: 'wall',
    type: { id: 40, name: 'Brick', category: 'OST_Walls' },
  });
  expect(toasts.texts).toEqual([
    'Create Similar: Roads cannot be drawn in the editor yet; ask Dolva in the chat',
  ]);
});

test('two letters are a shortcut only if typed quickly', () => {
  press('r');
  vi.advanceTimersByTime(1200);
  press('h');
  expect(calls).toEqual([]);
  press('r');
  expect(calls).toEqual(['resetOverrides']);
});

test('two letters are a shortcut on a Russian keyboard', () => {
  press('к', '', 82);
  press('р', '', 72);
  expect(calls).toEqual(['toggleReveal']);
});

const sentence = (text: string) => () => {
  for (const letter of text) {
    press(letter);
    vi.advanceTimersByTime(150);
  }
};

test.each<[what: string, act: () => void]>([
  ['a sentence that begins with its letters', sentence('describe this door')],
  ['a sentence that ends with its letters', sentence('open inside')],
  ['a sentence after the shortcut of a tool', sentence('wade')],
  ['Escape', () => type('de') && press('Escape')],
  [
    'Undo',
    () => {
      type('de');
      press('Control', 'ctrl');
      press('z', 'ctrl');
    },
  ],
  ['a click beside the drawing', () => type('de') && click(false)],
  ['another selection', () => type('de') && state().setSelected(['8'])],
])('%s deletes nothing', (_what, act) => {
  state().setSelected(['7']);
  act();
  vi.advanceTimersByTime(2000);
  expect(calls.filter((call) => !call.startsWith('tools.'))).toEqual([]);
});

test('a click in the drawing runs the shortcut typed just before it, once', () => {
  state().setSelected(['7']);
  type('de');
  click(true);
  expect(calls).toEqual(['deleteSelection']);
  vi.advanceTimersByTime(2000);
  expect(calls).toHaveLength(1);
});

test('letters are shortcuts again after a pause, and slow letters wait longer', () => {
  state().setSelected(['7']);
  sentence('describe')();
  expect(toasts.texts).toEqual(['You are typing in the drawing. Click the message box to write to Dolva.']);
  vi.advanceTimersByTime(1200);
  press('d');
  vi.advanceTimersByTime(800);
  press('e');
  vi.advanceTimersByTime(1100);
  expect(calls).toEqual([]);
  vi.advanceTimersByTime(100);
  expect(calls).toEqual(['deleteSelection']);
});

test('while a tool draws, letters force a snap, and Undo first cancels the unfinished line', () => {
  tool = { anchor: () => ({ x: 0, y: 0 }) };
  type('sp');
  press('z', 'ctrl');
  tool = { anchor: () => null };
  press('z', 'ctrl shift');
  expect(calls).toEqual(['tools.snapOverride perpendicular', 'tools.escape', 'undo', 'redo']);
  sketching = false;
  press('z', 'ctrl');
  expect(calls.slice(4)).toEqual(['tools.command place.undo']);
});

test('Escape cancels one thing at a time', () => {
  state().setAreaSelect(true);
  state().setSelected(['7']);
  const left = (): Partial<RevitDocState> => ({ selected: state().selected, areaSelect: state().areaSelect });
  press('Escape');
  expect(left()).toEqual({ selected: [], areaSelect: true });
  press('Escape');
  expect(left()).toEqual({ selected: [], areaSelect: false });
  expect(press('Escape')).toBe(false);
  expect(press('Delete')).toBe(false);
});

test('elements are selected by their ids on any level', () => {
  selectByIds(store, '8; 99,100 7');
  expect([state().selected, state().activeViewId]).toEqual([['8', '7'], 'plan:1']);
  expect(toasts.texts.at(-1)).toBe('2 selected; not on the plan: 99, 100');
  state().openView(REVIT_3D_VIEW);
  selectByIds(store, '5');
  expect([state().selected, state().activeViewId]).toEqual([['8', '7'], '3d']);
  expect(toasts.texts.at(-1)).toBe('No element with id 5 is on the plan');
});
