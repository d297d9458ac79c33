import { describe, expect, test } from 'vitest';
import {
  fileNameOf,
  formatBytes,
  formatClock,
  formatCost,
  formatCount,
  formatDuration,
  formatRelativeTime,
  hashString,
  initials,
  middleEllipsis,
  narrowText,
} from './text';

test.each([
  ['ada lovelace', 'x', 'AL'],
  ['Ludwig  Mies van der Rohe', 'x', 'LM'],
  ['😀 Lee', 'x', '😀L'],
  ['', 'bob', 'B'],
  ['  ', 'bob', 'B'],
  [null, '', 'U'],
])('initials of %j, or of %j: %s', (name, fallback, expected) => {
  expect(initials(name, fallback)).toBe(expected);
});

test('the hash is an unsigned 32-bit number', () => {
  expect([hashString(''), hashString('abc')]).toEqual([5381, 193485963]);
  expect(hashString('a long enough text to overflow')).toBeGreaterThanOrEqual(0);
});

test.each([
  ['/plans/Ground floor.pln', 'Ground floor.pln'],
  ['C:\\plans\\a.rvt', 'a.rvt'],
  ['/plans/', '/plans/'],
])('the file name of %s is %s', (path, expected) => {
  expect(fileNameOf(path)).toBe(expected);
});

test('a long text is shortened in the middle', () => {
  expect(middleEllipsis('short')).toBe('short');
  expect(middleEllipsis('abcdefghij', 7)).toBe('abc…hij');
  expect(middleEllipsis('abcdefghij', 1)).toBe('…');
});

describe('formatted numbers', () => {
  const HOUR = 3_600_000;
  test.each([
    [formatBytes(null), ''],
    [formatBytes(1023), '1023 B'],
    [formatBytes(1536), '2 KB'],
    [formatBytes(5.25 * 1024 ** 2), '5.3 MB'],
    [formatBytes(1.5 * 1024 ** 3), '1.50 GB'],
    [formatClock(-5), '00:00'],
    [formatClock(249_999), '04:09'],
    [formatClock(HOUR + 249_000), '1:04:09'],
    [formatDuration(4_600), '5s'],
    [formatDuration(125_000), '2m 05s'],
    [formatDuration(HOUR + 300_000), '1h 05m'],
    [formatCount(999), '999'],
    [formatCount(1_234), '1.2k'],
    [formatCount(123_456), '123k'],
    [formatCount(1_500_000), '1.5M'],
    [formatCount(12_345_678), '12M'],
    [formatCost(null), '—'],
    [formatCost(0), '$0.00'],
    [formatCost(0.00123), '$0.0012'],
    [formatCost(0.1234), '$0.123'],
    [formatCost(12.345), '$12.35'],
  ])('%s is %s', (actual, expected) => {
    expect(actual).toBe(expected);
  });
});

test('relative times become a date after a week', () => {
  const now = Date.parse('2026-03-10T12:00:00Z');
  const ago = (minutes: number) => formatRelativeTime(new Date(now - minutes * 60_000).toISOString(), now);
  const DAY = 24 * 60;
  expect([-3, 0.9, 59, 60, DAY - 1, DAY, 7 * DAY - 1].map(ago)).toEqual([
    'just now',
    'just now',
    '59m ago',
    '1h ago',
    '23h ago',
    '1d ago',
    '6d ago',
  ]);
  expect(ago(7 * DAY)).toBe(new Date(now - 7 * DAY * 60_000).toLocaleDateString());
  expect(formatRelativeTime('no time')).toBe('');
});

test('wide characters become ordinary ones, and other signs are kept', () => {
  expect(narrowText('＠２，５　ｍ² ½ 壁')).toBe('@2,5　m² ½ 壁');
});
