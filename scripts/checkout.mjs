// Checks of a fresh checkout, in addition to installing the packages.
import { existsSync, readdirSync, realpathSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';

/** Returns the reason why the app can't run from this folder, or null. */
export function problemWith(root) {
  // The bundler treats the rest of such a path as part of a URL.
  if (/[#?]/.test(root)) {
    return `Dolva can’t be built in ${root}, because the path contains “#” or “?”. Move the source code to another folder, then start again there.`;
  }
  const data = join(homedir(), 'Dolva');
  // macOS and Windows treat "dolva" and "Dolva" as the same folder.
  if (existsSync(data) && realpathSync.native(data) === realpathSync.native(root)) {
    return `Dolva keeps your projects and chats in ${data}, which is also the folder of its source code. Move the source code to another folder, then start again there.`;
  }
  return null;
}

/**
 * Whether Dolva is running. Windows locks the packages of a running app, so npm would only remove some of
 * them.
 */
export function isRunningOnWindows(platform = process.platform, pipes = '\\\\.\\pipe\\') {
  if (platform !== 'win32') return false;
  try {
    return readdirSync(pipes).some((name) => name.startsWith('dolva-'));
  } catch {
    // Some versions of Node can't list pipes. In this case, npm reports the locked files.
    return false;
  }
}
