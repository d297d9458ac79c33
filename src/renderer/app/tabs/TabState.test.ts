import { beforeEach, expect, test, vi } from 'vitest';
import { fakeDolva } from '../../dev/fakeDolva';
import { resetAllStores } from '../auth/resetAllStores';
import { makeFileTab } from './documents';
import { EditorTabsStore } from './EditorTabsStore';
import { TabState } from './TabState';

beforeEach(() => {
  globalThis.dolva = fakeDolva().api;
});

test('a state is created once for each tab, and ends with the tab or the session', () => {
  const end = vi.fn();
  const drafts = new TabState((tabId) => ({ tabId }), end);
  const [a, b] = ['/a', '/b'].map((path) => makeFileTab(path));
  if (!a || !b) throw new Error('no tabs');
  EditorTabsStore.getState().restoreTabs([a, b], a.id);
  const ofA = drafts.of(a.id);
  const ofB = drafts.of(b.id);

  EditorTabsStore.getState().setActive(b.id);
  expect(drafts.of(a.id)).toBe(ofA);
  EditorTabsStore.getState().closeTab(a.id);
  expect(end.mock.calls).toEqual([[ofA]]);
  resetAllStores();
  expect(end.mock.calls).toEqual([[ofA], [ofB]]);
  expect(ofB).toEqual({ tabId: b.id });
});
