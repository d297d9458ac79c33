import { expect, test, vi } from 'vitest';
import { FolderStore } from '../../../app/folders/FolderStore';
import { ProjectsStore } from '../../../app/projects/ProjectsStore';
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

test('a colleague’s attachment opens the same file of the own folder, but no other file of that name', async () => {
  const toasts = spyOnToasts();
  const stat = async (path: string) => ({ kind: path.startsWith('/ben/house/') ? 'file' : null }) as never;
  globalThis.dolva = fakeDolva({ fs: { stat } }).api;
  FolderStore.setState({
    folder: { path: '/ben/house', name: 'house', key: '', projectId: 'p', status: 'ready', error: null },
  });
  const sources = [{ machine_id: 'hers', path: '/ada/house', kind: 'folder' }];
  ProjectsStore.setState({ selectedProjectId: 'p', details: { p: { sources } as never } });
  EditorTabsStore.getState().reset();
  const open = (local_path: string) =>
    openAttachment({ kind: 'file', name: 'doors.txt', local_path, machine_id: 'hers' });
  open('/ada/Downloads/doors.txt');
  await vi.waitFor(() => expect(toasts.texts).toEqual(['“doors.txt” is on another computer.']));
  open('/ada/house/lists/doors.txt');
  const src = '/ben/house/lists/doors.txt';
  await vi.waitFor(() => expect(EditorTabsStore.getState().tabs).toMatchObject([{ src }]));
});
