import { mkdir, readdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { newFormerFolder } from '../tools/patch/formerFiles';
import script from './keepReplaced.sh?raw';

interface CommandSettings {
  /** Folder of programs that replace those of the system, or null if the command needs none. */
  readonly programs: string | null;
  readonly variables: Readonly<Record<string, string>>;
}

/** Returns a note on the files that a command has replaced, or null. */
export async function replacedNote(variables: CommandSettings['variables']): Promise<string | null> {
  const folder = variables.DOLVA_REPLACED;
  const copies = folder ? await readdir(folder).catch(() => []) : [];
  return copies.length > 0 ? `Files that the command has replaced are kept for 30 days in ${folder}` : null;
}

/** Matches commands that may move or copy files over others. The name of a script doesn't show what it does. */
const MAY_REPLACE = /\b(?:mv|cp)\b|\.sh\b/;

/**
 * Functions for Bash, which takes them from its environment. Models often write `bash -lc "…"`, and such a login shell
 * resets PATH, so that it would find the system's programs first.
 */
const BASH_FUNCTIONS = Object.fromEntries(
  ['mv', 'cp', 'find', 'xargs'].map((name) => [
    `BASH_FUNC_${name}%%`,
    `() { PATH="$DOLVA_PROGRAMS:$PATH" command ${name} "$@"; }`,
  ]),
);

/**
 * Returns a function that returns the settings with which a command keeps the files that it replaces by `mv` or
 * `cp`. Models often collect files of the same name in one folder, where only the last would be left.
 */
export function createReplacedFiles(
  platform: NodeJS.Platform,
  home: string,
  userData: string,
): (command: string) => Promise<CommandSettings> {
  const folder = join(userData, 'agent-programs');
  const install = async () => {
    await mkdir(folder, { recursive: true });
    for (const name of ['mv', 'cp']) await writeFile(join(folder, name), script, { mode: 0o755 });
  };
  let installed: Promise<void> | undefined;
  return async (command) => {
    const none = { programs: null, variables: {} };
    if (platform === 'win32' || !MAY_REPLACE.test(command)) return none;
    try {
      installed ??= install();
      await installed;
    } catch (error) {
      console.warn('[tools] commands can’t keep the files that they replace:', error);
      installed = undefined;
      return none;
    }
    const variables = { DOLVA_REPLACED: newFormerFolder(home), DOLVA_PROGRAMS: folder, ...BASH_FUNCTIONS };
    return { programs: folder, variables };
  };
}
