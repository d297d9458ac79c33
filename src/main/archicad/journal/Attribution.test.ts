import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Attribution } from './Attribution';

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'] }));
afterEach(() => void vi.useRealTimers());

const WALL = '00000000-0000-0000-0000-00000000000A';
const DOOR = '00000000-0000-0000-0000-00000000000B';

test('attributes all changes to a running edit that creates elements, and later only changes of these elements', () => {
  const attribution = new Attribution();
  const sourceOf = (...ids: string[]) => attribution.of(ids, false).source;
  const edit = attribution.noteEdit([], 'ac.create', 'Wall');
  expect(attribution.of([DOOR], true)).toMatchObject({ source: 'editor', op: 'ac.create', label: 'Wall' });
  edit.end([WALL]);
  expect([sourceOf(DOOR), sourceOf(DOOR, WALL)]).toEqual(['archicad', 'editor']);
  vi.advanceTimersByTime(5000);
  expect(sourceOf(WALL)).toBe('archicad');
});

test('attributes a change to the last edit of its element', () => {
  const attribution = new Attribution();
  const labels = ['Drag', 'Rotate', 'Undo: Rotate'].map((label) => {
    attribution.noteEdit([WALL], 'ac.move', label).end();
    return attribution.of([WALL], false).label;
  });
  expect(labels).toEqual(['Drag', 'Rotate', 'Undo: Rotate']);
});

test('attributes no changes to an edit that a check finds after that of the edit', () => {
  const attribution = new Attribution();
  attribution.noteEdit([WALL], 'ac.move', 'Drag').end([], true);
  expect(attribution.of([WALL], false, 'event').source).toBe('archicad');
  expect(attribution.of([WALL], false)).toMatchObject({ source: 'editor', isAssumed: true });
});

test('attributes new copies to an edit, but no elements that Archicad has refused to change', () => {
  const attribution = new Attribution();
  const edit = attribution.noteEdit([WALL], 'ac.multiply', 'Paste');
  edit.settle([DOOR], [WALL]);
  expect([WALL, DOOR].map((id) => attribution.of([id], false, 'write').label)).toEqual([null, 'Paste']);
  expect(attribution.of([WALL], false).source).toBe('archicad');
});

test('attributes all changes to a working agent, and for a minute those that its scripts have reported', () => {
  const attribution = new Attribution();
  expect(attribution.noteAgentLines([{ t: '', ids: ['no guid'] }, { t: '' }])).toBe(false);
  expect(attribution.noteAgentLines([{ t: '', ids: [WALL.toLowerCase()], op: 'move', label: null }])).toBe(
    true,
  );
  expect(attribution.of([WALL], false)).toMatchObject({ source: 'agent', op: 'move', label: null });
  expect(attribution.of([DOOR], true).source).toBe('agent');
  expect(attribution.of([DOOR], false, 'write').source).toBe('editor');
  vi.advanceTimersByTime(60_000);
  expect(attribution.of([WALL], false).source).toBe('archicad');
});
