import { type RunProcess, runProcess } from '../../os/process';

/** Start files may wait for an answer that nobody gives. */
const START_FILES_MS = 5000;

/**
 * Returns a function that finds the search path of the user's own terminal on a Mac, or null elsewhere. Tools such as
 * nvm and conda stand in a start file that only interactive shells read.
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
