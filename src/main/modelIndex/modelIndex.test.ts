import { expect, test } from 'vitest';
import { openPage, recordedCalls } from '../handlers/testing/openPage';
import { type ModelIndex, modelIndexHandlers } from './modelIndex';

test.each([
  [
    ['p', ['/a', 5]],
    ['index', 'p', ['/a']],
  ],
  [
    ['p', '/a'],
    ['status', 'p'],
  ],
])('passes on only lists of folders: %j', async (args, expected) => {
  const { part, calls } = recordedCalls<ModelIndex>();
  const page = openPage({ modelIndex: { handlers: modelIndexHandlers(part) } });
  await page.request('dolva:models:index-start', ...args);
  expect(calls).toEqual([expected]);
});
