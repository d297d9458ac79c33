import { homedir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { createConnect } from '../node/network/connect';
import { connectBy } from '../node/network/connectBy';
import { showStartFailure, startFailureIn } from '../shell/host/failureWindow';
import { openHostShell } from '../shell/host/HostShell';
import { ensureTemporaryFolder, usualTemporaryFolder } from '../shell/host/temporaryFolder';
import { findUserDataFolder } from '../shell/host/userDataFolder';
import { findUserFolders, type UserFolders } from '../shell/host/userFolders';
import type { Core } from './core';
import { systemLanguage } from './files/systemText';
import { configuredService, type ServiceAddresses, startLocalService } from './localService';
import { KEY_ON_INPUT, readModelKey, takeModelKey } from './modelKey';

/** The version in package.json, inserted by the build. */
declare const __APP_VERSION__: string;
/**
 * Settings that are fixed when the app is packaged, because an app started by a double-click gets no
 * environment variables from a terminal.
 */
declare const __BUILT_IN_SETTINGS__: NodeJS.ProcessEnv;

const { env, platform } = process;
// Without this, Windows prefers a `reg.exe` in the working folder, such as Downloads, to its own.
if (platform === 'win32') env.NoDefaultCurrentDirectoryInExePath = '1';
const givenKey = takeModelKey(env);
const home = homedir();
const { DOLVA_PROGRAM, DOLVA_UPDATE_FAILED } = env;
// The app's terminals inherit the environment, and a development version started in one must not take itself
// for a packaged app.
delete env.DOLVA_PROGRAM;
delete env.DOLVA_UPDATE_FAILED;
const { DOLVA_UPDATE_FEED, DOLVA_UPDATE_KEY } = { ...__BUILT_IN_SETTINGS__, ...env };

let ownFolders: UserFolders | undefined;
/**
 * Returns the user's folders. They are looked up at the first call, because this takes a moment on Windows.
 */
function userFolders(): UserFolders {
  ownFolders ??= findUserFolders(platform, home, env);
  return ownFolders;
}

async function findService(): Promise<ServiceAddresses> {
  // All settings come from the same source: a sign-in key for one service must not be sent to another.
  const configured = configuredService(env) ?? configuredService({ ...env, ...__BUILT_IN_SETTINGS__ });
  if (configured) return configured;
  return startLocalService({
    userData,
    env: { ...__BUILT_IN_SETTINGS__, ...env },
    modelKey,
    answersCodes: Boolean(DOLVA_PROGRAM),
    tell,
  });
}

const dist = fileURLToPath(new URL('..', import.meta.url));
const userData = findUserDataFolder(platform, home, env);
/** Problems with stored data that no window has shown yet. */
const mishaps: string[] = [];
const tell = (mishap: string) => void mishaps.push(mishap);
const headless = env.DOLVA_HEADLESS === '1';
const hasDisplay = platform !== 'linux' || Boolean(env.DISPLAY || env.WAYLAND_DISPLAY);
const program = env.DOLVA_BROWSER;
let service: Promise<ServiceAddresses> | undefined;

function serviceAddresses(): Promise<ServiceAddresses> {
  service ??= findService().catch((error: unknown) => {
    // The next page that loads tries again.
    service = undefined;
    throw error;
  });
  return service;
}

async function failToStart(error: unknown): Promise<never> {
  const reason = startFailureIn(error, userData);
  // Other types of errors are faults of the program. Their stack is printed for developers.
  const isExpected = error instanceof Error && error.constructor === Error;
  console.error('Dolva could not start:', isExpected ? reason : error);
  if (program && hasDisplay && !headless) await showStartFailure(program, reason).catch(() => {});
  process.exit(1);
}

const modelKey = givenKey === KEY_ON_INPUT ? await readModelKey().catch(failToStart) : givenKey;

const openShell = async () =>
  openHostShell({
    version: __APP_VERSION__,
    packaged: Boolean(DOLVA_PROGRAM),
    platform,
    folders: {
      userData,
      home,
      resources: join(dist, 'pages'),
      get desktop() {
        return userFolders().desktop;
      },
      get documents() {
        return userFolders().documents;
      },
      get downloads() {
        return userFolders().downloads;
      },
    },
    pageFolders: [
      join(dist, 'pages'),
      ...['theme', 'bridge', 'overlayBridge'].map((name) => join(dist, 'scripts', name)),
    ],
    browser:
      program && (hasDisplay || headless)
        ? { program, headless, inspect: env.DOLVA_INSPECT === '1', scriptFolder: join(dist, 'scripts') }
        : null,
    updates:
      DOLVA_PROGRAM && DOLVA_UPDATE_FEED && DOLVA_UPDATE_KEY
        ? {
            program: DOLVA_PROGRAM,
            feed: { address: DOLVA_UPDATE_FEED, publicKey: DOLVA_UPDATE_KEY },
            tell,
            failed: DOLVA_UPDATE_FAILED,
          }
        : null,
    pageSettings: async () => ({ ...(await serviceAddresses()), language: systemLanguage }),
  });
await ensureTemporaryFolder(usualTemporaryFolder(platform, env), userData).catch(failToStart);
const shell = await openShell().catch(failToStart);

let core: Core | null = null;
const TREES_END_MS = 1000;
/** Time in ms in which a repeated signal counts once. After Ctrl+C, both the terminal and npm send one. */
const SAME_SIGNAL_MS = 500;

for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
  let askedAt: number | null = null;
  process.on(signal, () => {
    if (askedAt !== null) {
      if (performance.now() - askedAt < SAME_SIGNAL_MS) return;
      // A second signal ends the process without a proper quit, but still ends everything that the app has
      // started.
      core?.owner.end();
      // On Windows, a separate program ends process trees. It finds them only while this process runs.
      setTimeout(() => process.exit(1), platform === 'win32' ? TREES_END_MS : 0);
    }
    askedAt ??= performance.now();
    // The pages must not ask before closing: there may be no user to answer.
    core?.windows.closeUnasked();
    shell.app.quit();
  });
}

const backendBase = async () => (await serviceAddresses()).backendBase;
// The browser takes longest to start, so it is started before the other parts of the core are loaded.
const isFirst = await shell.app.takeSingleInstanceLock().catch(failToStart);
if (!isFirst) {
  console.log('Dolva is already running. Without a display, its address is in the terminal that started it.');
}
const { startCore } = await import('./start');
core = await startCore({ shell, platform, backendBase, mishaps }).catch(failToStart);

// Deferred, because preparing it takes a moment and the first window doesn't need it yet.
setTimeout(() => void connectBy(createConnect(platform, env)), 0);

// After the terminal has been closed, each write to it fails. Without a listener, that error would be logged,
// which fails again.
for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {});
// An error in one part must not close the windows and end everything that runs in them.
process.on('uncaughtException', (error) => console.error('[core] something went wrong:', error));
