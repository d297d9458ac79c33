import { toast } from 'sonner';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Owner } from '../../../../shared/lifecycle';
import { type DocumentTab, EditorTabsStore, fileTabId } from '../../../app/tabs/EditorTabsStore';
import { fakeDolva } from '../../../dev/fakeDolva';
import { spyOnToasts } from '../../../dev/spyOnToasts';
import { showFailure } from './showFailure';

const tab = (src: string): DocumentTab => ({ id: fileTabId(src), title: src, kind: 'bim', src });

beforeEach(() => void vi.stubGlobal('dolva', fakeDolva().api));
afterEach(() => {
  EditorTabsStore.getState().reset();
  vi.unstubAllGlobals();
});

test('the message about a refused edit names its document, and offers a retry there until its tab is closed', () => {
  for (const src of ['/house.pln', '/barn.pln']) EditorTabsStore.getState().openTab(tab(src));
  const toasts = spyOnToasts();
  const document = new Owner('house');
  const failed = { document, src: '/house.pln', label: 'Move' };
  const again = vi.fn();
  const action = { label: 'Retry', onClick: again };
  showFailure(failed, 'It is locked', { action });
  expect(toast.error).toHaveBeenLastCalledWith(
    'Move: It is locked',
    expect.objectContaining({ description: 'house.pln' }),
  );
  toasts.press('Retry');
  expect(again).toHaveBeenCalledOnce();
  expect(EditorTabsStore.getState().activeTabId).toBe(fileTabId('/house.pln'));

  document.end();
  expect(toast.dismiss).toHaveBeenCalledOnce();
  showFailure(failed, 'Move failed', { action });
  expect(toast.error).toHaveBeenLastCalledWith(
    'Move failed',
    expect.not.objectContaining({ action: expect.anything() }),
  );
});
