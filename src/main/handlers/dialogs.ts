import { isRecord } from '../../shared/isRecord';
import type { OpenDialogOptions } from '../../shared/records/files';
import type { Core } from '../core';
import type { HandlerGroup } from './handler';

export function dialogHandlers(core: Core) {
  return {
    DIALOG_OPEN: async ({ window }, given) => {
      const options: OpenDialogOptions = isRecord(given) ? given : {};
      const paths = await core.shell.dialogs.open(window, {
        title: options.title,
        defaultPath: options.defaultPath,
        filters: options.filters,
        files: options.mode === 'files' || options.mode === 'any',
        folders: options.mode === 'folders' || options.mode === 'any',
        several: options.multi !== false,
        createFolder: Boolean(options.createDirectory),
        packagesAsFolders: core.platform === 'darwin',
      });
      return Promise.all(paths.map((path) => core.services.pathEntry(path)));
    },

    DIALOG_CREATE_PROJECT_FOLDER: ({ window }, options) => core.services.createProjectFolder(window, options),
    PROJECT_TEMPLATE_FILL: (_caller, request) => core.services.writeTemplateFiles(request),
  } satisfies HandlerGroup;
}
