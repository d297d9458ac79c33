import { expect, test, vi } from 'vitest';
import { FolderStore } from '../../../app/folders/FolderStore';
import { ProjectsStore } from '../../../app/projects/ProjectsStore';
import { EditorTabsStore } from '../../../app/tabs/EditorTabsStore';
import { fakeDolva } from '../../../dev/fakeDolva';
import { spyOnToasts } from '../../../dev/spyOnToasts';
import { openAttachment } from './openAttachment';
import { openCopy } from './openCopy';

const openHouse = () =>
  FolderStore.setState({
    folder: { path: '/ben/house', name: 'house', key: '', projectId: 'p', status: 'ready', error: null },
  });

test('a colleague’s attachment from outside the project only opens if this computer has the same file', async () => {
  const toasts = spyOnToasts();
  let found: object = { exists: false };
  // The code under test reads only these fields.
  globalThis.dolva = fakeDolva({ fs: { stat: async () => found as never } }).api;
  const openPlan = () =>
    openAttachment({ kind: 'file', name: 'a.txt', local_path: '/tmp/a.txt', size: 5, machine_id: 'hers' });
  const shown = () => EditorTabsStore.getState().tabs.map(({ src }) => src);
  openPlan();
  await vi.waitFor(() => expect(toasts.texts).toEqual(['“a.txt” is on another computer.']));
  found = { exists: true, kind: 'file', size: 6 };
  openPlan();
  await vi.waitFor(() => expect(toasts.texts.at(-1)).toContain('may be different'));
  expect(shown()).toEqual([]);
  toasts.press('Open');
  await vi.waitFor(() => expect(shown()).toEqual(['/tmp/a.txt']));

  EditorTabsStore.getState().reset();
  found = { exists: true, kind: 'file', size: 5 };
  openPlan();
  await vi.waitFor(() => expect(shown()).toEqual(['/tmp/a.txt']));
  expect(toasts.texts).toHaveLength(2);
});

test('a colleague’s attachment opens the same file of the own folder, but no other file of that name', async () => {
  const toasts = spyOnToasts();
  const stat = async (path: string) => ({ exists: path.startsWith('/ben/house/') }) as never;
  globalThis.dolva = fakeDolva({ fs: { stat } }).api;
  openHouse();
  const sources = [{ machine_id: 'hers', path: '/ada/house', kind: 'folder' }];
  ProjectsStore.setState({ selectedProjectId: 'p', details: { p: { sources } as never } });
  EditorTabsStore.getState().reset();
  const open = (local_path: string) =>
    openAttachment({ kind: 'file', name: 'doors.txt', local_path, size: 4, machine_id: 'hers' });
  open('/ada/Downloads/doors.txt');
  await vi.waitFor(() => expect(toasts.texts).toEqual(['“doors.txt” is on another computer.']));
  open('/ada/house/lists/doors.txt');
  const src = '/ben/house/lists/doors.txt';
  await vi.waitFor(() => expect(EditorTabsStore.getState().tabs).toMatchObject([{ src }]));
});

test('a file that a colleague’s agent mentions opens without a question only if it is in the own folder', async () => {
  const toasts = spyOnToasts();
  // The code under test reads only the field `kind`.
  globalThis.dolva = fakeDolva({ fs: { stat: async () => ({ kind: 'file' }) as never } }).api;
  openHouse();
  const open = vi.fn();
  await openCopy('/tmp/doors.txt', open);
  expect(open).not.toHaveBeenCalled();
  toasts.press('Open');
  await openCopy('/ben/house/doors.txt', open);
  expect(open).toHaveBeenCalledTimes(2);
});
