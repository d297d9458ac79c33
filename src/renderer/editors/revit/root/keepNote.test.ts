import { afterEach, expect, test, vi } from 'vitest';
import { fakeDolva } from '../../../dev/fakeDolva';
import { storyPlanView } from '../store/readers';
import { textTool } from '../tools/annotations/text';
import { ToolHand } from '../tools/testing/ToolHand';
import { keepNote } from './keepNote';

afterEach(() => {
  vi.useRealTimers();
});

test('a text note is stored while the user types without a pause', () => {
  vi.useFakeTimers();
  const keep = vi.fn();
  vi.stubGlobal('dolva', fakeDolva({ unsent: { keep, take: async () => ({}) } }).api);
  const hand = new ToolHand();
  const { store } = hand;
  const end = keepNote(store);
  hand.take(textTool);
  hand.click([1, 2]);
  for (let typed = 1; typed <= 10; typed++) {
    store.getState().updateTextEdit({ value: 'x'.repeat(typed) });
    vi.advanceTimersByTime(100);
  }
  expect(keep.mock.lastCall?.[2]).toMatchObject({ value: expect.stringMatching(/^x{6,}$/) });
  end();
});

test('a text note survives closing its tab, and is not sent to Revit in the meantime', async () => {
  const kept = new Map<string, unknown>();
  const unsent = {
    take: async (place: string) => (kept.has(place) ? { note: kept.get(place) } : {}),
    keep: (place: string, _: string, note: unknown) => void kept.set(place, JSON.parse(JSON.stringify(note))),
  };
  vi.stubGlobal('dolva', fakeDolva({ unsent }).api);
  const first = new ToolHand();
  const end = keepNote(first.store);
  first.take(textTool);
  first.click([1, 2]);
  first.store.getState().updateTextEdit({ value: 'By others' });
  end();
  first.tools.dispose();
  expect(first.created).toEqual([]);

  const second = new ToolHand();
  second.store.getState().openView(storyPlanView(1, second.store.getState().plan));
  const endSecond = keepNote(second.store);
  await expect.poll(() => second.store.getState().textEdit?.value).toBe('By others');
  expect(second.store.getState().activeViewId).toBe('plan:0');
  second.take(textTool);
  second.tools.command('place.commitText');
  expect(second.created).toHaveLength(1);
  expect([...kept.values()]).toEqual([null]);
  endSecond();
});
