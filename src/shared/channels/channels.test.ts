import { expect, test } from 'vitest';
import { CHANNEL_LISTS, CHANNELS } from '.';
import type { ChannelRow } from './table';

const rows: readonly (readonly [key: string, row: ChannelRow])[] = Object.entries(CHANNELS);

test('keys are the names of their channels in capitals, and channels and methods are unique', () => {
  for (const [key, { channel }] of rows) {
    expect(channel).toMatch(/^dolva:[a-z-]+:[a-z0-9-]+$/);
    expect(key).toBe(channel.replace('dolva:', '').replaceAll(/[:-]/g, '_').toUpperCase());
  }
  expect(new Set(rows.map(([, { channel }]) => channel)).size).toBe(rows.length);
  const methods = rows.filter(([, { method }]) => method).map(([, row]) => `${row.namespace}.${row.method}`);
  expect(new Set(methods).size).toBe(methods.length);
  expect(Object.values(CHANNEL_LISTS).flatMap(Object.keys)).toHaveLength(rows.length);
});
