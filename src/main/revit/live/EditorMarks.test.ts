import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { EditorMarks } from './EditorMarks';

let marks: EditorMarks;
beforeEach(() => {
  vi.useFakeTimers();
  marks = new EditorMarks();
});
afterEach(() => void vi.useRealTimers());

test('a change counts as the editor’s during its edit and for a short time afterwards', () => {
  const end = marks.beginOp([1]);
  vi.advanceTimersByTime(60_000);
  expect([marks.isEditorChange([2, 1]), marks.isEditorChange([2]), marks.isEditorChange([])]).toEqual([
    true,
    false,
    false,
  ]);
  end([2]);
  vi.advanceTimersByTime(4000);
  expect(marks.isEditorChange([2])).toBe(true);
  vi.advanceTimersByTime(2000);
  expect(marks.isEditorChange([2])).toBe(false);
});

test('during an edit that only creates elements, every change counts as the editor’s', () => {
  const end = marks.beginOp([]);
  expect(marks.isEditorChange([7])).toBe(true);
  end([]);
  expect(marks.isEditorChange([7])).toBe(false);
});

test('each undo and each save accounts for one report', () => {
  marks.noteUndo('undo');
  expect([marks.takeUndo('redo'), marks.takeUndo('undo'), marks.takeUndo('undo')]).toEqual([
    false,
    true,
    false,
  ]);
  marks.noteUndo('redo');
  vi.advanceTimersByTime(15_001);
  expect(marks.takeUndo('redo')).toBe(false);

  const end = marks.beginSave();
  vi.advanceTimersByTime(60_000);
  end();
  vi.advanceTimersByTime(4000);
  expect([marks.takeSave(), marks.takeSave()]).toEqual([true, false]);
  marks.beginSave()();
  vi.advanceTimersByTime(6000);
  expect(marks.takeSave()).toBe(false);
});
