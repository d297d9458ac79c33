import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { ChromiumProcess } from '../chromium/ChromiumProcess';
import { failurePage } from '../chromium/failurePage';

export const FAILURE_TITLE = 'Dolva could not start';

/** Returns the command that shows an error dialog on macOS. It exits when the user closes the dialog. */
export function macAlert(reason: string): readonly [program: string, ...args: string[]] {
  const script = ['on run {theTitle, theReason}', 'display alert theTitle message theReason', 'end run'];
  return ['osascript', ...script.flatMap((line) => ['-e', line]), FAILURE_TITLE, reason];
}

/**
 * Shows why the app can't start, for users who don't see the terminal. Resolves when they have closed the
 * window.
 */
export async function showStartFailure(program: string, reason: string): Promise<void> {
  if (process.platform === 'darwin') {
    // On macOS, Chrome keeps running after its last window was closed, so a native dialog is used.
    const [dialog, ...args] = macAlert(reason);
    await once(spawn(dialog, args, { stdio: 'ignore' }), 'exit');
    return;
  }
  // Uses a temporary folder, because the app's own folders may be the cause of the failure.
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

/** Returns a readable message for a startup error. Replaces system error codes by an explanation. */
export function startFailureIn(error: unknown, userData: string): string {
  const { code, path } = error as NodeJS.ErrnoException;
  if (code === 'EBUSY') {
    return `Another program is using ${path ?? userData}. Wait until it has finished, then start Dolva again.`;
  }
  if (code === 'ENOSPC') return `The disk with Dolva’s data is full: ${userData}`;
  if (code === 'EACCES' || code === 'EPERM' || code === 'EROFS') {
    // This is usually the result of a start with sudo.
    const command = process.platform === 'win32' ? '' : ` (sudo chown -R "$USER" "${userData}")`;
    return `Dolva can’t read and write all files in its own folder, ${userData}. Change the permissions of this folder and of everything in it${command}, then start Dolva again.`;
  }
  return error instanceof Error ? error.message : String(error);
}
