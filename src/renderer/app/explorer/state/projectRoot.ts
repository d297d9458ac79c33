import { isInsidePath } from '../../files/paths';
import { ExplorerStore } from './ExplorerStore';

/** Whether a path lies inside the folder that the explorer shows. The folder itself doesn't count. */
export function isInsideProjectRoot(path: string): boolean {
  const { rootPath } = ExplorerStore.getState();
  return rootPath !== null && isInsidePath(rootPath, path);
}
