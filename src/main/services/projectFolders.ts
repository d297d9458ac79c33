import type {
  CreateProjectFolderOptions,
  CreateProjectFolderResult,
  TemplateFiles,
  TemplateFillResult,
} from '../../shared/records/files';
import type { ShellWindow } from '../../shell/shell';

/** New project folders and the starter files in them. */
export interface ProjectFolderServices {
  createProjectFolder(
    window: ShellWindow,
    options: CreateProjectFolderOptions,
  ): Promise<CreateProjectFolderResult>;
  writeTemplateFiles(request: TemplateFiles): Promise<TemplateFillResult>;
}
