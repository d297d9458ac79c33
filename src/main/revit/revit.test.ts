import { normalize } from 'node:path';
import { expect, test } from 'vitest';
import { openPage, recordedCalls } from '../handlers/testing/openPage';
import { revitHandlers } from './revit';

test('edits include the last known revision of Revit', async () => {
  const { part, calls } = recordedCalls<Parameters<typeof revitHandlers>[0]>({
    revitLiveState: { revision: 'r1' },
  });
  const page = openPage({ revit: { handlers: revitHandlers(part, { home: '/home/ada', env: {} }) } });
  expect(await page.request('dolva:revit:ops', 'a.rvt', {})).toMatchObject({ httpStatus: 400 });
  const batch = { operations: [{ op: 'revit.update', element_ids: [3] }, { op: 'revit.delete' }] };
  await page.request('dolva:revit:ops', 'a.rvt', batch);
  expect(calls.at(-1)).toEqual(['revitEditCall', 'a.rvt', 'ops', batch, [3], 'revit.update, revit.delete']);
  await page.request('dolva:revit:undo', '~/a.rvt');
  const body = {
    key: expect.any(String),
    steps: 1,
    expected: { revision: 'r1' },
    options: { activate: true },
  };
  expect(calls.at(-1)).toEqual([
    'revitEditCall',
    normalize('/home/ada/a.rvt'),
    'undo',
    body,
    [],
    'revit.undo',
  ]);
});
