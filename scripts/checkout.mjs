// What a fresh checkout needs on macOS and Windows, beyond its packages.
import { chmodSync, existsSync, readdirSync, realpathSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';

/** Returns why the app can't be started or installed from this folder, or null. */
export function problemWith(root) {
  const data = join(homedir(), 'Dolva');
  // macOS and Windows take "dolva" and "Dolva" for the same folder.
  if (existsSync(data) && realpathSync.native(data) === realpathSync.native(root)) {
    return `Dolva keeps your projects and chats in ${data}, which is also the folder of its source code. Move the source code to another folder, then start again there.`;
  }
  return null;
}

/** Whether Dolva is running. Windows doesn't let go of the packages of a running app, so npm would remove only some. */
export function isRunningOnWindows(platform = process.platform, pipes = '\\\\.\\pipe\\') {
  if (platform !== 'win32') return false;
  try {
    return readdirSync(pipes).some((name) => name.startsWith('dolva-'));
  } catch {
    // Not every version of Node can list pipes. npm then says what is in its way.
    return false;
  }
}

/** The npm package of the terminals comes with a program that lacks the permission to run. */
export function allowTerminals(root, platform = process.platform) {
  if (platform !== 'darwin') return;
  const helper = join(root, `node_modules/node-pty/prebuilds/darwin-${process.arch}/spawn-helper`);
  if (existsSync(helper)) chmodSync(helper, 0o755);
}
