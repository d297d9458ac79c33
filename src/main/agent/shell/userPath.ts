import { type RunProcess, runProcess } from '../../os/process';

/** Timeout in ms for the shell's start files, which may wait for input. */
const START_FILES_MS = 5000;

/**
 * Returns a function that returns the PATH of the user's own terminal on macOS, or null elsewhere. Tools such
 * as nvm and conda set PATH in a file that only interactive shells read.
 */
export function createUserPath(
  platform: NodeJS.Platform,
  run: RunProcess = runProcess,
): () => Promise<string | null> {
  let found: Promise<string | null> | undefined;
  const find = async () => {
    const args = ['-ilc', 'printf "<path>%s</path>" "$PATH"'];
    const { stdout } = await run({ file: '/bin/zsh', args, timeoutMs: START_FILES_MS });
    return /<path>(.+)<\/path>/.exec(stdout)?.[1] ?? null;
  };
  return async () => {
    if (platform !== 'darwin') return null;
    found ??= find();
    return found;
  };
}
