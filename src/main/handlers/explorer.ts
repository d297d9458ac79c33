import type { Core } from '../core';
import type { HandlerGroup } from './handler';

export function explorerHandlers(core: Core) {
  return {
    EXPLORER_OPEN_ROOT: async ({ page }, folder) => {
      const answer = await core.services.openExplorerRoot(page.id, folder, (change) =>
        page.push('EXPLORER_CHANGED', change),
      );
      if (answer.ok) core.services.trackRootOwner(page);
      return answer;
    },
    EXPLORER_CLOSE_ROOT: ({ page }) => core.services.closeExplorerRoot(page.id),
    EXPLORER_READ_DIR: ({ page }, folder) => core.services.readExplorerDir(page.id, folder),
    EXPLORER_CREATE: ({ page }, request) => core.services.createExplorerEntry(page.id, request),
    EXPLORER_RENAME: ({ page }, request) => core.services.renameExplorerEntry(page.id, request),
    EXPLORER_TRASH: ({ page }, request) => core.services.trashExplorerEntries(page.id, request),
    EXPLORER_IMPORT: ({ page }, request) => core.services.importExplorerEntries(page.id, request),
  } satisfies HandlerGroup;
}
