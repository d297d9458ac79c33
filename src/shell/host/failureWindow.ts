import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { ChromiumProcess } from '../chromium/ChromiumProcess';
import { failurePage } from '../chromium/failurePage';

export const FAILURE_TITLE = 'Dolva could not start';

/** Returns the command that shows the reason on a Mac. It ends once the user has closed the dialog. */
export function macAlert(reason: string): readonly [program: string, ...args: string[]] {
  const script = ['on run {theTitle, theReason}', 'display alert theTitle message theReason', 'end run'];
  return ['osascript', ...script.flatMap((line) => ['-e', line]), FAILURE_TITLE, reason];
}

/** Shows people who don't see a terminal why the app can't start. Returns once they have closed the window. */
export async function showStartFailure(program: string, reason: string): Promise<void> {
  if (process.platform === 'darwin') {
    // Chrome doesn't end with its last window there.
    const [dialog, ...args] = macAlert(reason);
    await once(spawn(dialog, args, { stdio: 'ignore' }), 'exit');
    return;
  }
  // The app's own folders may be what is wrong.
  const profileFolder = await mkdtemp(join(tmpdir(), 'dolva-failure-'));
  try {
    const { arguments: flags, environment } = new ChromiumProcess({
      program,
      profileFolder,
      headless: false,
    });
    const address = failurePage(FAILURE_TITLE, reason);
    const window = spawn(program, [...flags, `--app=${address}`, '--window-size=560,260'], {
      stdio: 'ignore',
      env: environment,
    });
    await once(window, 'exit');
  } finally {
    await rm(profileFolder, { recursive: true, force: true, maxRetries: 5 });
  }
}

/** In words for people, where the system has only a code. */
export function startFailureIn(error: unknown, userData: string): string {
  const { code } = error as NodeJS.ErrnoException;
  if (code === 'ENOSPC') return `The disk with Dolva’s data is full: ${userData}`;
  if (code === 'EACCES' || code === 'EPERM' || code === 'EROFS') {
    return `Dolva may not write into its own folder, ${userData}. Give yourself the right to do so, then start it again.`;
  }
  return error instanceof Error ? error.message : String(error);
}
