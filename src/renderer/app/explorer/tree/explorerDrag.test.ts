import type { DragEvent } from 'react';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { ExplorerEntry } from '../../../../shared/records/files';
import { ExplorerStore } from '../state/ExplorerStore';
import { readExplorerDrag } from './explorerDrag';
import { canMoveInTree } from './useTreeDrop';

beforeEach(() => ExplorerStore.setState({ rootPath: '/work/villa' }));
afterEach(() => ExplorerStore.getState().reset());

/** Returns a drop event with data as any web page could create it. */
function foreignDrop(payload: unknown): DragEvent {
  return { dataTransfer: { getData: () => JSON.stringify(payload) } } as unknown as DragEvent;
}

test('a drag from another page can only name files in the open folder', () => {
  const read = (path: unknown) => readExplorerDrag(foreignDrop({ path, name: 'a.pdf' }))?.path;
  expect(read('/work/villa/a.pdf')).toBe('/work/villa/a.pdf');
  expect(read('/home/ada/.ssh/id_ed25519')).toBeUndefined();
  expect(read('/work/villa/../../home/ada/.ssh/id_ed25519')).toBeUndefined();
  expect(read(7)).toBeUndefined();
  expect(readExplorerDrag(foreignDrop(undefined))).toBeNull();
});

test.each([
  ['/work/villa/a', '/work/villa', false],
  ['/work/villa/a', '/work/villa/a', false],
  ['/work/villa/a', '/work/villa/a/b', false],
  ['/work/villa/a', '/work/villa/ab', true],
])('the folder %s can be moved to %s: %s', (path, target, allowed) => {
  const folder: ExplorerEntry = { path, name: 'a', kind: 'folder', size: 0, mtimeMs: 0, ext: '' };
  expect(canMoveInTree(folder, target)).toBe(allowed);
});
