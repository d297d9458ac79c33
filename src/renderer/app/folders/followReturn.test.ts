import { expect, test, vi } from 'vitest';
import { fakeDolva } from '../../dev/fakeDolva';
import { ExplorerStore } from '../explorer/ExplorerStore';
import { FakeDisk } from '../explorer/fakeDisk';
import { FolderStore } from './FolderStore';
import { followReturn } from './followReturn';

test('a folder that comes back is watched again and ready', async () => {
  const disk = new FakeDisk('/drive/villa/');
  const openRoot = vi.fn(async () => ({ ok: true, root: '/drive/villa', name: 'villa', key: 'k' }) as const);
  globalThis.dolva = fakeDolva({ explorer: { ...disk.explorer, openRoot } }).api;
  const folder = { path: '/drive/villa', name: 'villa', key: 'k', projectId: 'p', error: null };
  FolderStore.setState({ folder: { ...folder, status: 'missing' } });
  const stop = followReturn();
  const { init, refreshAll, reset } = ExplorerStore.getState();
  init('/drive/villa');
  await refreshAll();
  disk.remove('/drive/villa');
  await refreshAll();
  expect(openRoot).not.toHaveBeenCalled();
  disk.add('/drive/villa/');
  await refreshAll();
  expect(openRoot).toHaveBeenCalledWith('/drive/villa');
  await vi.waitFor(() => expect(FolderStore.getState().folder?.status).toBe('ready'));
  stop();
  reset();
});
