import { expect, test, vi } from 'vitest';
import { EditorTabsStore } from '../../../app/tabs/EditorTabsStore';
import { fakeDolva } from '../../../dev/fakeDolva';
import { spyOnToasts } from '../../../dev/spyOnToasts';
import { openAttachment } from './openAttachment';

test('a colleague’s attachment is only opened if this computer has a copy', async () => {
  const toasts = spyOnToasts();
  let kind: 'file' | null = null;
  // The code under test reads only the field `kind`.
  globalThis.dolva = fakeDolva({ fs: { stat: async () => ({ kind }) as never } }).api;
  const open = () =>
    openAttachment({ kind: 'file', name: 'plan.txt', local_path: '/ada/plan.txt', machine_id: 'hers' });
  open();
  await vi.waitFor(() => expect(toasts.texts).toEqual(['“plan.txt” is on another computer.']));
  expect(EditorTabsStore.getState().tabs).toEqual([]);
  kind = 'file';
  open();
  await vi.waitFor(() => expect(EditorTabsStore.getState().tabs).toMatchObject([{ title: 'plan.txt' }]));
});
