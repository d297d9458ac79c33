import { EventEmitter } from 'node:events';
import { type FSWatcher, renameSync, symlinkSync, watch } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { posixTest } from '../../shell/testing/systems';
import { temporaryFolder } from '../agent/testing/temporaryFolder';
import { FileWatches } from '../explorer/FileWatches';
import { watchTree } from './treeWatch';

vi.mock('node:fs', async (original) => ({ ...(await original<typeof import('node:fs')>()), watch: vi.fn() }));

// A link stands for a path with short names, such as `JRGMLL~1`, which only Windows has.
posixTest('folders are watched by their real paths, because Node may crash with short names', async () => {
  const folder = temporaryFolder();
  const link = join(temporaryFolder(), 'link');
  symlinkSync(folder, link);
  vi.mocked(watch).mockImplementation(
    () => Object.assign(new EventEmitter(), { close: vi.fn() }) as unknown as FSWatcher,
  );
  const tree = await watchTree('win32', link, { changed: vi.fn(), lost: vi.fn() });
  const files = new FileWatches(vi.fn(), String);
  await files.follow([join(link, 'list.csv')]);
  expect(vi.mocked(watch).mock.calls.map(([path]) => path)).toEqual([folder, folder]);
  tree.stop();
  files.stop();
});

test('a folder on a server is watched again after a connection failure, until it is deleted', async () => {
  const folder = temporaryFolder();
  const watchers: EventEmitter[] = [];
  vi.mocked(watch).mockImplementation(() => {
    const watcher = Object.assign(new EventEmitter(), { close: vi.fn() });
    watchers.push(watcher);
    return watcher as unknown as FSWatcher;
  });
  const listener = { changed: vi.fn(), lost: vi.fn() };
  const tree = await watchTree('win32', folder, listener);
  watchers[0]?.emit('error', new Error('EPERM: operation not permitted, watch'));
  await vi.waitFor(() => expect(listener.changed).toHaveBeenCalledWith(null));
  expect(watchers).toHaveLength(2);
  expect(listener.lost).not.toHaveBeenCalled();
  renameSync(folder, join(temporaryFolder(), 'moved'));
  watchers[1]?.emit('error', new Error('EPERM: operation not permitted, watch'));
  await vi.waitFor(() => expect(listener.lost).toHaveBeenCalledTimes(1));
  tree.stop();
});
