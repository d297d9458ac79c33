import { normalize } from 'node:path';
import { expect, test } from 'vitest';
import { openPage, recordedCalls } from '../handlers/testing/openPage';
import { archicadHandlers } from './archicad';
import { testFacts } from './testing/facts';

test.each([
  [
    ['dolva:models:archicad-view', 'p', 'v', 1, true],
    ['readArchicadViewDatabase', 'p', 'v', false, true],
  ],
  [
    ['dolva:archicad:changes', 'p', '9'],
    ['readJournalTail', 'p', undefined],
  ],
  [
    ['dolva:archicad:undo', 'p', { force: 'no' }],
    ['undoArchicadStep', 'p', { force: false }],
  ],
  [
    ['dolva:archicad:call', { path: '~/House.pln', command: 'GetStories' }],
    ['archicadReadCall', { path: normalize('/home/ada/House.pln'), command: 'GetStories' }],
  ],
  // Events reach the page under the path that the page itself used.
  [
    ['dolva:models:archicad-watch', '~/House.pln'],
    ['watchArchicadProject', normalize('/home/ada/House.pln'), expect.anything(), '~/House.pln'],
  ],
])('checks and converts the arguments of a page: %j', async ([channel = '', ...args], expected) => {
  const { part, calls } = recordedCalls<Parameters<typeof archicadHandlers>[0]>();
  const page = openPage({ archicad: { handlers: archicadHandlers(part, testFacts()) } });
  await page.request(String(channel), ...args);
  expect(calls).toEqual([expected]);
});
