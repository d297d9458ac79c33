import { expect, test } from 'vitest';
import { activeElapsedMs } from './runTiming';

const started_at = '2024-01-01T10:00:00.000Z';
const at = (seconds: number) => Date.parse(started_at) + seconds * 1000;

test.each([
  ['no pause', {}, 60_000],
  ['an earlier pause', { paused_ms: 20_000 }, 40_000],
  ['the clock stands still during a pause', { paused_ms: 5_000, paused_since: at(30) }, 25_000],
  ['the time is never negative', { paused_ms: 90_000 }, 0],
])('%s', (_name, pauses, worked) => {
  expect(activeElapsedMs({ started_at, ...pauses }, 60_000)).toBe(worked);
});
