import { beforeEach, expect, test } from 'vitest';
import { spyOnToasts } from '../../../../dev/spyOnToasts';
import { planElement } from '../../../../plans/testing/planOf';
import type { RevitTypeRecord } from '../../editorTypes';
import { storyPlanView } from '../../store/readers';
import { ToolHand } from '../testing/ToolHand';
import { wallTool } from '../wall';
import { textTool } from './text';
import { commitNote, textSizeOf } from './textNotes';

let hand: ToolHand;
const state = () => hand.store.getState();
const type = (value: string) => state().updateTextEdit({ value });
/** Completes the note although no tool may be running. */
const enter = () =>
  commitNote({ store: hand.store, edits: hand.edits, creates() {}, placed() {}, publish() {}, redraw() {} });

const textType = (name: string): RevitTypeRecord => ({
  id: 5,
  name,
  family: 'Text',
  category: { builtin: 'OST_TextNotes', name: 'Text Notes' },
});

beforeEach(() => {
  hand = new ToolHand();
});

test.each([
  ['2.5mm Arial', 2.5],
  ['Arial 3,5 MM', 3.5],
  ['3/32" Arial', 2.38125],
  ['Notes', 2.5],
])('the text height of the type %j is %d mm', (name, size) => {
  expect(textSizeOf(name)).toBeCloseTo(size);
});

test('a click, a text and Enter create a note with the alignment chosen in the ribbon', async () => {
  hand.types = [textType('2.5mm Arial')];
  hand.take(textTool);
  await expect.poll(() => state().placement?.type?.id).toBe(5);
  hand.tools.command('place.alignRight');
  hand.click([1, 2]);
  expect(state().toolUi?.phase).toBe('typing');
  type('By others\r\nsee A101  \n');
  hand.tools.command('place.commitText');
  expect(hand.created[0]).toMatchObject({
    label: 'Create Text',
    viewId: 20,
    annotation: true,
    ops: [
      {
        kind: 'Text',
        count: 1,
        data: {
          view: { id: 20 },
          point: [1, 2],
          text: 'By others\nsee A101',
          type: { id: 5 },
          align: 'right',
        },
        expected: {
          category: { builtin: 'OST_TextNotes' },
          owner_view: 20,
          annotation: { text: 'By others\nsee A101' },
        },
      },
    ],
  });
  expect(hand.placed[0]).not.toHaveProperty('width_mm');
  expect(state()).toMatchObject({ textEdit: null, tool: 'text', toolUi: { phase: 'start', chain: 1 } });
});

test('a note that is being typed when its tab closes is created', () => {
  hand.take(textTool);
  hand.click([1, 2]);
  type('By others');
  hand.tools.dispose();
  expect(hand.created).toMatchObject([{ ops: [{ data: { text: 'By others' } }] }]);
});

test.each([
  [[4, 0], { point: [1, 2], width_mm: 30 }],
  [[-2, 3], { point: [-2, 3], width_mm: 30 }],
  [[1.2, 1], { point: [1, 2] }],
  [[1.03, 2], { point: [1, 2] }],
] as const)('a drag from 1, 2 to %j creates a note with %j', ([x, y], data) => {
  hand.take(textTool);
  hand.press(1, 2);
  hand.move(x, y);
  hand.release(x, y);
  type('Note');
  hand.tools.command('place.commitText');
  expect(hand.placed[0]).toEqual({ view: { id: 20 }, text: 'Note', ...data });
});

test('with a leader, the first click sets its end, and Escape goes back one step at a time', () => {
  hand.take(textTool);
  hand.tools.command('place.leader');
  hand.click([0, 0]);
  expect(hand.hint).toBe('Click where the text goes.');
  hand.tools.escape();
  hand.click([3, 3], [4, 4]);
  type('Dropped');
  hand.tools.escape();
  expect(state()).toMatchObject({ textEdit: null, tool: 'text' });
  hand.click([5, 5], [6, 6]);
  type('Kept');
  // A click on the plan completes the note and doesn't start another one.
  hand.click([7, 7]);
  expect(hand.placed).toMatchObject([{ text: 'Kept', point: [6, 6], leader: { to: [5, 5] } }]);
  expect(state().textEdit).toBeNull();
});

test('switching to another view or tool places the note where it was begun', () => {
  const upper = () => storyPlanView(1, state().plan);
  hand.take(textTool, { align: 1 });
  hand.click([1, 2]);
  type('On Level 1');
  state().openView(upper());
  hand.take(textTool);
  hand.click([1, 2]);
  type('On Level 2');
  hand.tools.start(wallTool);
  expect(hand.created.map(({ viewId, story }) => [viewId, story])).toEqual([
    [20, 0],
    [21, 1],
  ]);
  expect(hand.placed[0]).toMatchObject({ view: { id: 20 }, align: 'center' });
});

test('a refused note is reopened once no other tool is in use', async () => {
  hand.refuses = true;
  hand.take(textTool);
  hand.click([1, 2]);
  type('On Level 1');
  state().openView(storyPlanView(1, state().plan));
  hand.take(wallTool);
  await expect.poll(() => hand.created.length).toBe(1);
  await new Promise((resolve) => setTimeout(resolve));
  expect(state()).toMatchObject({ textEdit: null, activeViewId: 'plan:1' });
  hand.tools.escape();
  await expect.poll(() => state().textEdit?.value).toBe('On Level 1');
  expect(state().activeViewId).toBe('plan:0');

  hand.refuses = false;
  enter();
  expect(hand.created[1]).toBe(hand.created[0]);
  await new Promise((resolve) => setTimeout(resolve));
  expect(state().textEdit).toBeNull();
});

test.each([
  ['Oak', 'Oak\n', undefined],
  ['Oak', ' ', undefined],
  ['Oak', 'Ash ', 'Ash'],
])('editing a note from %j to %j sends %j', (original, value, text) => {
  const view = storyPlanView(0, state().plan);
  const at = { x: 0, y: 0 };
  const note = {
    mode: 'edit',
    at,
    widthMm: null,
    value,
    original,
    id: '7',
    viewId: 20,
    story: 0,
    view,
  } as const;
  state().setTextEdit(note);
  enter();
  expect(state().textEdit).toBeNull();
  expect(hand.edited).toEqual(text ? [{ edit: { type: 'text', text }, ids: ['7'] }] : []);
});

test('a note that somebody has changed in Revit since it was opened is not overwritten unseen', async () => {
  const { texts } = spyOnToasts();
  const at = { x: 0, y: 0 };
  hand = new ToolHand([planElement('Text', '7', { annotation: { kind: 'text', point: at, text: 'Ash' } })]);
  const view = storyPlanView(0, state().plan);
  const place = { at, widthMm: null, id: '7', viewId: 20, story: 0, view };
  state().setTextEdit({ ...place, mode: 'edit', value: 'Beech', original: 'Oak' });
  enter();
  expect(texts).toEqual(['Edit Text: this note now says “Ash” in Revit. Enter replaces it, Esc keeps it.']);
  await expect.poll(() => state().textEdit?.value).toBe('Beech');
  expect(hand.edited).toEqual([]);
  enter();
  expect(hand.edited).toEqual([{ edit: { type: 'text', text: 'Beech' }, ids: ['7'] }]);
});
