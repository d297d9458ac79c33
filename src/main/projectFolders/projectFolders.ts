import type { DesktopShell } from '../../shell/shell';
import type { ProjectFolderServices } from '../services/projectFolders';
import { createProjectFolder } from './createProjectFolder';
import { fillStarterFiles } from './fillStarterFiles';

export function createProjectFolders(shell: Pick<DesktopShell, 'app' | 'dialogs'>): ProjectFolderServices {
  /** Only in these may a page replace files: the empty ones that were made with the folder. */
  const justCreated = new Set<string>();
  return {
    createProjectFolder: (window, options) => createProjectFolder(shell, justCreated, window, options),
    writeTemplateFiles: (request) => fillStarterFiles(justCreated, request),
  };
}
