import { expect, test } from 'vitest';
import { createRevitDocStore } from '../store/createRevitDocStore';
import { revitStatusText } from './statusText';

test.each([
  ['open', 'Reading Level 2… 1 / 3 levels'],
  ['closed', 'Revit was closed after 1 of 3 levels: open the model there to see the others'],
] as const)('the text for missing levels while the document is %s', (document, text) => {
  const state = createRevitDocStore('/house.rvt').getState();
  const live = { document } as NonNullable<typeof state.live>;
  const levelProgress = { level: 'Level 2', done: 1, total: 3 };
  expect(revitStatusText({ ...state, phase: 'ready', live, levelProgress })).toBe(text);
});
