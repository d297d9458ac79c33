import { expect, test } from 'vitest';
import { openPage, recordedCalls } from '../handlers/testing/openPage';
import { type Archicad, archicadHandlers } from './archicad';

test.each([
  [
    ['dolva:models:archicad-view', 'p', 'v', 1, true],
    ['readView', 'p', 'v', false, true],
  ],
  [
    ['dolva:archicad:changes', 'p', '9'],
    ['changes', 'p', 200],
  ],
])('shapes what a page passes: %j', async ([channel = '', ...args], expected) => {
  const { part, calls } = recordedCalls<Archicad>();
  const page = openPage({ archicad: { handlers: archicadHandlers(part) } });
  await page.request(String(channel), ...args);
  expect(calls).toEqual([expected]);
});
