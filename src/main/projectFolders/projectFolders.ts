import type {
  CreateProjectFolderOptions,
  CreateProjectFolderResult,
  TemplateFiles,
  TemplateFillResult,
} from '../../shared/records/files';
import type { DesktopShell, ShellWindow } from '../../shell/shell';
import type { HandlersOf } from '../handlers/handler';
import { createProjectFolder } from './createProjectFolder';
import { fillStarterFiles } from './fillStarterFiles';

/** Creates project folders with starter files. */
export interface ProjectFolders {
  readonly handlers: HandlersOf<'projectFolders'>;
  create(window: ShellWindow, options: CreateProjectFolderOptions): Promise<CreateProjectFolderResult>;
  fill(request: TemplateFiles): Promise<TemplateFillResult>;
}

export function createProjectFolders(shell: Pick<DesktopShell, 'app' | 'dialogs'>): ProjectFolders {
  /** Folders that were just created. Pages may replace files only in these folders, and only empty ones. */
  const justCreated = new Set<string>();
  const create: ProjectFolders['create'] = (window, options) =>
    createProjectFolder(shell, justCreated, window, options);
  const fill: ProjectFolders['fill'] = (request) => fillStarterFiles(justCreated, request);
  return {
    create,
    fill,
    handlers: {
      DIALOG_CREATE_PROJECT_FOLDER: ({ window }, options) => create(window, options),
      PROJECT_TEMPLATE_FILL: (_caller, request) => fill(request),
    },
  };
}
