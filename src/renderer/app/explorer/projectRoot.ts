import { ExplorerStore } from './ExplorerStore';
import { isInsidePath } from './paths';

/** Strictly inside the folder that the explorer shows. */
export function isInsideProjectRoot(path: string): boolean {
  const { rootPath } = ExplorerStore.getState();
  return rootPath !== null && isInsidePath(rootPath, path);
}
