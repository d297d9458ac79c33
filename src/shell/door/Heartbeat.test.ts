import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Notice } from '../../shared/lifecycle';
import { Heartbeat } from './Heartbeat';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('a page counts as frozen while it doesn’t respond, but not while the browser suspends it', () => {
  const page = { onFailed: new Notice(), onRecovered: new Notice() };
  const events: string[] = [];
  page.onFailed.on(() => events.push('failed'));
  page.onRecovered.on(() => events.push('recovered'));
  let isFrozen = false;
  const heartbeat = new Heartbeat(page, () => {
    if (!isFrozen) setTimeout(() => heartbeat.noteSignOfLife(), 10);
  });
  heartbeat.noteSignOfLife();
  vi.advanceTimersByTime(60_000);
  expect(events).toEqual([]);

  isFrozen = true;
  vi.advanceTimersByTime(60_000);
  expect(events).toEqual(['failed']);
  isFrozen = false;
  heartbeat.noteSignOfLife();
  expect(events).toEqual(['failed', 'recovered']);

  heartbeat.pause();
  vi.advanceTimersByTime(60_000);
  heartbeat.noteSignOfLife();
  expect(events).toHaveLength(2);

  isFrozen = true;
  vi.advanceTimersByTime(60_000);
  // The page is reloaded.
  heartbeat.reset();
  heartbeat.noteSignOfLife();
  expect(events).toEqual(['failed', 'recovered', 'failed']);
  heartbeat.pause();
});
