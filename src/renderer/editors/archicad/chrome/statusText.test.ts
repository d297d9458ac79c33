import { expect, test } from 'vitest';
import type { ArchicadEditorState } from '../editorTypes';
import { createArchicadEditorStore } from '../store/createArchicadEditorStore';
import { statusPrompt } from './statusText';

const toolUi = {
  id: 'wall',
  ribbonId: 'tool.wall',
  label: 'Wall',
  phase: 'end',
  warning: null,
  chain: 0,
  hint: 'Enter End Node of Wall.',
  typed: null,
  snapLabel: null,
};
const view = (dbKind: string): Partial<ArchicadEditorState> => ({
  openViews: [{ id: 'db:1', kind: 'database', title: '', databaseId: '1', dbKind }],
});

test.each<[Partial<ArchicadEditorState>, string | RegExp]>([
  [{}, /^Click an Element/],
  [{ selected: ['a'] }, ''],
  [{ selected: ['a'], tool: 'marquee' }, 'Enter First Node of Marquee Area.'],
  [view('Worksheet'), /^Click an Element/],
  [view('Section'), /^Views other than floor plans/],
  [{ toolUi }, 'Enter End Node of Wall.'],
  [{ toolUi: { ...toolUi, typed: '3.5', snapLabel: 'Corner' } }, 'Enter End Node of Wall. · 3.5 · Corner'],
  [{ toolUi, boxPending: true }, 'Complete Selection Rectangle.'],
  [{ boxPending: true, areaDraft: { shape: 'polygon', nodes: 5 } }, 'Enter Next Node of Selection Polygon.'],
  [
    { boxPending: true, areaDraft: { shape: 'rotatedRect', nodes: 1 } },
    'Enter Rotation Vector of Selection Rectangle.',
  ],
])('with the state %j, the prompt is %s', (changes, prompt) => {
  const state = createArchicadEditorStore('/house.pln').getState();
  expect(statusPrompt({ ...state, ...changes })).toEqual(
    typeof prompt === 'string' ? prompt : expect.stringMatching(prompt),
  );
});
