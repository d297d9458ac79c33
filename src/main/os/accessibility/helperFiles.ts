import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { ShellApp } from '../../../shell/shell';

export interface HelperPlaces {
  readonly app: Pick<ShellApp, 'packaged' | 'folders'>;
  /**
   * Folder of the app's code. In development, the helper is built in a folder above it, or in the working
   * folder.
   */
  readonly codeFolder?: string;
  readonly workingFolder?: string;
}

export interface HelperFiles {
  helperExecutable(): string | null;
  captureWindowScript(): string | null;
  /** Returns the environment variables that let commands run the helper programs. */
  helperEnvironment(): Readonly<Record<string, string>>;
}

const FILES: Partial<
  Record<NodeJS.Platform, { readonly programs: readonly string[]; readonly script: string }>
> = {
  win32: { programs: ['dolva-ax.exe'], script: 'dolva-capture-window.ps1' },
  darwin: { programs: ['dolva-ax-swift', 'dolva-ax'], script: 'dolva-capture-window' },
};
const BUILD_FOLDER = join('native', 'ax-helper', 'build');
const PARENT_LEVELS = 8;

function helperFolderCandidates({
  app,
  codeFolder = import.meta.dirname,
  workingFolder = process.cwd(),
}: HelperPlaces): readonly string[] {
  // A packaged app uses no other folder: a program planted there would get the permissions to see the screen
  // and control other apps.
  if (app.packaged) return [join(app.folders.resources, 'ax')];
  const folders = [codeFolder];
  for (let level = 0; level < PARENT_LEVELS; level += 1) folders.push(dirname(folders.at(-1) ?? ''));
  folders.push(workingFolder);
  return [...new Set(folders)].map((folder) => join(folder, BUILD_FOLDER));
}

/**
 * Finds the files of the helper. They are searched at each call, because a developer may build the helper
 * while the app runs.
 */
export function createHelperFiles(
  platform: NodeJS.Platform,
  places: HelperPlaces,
  env: NodeJS.ProcessEnv,
): HelperFiles {
  const names = FILES[platform];
  if (!names) {
    return { helperExecutable: () => null, captureWindowScript: () => null, helperEnvironment: () => ({}) };
  }
  const { programs, script } = names;
  let isReported = false;

  const helperFolder = (): string | null => {
    const candidates = helperFolderCandidates(places);
    const holdsHelper = (folder: string) =>
      [...programs, script].some((name) => existsSync(join(folder, name)));
    const folder = candidates.find(holdsHelper) ?? null;
    if (!folder && !isReported) {
      isReported = true;
      console.warn('[ax] window helper not found in', candidates, { packaged: places.app.packaged });
    }
    return folder;
  };
  const firstOf = (files: readonly string[]): string | null => {
    const folder = helperFolder();
    if (!folder) return null;
    return files.map((name) => join(folder, name)).find((path) => existsSync(path)) ?? null;
  };
  const helperExecutable = () => firstOf(programs);
  const captureWindowScript = () => firstOf([script]);

  return {
    helperExecutable,
    captureWindowScript,
    helperEnvironment() {
      const executable = helperExecutable();
      const capture = captureWindowScript();
      const folder = platform === 'darwin' ? helperFolder() : null;
      return {
        ...(executable && { DOLVA_AX: executable }),
        ...(capture && { DOLVA_CAPTURE_WINDOW: capture }),
        ...(folder && { PATH: env.PATH ? `${folder}:${env.PATH}` : folder }),
      };
    },
  };
}
