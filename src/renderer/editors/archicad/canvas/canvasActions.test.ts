import { beforeEach, expect, test, vi } from 'vitest';
import type { ArchicadLiveState } from '../../../../shared/cad/archicad/link';
import type { PlanCanvasHandle } from '../../../plans/canvas/planCanvasTypes';
import { at, box, rectangle } from '../../../plans/testing/house';
import { planElement, planOf, sceneOf } from '../../../plans/testing/planOf';
import { planPointer } from '../../../plans/testing/planPointer';
import type { ArchicadEditor, ArchicadEditorStore } from '../editorTypes';
import { createArchicadEditorStore } from '../store/createArchicadEditorStore';
import { commandInProgress } from '../store/readers';
import { canvasActions } from './canvasActions';
import { selectionHandles } from './selectionHandles';
import { hasNoteField } from './ViewAnnotations';

/** In px per metre: the reach of 8 px is 16 cm. */
const SCALE = 50;

const wall = (guid: string, y: number) =>
  planElement('Wall', guid, {
    cut: [rectangle(0, y - 0.5, 5, y + 0.5)],
    box: box([0, y - 0.5, 5, y + 0.5], 0, 2.7),
    wall: { a: at(0, y), b: at(5, y), z: 0, width: 1, left: 0.5, right: 0.5, flipped: false },
  });
const note = planElement('Text', 'note', {
  text: {
    position: at(10, 10),
    angle: 0,
    height: 2.5,
    text: 'Hall\r\nway',
    pen: 1,
    style: { boxWidth: 20, boxHeight: 10 },
  },
  box: box([10, 9, 12, 10], 0, 0),
});
const square = (from: number, to: number) => [at(from, from), at(to, from), at(to, to), at(from, to)];
const slab = planElement('Slab', 'slab', {
  slab: { outline: square(20, 30), holes: [square(22, 24)], level: 0, thickness: 0.2 },
  cut: [square(20, 30)],
  box: box([20, 20, 30, 30], 0, 0.2),
});
const PLAN = planOf([wall('a', 0), wall('b', 3), note, slab], {
  stories: [{ index: 0, name: 'Ground', level: 0, height: 3, viewScale: 100 }],
  activeStory: 0,
});

const EDIT = { id: '1', label: '', createdAt: 0, databaseId: null, revision: null };

let store: ArchicadEditorStore;
let actions: ReturnType<typeof canvasActions>;
const begin = vi.fn();
const dragStart = vi.fn();
const runEdit = vi.fn(async () => ({ status: 'done' }));
const state = () => store.getState();

const pointer = (x: number, y: number) => planPointer(x, y, SCALE);
const click = (id: string | null, additive = false) => actions.onPick(id, additive, pointer(1, 1));

beforeEach(() => {
  store = createArchicadEditorStore('/house.pln');
  state().setPlan(PLAN, null);
  state().setLive({ state: 'live', tracking: true } as ArchicadLiveState);
  begin.mockReset().mockReturnValue('box');
  dragStart.mockReset().mockReturnValue(false);
  const canvas: Partial<PlanCanvasHandle> = { view: () => ({ ox: 0, oy: 0, scale: SCALE }) };
  // The parts of the editor that clicks and drags use.
  const editor = {
    store,
    areas: { begin, dragStart },
    edits: { runEdit },
    canvas: () => canvas,
    tools: { start: () => state().setModifyTool('drag') },
  } as unknown as ArchicadEditor;
  actions = canvasActions(editor, () => sceneOf(PLAN));
});

test('a click selects an element; on an empty place it clears the selection first, then starts an area', () => {
  click('a');
  click('b', true);
  click('a');
  expect(state().selected).toEqual(['a', 'b']);
  click('a', true);
  expect(state().selected).toEqual(['b']);
  expect(click(null)).toBeUndefined();
  expect(state().selected).toEqual([]);
  expect(click(null)).toBe('box');
  store.getState().setSelectionTool('marquee');
  expect(click('a')).toBe('box');
  expect(state().selected).toEqual([]);
});

test('a drag moves the selection if it starts on its lines or points, and otherwise selects an area', () => {
  state().setSelected(['a']);
  expect(actions.onDragStart(pointer(2, 0.4))).toBe(false);
  expect(actions.onDragStart(pointer(2, 3))).toBe(false);
  expect(dragStart).toHaveBeenCalledTimes(2);
  expect(actions.onDragStart(pointer(2, 0.1))).toBe(true);
  expect(state().modifyTool).toBe('drag');

  state().setModifyTool(null);
  state().setLive({ state: 'offline', tracking: false } as ArchicadLiveState);
  expect(actions.onDragStart(pointer(2, 0.1))).toBe(false);
});

test('an element that is still being moved is selected and dragged on at its new position', () => {
  state().addSent({ ...EDIT, spec: { op: 'ac.move', by: [0, 3, 0] }, ids: ['a'] });
  actions.onPick('b', false, pointer(2, 3));
  expect(state().selected).toEqual(['a']);
  // The field would jump away from the element until Archicad has moved it.
  expect(hasNoteField(state())).toBe(false);
  // Nothing is drawn any more at the position that the plan still has.
  expect(actions.onDragStart(pointer(2, 0))).toBe(false);
  expect(dragStart).toHaveBeenCalledOnce();
  // An end would be dragged alone, from the position that the plan has.
  expect(actions.onDragStart(pointer(4.95, 3))).toBe(true);
  expect(state().modifyTool).toBeNull();

  expect(actions.onDragStart(pointer(2, 3))).toBe(true);
  expect(state().modifyTool).toBe('drag');
});

test('an element has no handles while an edit that moves, reshapes or deletes it waits for Archicad', () => {
  state().setSelected(['a', 'b', 'slab']);
  const nodes = () => selectionHandles(state(), sceneOf(PLAN)).nodes;
  expect(nodes()).toEqual([at(0, 0), at(5, 0), at(0, 3), at(5, 3), ...square(20, 30), ...square(22, 24)]);
  state().setPending([
    { ...EDIT, spec: { op: 'ac.move', by: [0, 1, 0] }, ids: ['a'] },
    { ...EDIT, spec: { op: 'ac.delete' }, ids: ['slab'] },
  ]);
  expect(nodes()).toEqual([at(0, 3), at(5, 3)]);
  const reshape = { op: 'ac.geom', command: 'setGeometry', fields: { endCoordinate: at(4, 3) } } as const;
  state().setPending([{ ...EDIT, spec: { op: 'batch', specs: [reshape], label: '' }, ids: ['b'] }]);
  expect(nodes()).toEqual([at(0, 0), at(5, 0), ...square(20, 30), ...square(22, 24)]);
});

test('a section has no handles, because its elements are not at their positions in the plan', () => {
  state().setSelected(['a']);
  state().openView({ id: 'db:s', kind: 'database', title: 'Section', databaseId: 's', dbKind: 'Section' });
  expect(selectionHandles(state(), sceneOf(PLAN)).nodes).toEqual([]);
});

test('a double click opens a selected text, except at its corners', () => {
  actions.onDoubleClickAt(pointer(10.6, 9.7));
  expect(state().inPlaceText).toBeNull();
  state().setSelected(['note']);
  actions.onDoubleClickAt(pointer(10.05, 9.95));
  expect(state().inPlaceText).toBeNull();
  actions.onDoubleClickAt(pointer(10.6, 9.7));
  expect(state().inPlaceText).toMatchObject({ text: 'Hall\nway', anchor: 'LeftTop', heightMm: 2.5 });
  // The click that closes the text does nothing else.
  click('a');
  expect(state().selected).toEqual(['note']);
});

test('a text is sent with the revision at which it was opened', () => {
  const setRevision = (revision: string) =>
    state().setLive({ state: 'live', tracking: true, revision } as ArchicadLiveState);
  setRevision('s.1.a');
  state().setSelected(['note']);
  actions.onDoubleClickAt(pointer(10.6, 9.7));
  setRevision('s.2.b');
  state().inPlaceText?.onCommit('Lobby', {});
  expect(runEdit).toHaveBeenCalledWith(expect.anything(), ['note'], null, 's.1.a');
});

test('a click on an end of a selected wall opens the pet palette, and a first click on a hole picks the hole', () => {
  state().setSelected(['a']);
  actions.onPick('a', false, pointer(5.1, 0));
  expect(state().petPalette).toMatchObject({ active: 'pet.moveEnd', feature: { which: 'endCoordinate' } });
  // The open palette does not count as a command in progress: the user may also want to delete the element.
  expect(commandInProgress(state())).toBe(false);
  state().setModifyTool(null);
  expect(state().petPalette).toBeNull();

  state().setSelected(['slab']);
  actions.onPick('slab', false, pointer(22, 23));
  expect(state()).toMatchObject({ pickedHole: { id: 'slab', contour: 1 }, petPalette: null });
  actions.onPick('slab', false, pointer(22, 23));
  expect(state()).toMatchObject({ pickedHole: null, petPalette: { active: 'pet.insertNode' } });
  state().setModifyTool(null);
  actions.onPick('slab', false, pointer(22, 23));
  click(null);
  expect(state().pickedHole).toBeNull();
});
