import { createHash } from 'node:crypto';
import { readdirSync } from 'node:fs';
import { connect } from 'node:net';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

/** Maximum time in ms that the app takes to close. */
const CLOSING_MS = 8000;

/**
 * Whether Dolva is running on Windows, which locks the packages of a running app. npm would only remove some
 * of them.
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

/**
 * Returns the address at which a running app responds to a second start. Other versions of the app use the same
 * one; `src/shell/host/instanceLock.ts` can't be imported, because older versions of Node don't run TypeScript.
 */
function addressOf({ DOLVA_USER_DATA, XDG_CONFIG_HOME }, platform) {
  const settings =
    platform === 'darwin'
      ? join(homedir(), 'Library', 'Application Support')
      : XDG_CONFIG_HOME || join(homedir(), '.config');
  const userData = DOLVA_USER_DATA || join(settings, 'Dolva');
  const address = join(userData, 'instance.sock');
  if (Buffer.byteLength(address) <= 100) return address;
  const name = createHash('sha1').update(userData).digest('hex').slice(0, 16);
  return join(tmpdir(), `dolva-${name}.sock`);
}

/**
 * Whether Dolva is running, in any version. An app that is closing doesn't count: the result then arrives once
 * it has ended.
 */
export async function isAppRunning(env = process.env, platform = process.platform) {
  if (platform === 'win32') {
    const latest = Date.now() + CLOSING_MS;
    while (isRunningOnWindows() && Date.now() < latest) await sleep(200);
    return isRunningOnWindows();
  }
  return new Promise((resolve) => {
    const socket = connect(addressOf(env, platform));
    const finish = (isRunning) => {
      socket.destroy();
      resolve(isRunning);
    };
    // An app that is closing sends nothing, and the connection ends with its process.
    socket
      .once('data', () => finish(true))
      .on('error', () => {})
      .on('close', () => finish(false));
    // An app that is too busy to respond still needs its files.
    socket.setTimeout(CLOSING_MS, () => finish(true));
  });
}
