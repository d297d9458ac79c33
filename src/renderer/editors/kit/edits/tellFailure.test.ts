import { toast } from 'sonner';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Notice, Owner } from '../../../../shared/lifecycle';
import { type DocumentTab, EditorTabsStore } from '../../../app/tabs/EditorTabsStore';
import { createOpenings } from './createOpenings';
import { showFailure } from './showFailure';

const tab = (src: string): DocumentTab => ({ id: src, title: src, kind: 'bim', src });
/** Visible toasts, keyed by id. */
const shown = new Map<
  unknown,
  { readonly text: unknown; readonly options: Parameters<typeof toast.error>[1] }
>();
const texts = () => [...shown.values()].map(({ text }) => text);
let house: Owner;

beforeEach(() => {
  house = new Owner('house');
  vi.spyOn(toast, 'error').mockImplementation((text, options) => {
    shown.set(options?.id, { text, options });
    return '';
  });
  vi.spyOn(toast, 'dismiss').mockImplementation((id) => {
    const hidden = shown.get(id);
    shown.delete(id);
    hidden?.options?.onDismiss?.({} as never);
    return '';
  });
  for (const src of ['/barn.pln', '/house.pln']) EditorTabsStore.getState().openTab(tab(src));
});
afterEach(() => {
  house.end();
  EditorTabsStore.getState().reset();
  shown.clear();
});

test('a refused edit is reported only while its document is active, until the user responds', () => {
  const { setActive } = EditorTabsStore.getState();
  const again = vi.fn();
  const action = { label: 'Retry', onClick: again };
  showFailure({ document: house, src: '/house.pln', label: 'Move' }, 'It is locked', { action });
  expect(texts()).toEqual(['Move: It is locked']);
  setActive('/barn.pln');
  expect(texts()).toEqual([]);
  setActive('/house.pln');
  expect(texts()).toEqual(['Move: It is locked']);

  const [notice] = shown.values();
  const button = notice?.options?.action as unknown as typeof action;
  button.onClick();
  expect(again).toHaveBeenCalledOnce();
  shown.clear();
  setActive('/barn.pln');
  setActive('/house.pln');
  expect(texts()).toEqual([]);
});

test('a message with an action disappears when its document is closed', () => {
  const failed = { document: house, src: '/house.pln', label: 'Move' };
  showFailure(failed, 'It is locked', { action: { label: 'Retry', onClick: () => {} } });
  house.end();
  expect(texts()).toEqual([]);
  showFailure(failed, 'Move failed', { action: { label: 'Retry', onClick: () => {} } });
  expect([...shown.values()]).toEqual([{ text: 'Move failed', options: {} }]);
});

test('an offer to retry closes when the program opens the document again, unless it was closed before', () => {
  const changed = new Notice();
  let session: string | null = 'one';
  const opening = createOpenings(house, changed.on, () => session);
  const become = (next: string | null) => {
    session = next;
    changed.emit();
  };
  const fail = (reason: string) =>
    showFailure({ document: opening(), src: '/house.pln' }, reason, {
      action: { label: 'Retry', onClick: () => {} },
    });
  fail('Dialog');
  become(null);
  fail('Closed');
  become('one');
  expect(texts()).toEqual(['Dialog', 'Closed']);
  become('two');
  expect(texts()).toEqual(['Closed']);
});
