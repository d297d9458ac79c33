import { constants } from 'node:fs';
import { access, mkdir, stat } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';
import { validateFileName } from '../../shared/fileNames';
import { projectTemplate } from '../../shared/projectTemplates';
import type { CreateProjectFolderOptions, CreateProjectFolderResult } from '../../shared/records/files';
import type { DesktopShell, ShellWindow } from '../../shell/shell';
import { blankFileContent } from '../files/blank/blankFileContent';
import { writeNewFile } from '../files/writeNewFile';

const DEFAULT_NAME = 'New project';

/**
 * Asks the user for the name and location of a project folder, and creates it with the empty starter files of
 * its template.
 */
export async function createProjectFolder(
  { app, dialogs }: Pick<DesktopShell, 'app' | 'dialogs'>,
  justCreated: Set<string>,
  window: ShellWindow,
  options: CreateProjectFolderOptions | null | undefined,
): Promise<CreateProjectFolderResult> {
  const wanted = typeof options?.defaultName === 'string' ? options.defaultName.trim() : '';
  const chosen = await dialogs.save(window, {
    title: 'Create project',
    nameLabel: 'Project name:',
    confirmLabel: 'Create project',
    defaultPath: join(app.folders.documents, validateFileName(wanted).ok ? wanted : DEFAULT_NAME),
  });
  if (!chosen) return { status: 'canceled' };

  const path = resolve(chosen);
  const name = basename(path);
  const problem = await problemWith(path);
  if (problem !== null) return { status: 'error', message: problem };
  try {
    await mkdir(path);
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException;
    if (code === 'EEXIST') return { status: 'exists', path };
    return { status: 'error', message: message || 'Could not create the folder.' };
  }
  justCreated.add(path);
  return { status: 'created', path, name, ...(await makeStarterFiles(path, name, options?.template)) };
}

async function problemWith(path: string): Promise<string | null> {
  const check = validateFileName(basename(path));
  if (!check.ok) return check.message;
  const parent = dirname(path);
  try {
    if (!(await stat(parent)).isDirectory()) return 'The location is not a folder.';
    await access(parent, constants.W_OK);
    return null;
  } catch {
    return 'Choose a location that exists and that you can write to.';
  }
}

/** Creates the starter files. Stops at the first one that can't be created; the earlier ones stay. */
async function makeStarterFiles(folder: string, folderName: string, templateId: unknown) {
  const files: string[] = [];
  for (const extension of projectTemplate(templateId)?.files ?? []) {
    const name = `${folderName}.${extension}`;
    const check = validateFileName(name);
    if (!check.ok) return { files, templateError: check.message };
    try {
      await writeNewFile(join(folder, name), blankFileContent(name));
    } catch (error) {
      return { files, templateError: (error as Error).message || `Could not create ${name}.` };
    }
    files.push(name);
  }
  return { files };
}
