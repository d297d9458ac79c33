import { expect, test } from 'vitest';
import { openPage, recordedCalls } from '../handlers/testing/openPage';
import { type Revit, revitHandlers } from './revit';

test('edits carry the revision that Revit was last seen at', async () => {
  const { part, calls } = recordedCalls<Revit>({ liveState: { revision: 'r1' }, idsOf: [3] });
  const page = openPage({ revit: { handlers: revitHandlers(part, { home: '/home/ann' }) } });
  expect(await page.request('dolva:revit:ops', 'a.rvt', {})).toMatchObject({ httpStatus: 400 });
  const batch = { operations: [{ op: 'revit.move' }, { op: 'revit.copy' }] };
  await page.request('dolva:revit:ops', 'a.rvt', batch);
  expect(calls.at(-1)).toEqual(['edit', 'a.rvt', 'ops', batch, 'ops', [3], 'revit.move, revit.copy']);
  await page.request('dolva:revit:undo', 'a.rvt');
  const body = {
    key: expect.any(String),
    steps: 1,
    expected: { revision: 'r1' },
    options: { activate: true },
  };
  expect(calls.at(-1)).toEqual(['edit', 'a.rvt', 'undo', body, 'undo', [], 'revit.undo']);
});
