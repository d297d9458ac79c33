import { homedir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { createConnect } from '../network/connect';
import { connectBy } from '../network/connectBy';
import { showStartFailure, startFailureIn } from '../shell/host/failureWindow';
import { openHostShell } from '../shell/host/HostShell';
import { findUserDataFolder } from '../shell/host/userDataFolder';
import { findUserFolders, type UserFolders } from '../shell/host/userFolders';
import type { Core } from './core';
import { configuredService, type ServiceAddresses, startLocalService } from './localService';
import { KEY_ON_INPUT, readModelKey, takeModelKey } from './modelKey';

/** The version in package.json, put in by the build. */
declare const __APP_VERSION__: string;
/** What a packed build was given at its making, since a double click brings no environment along. */
declare const __BUILT_IN_SETTINGS__: NodeJS.ProcessEnv;

const { env, platform } = process;
// Otherwise Windows starts a `reg.exe` that lies in the working folder, such as Downloads, in place of its own.
if (platform === 'win32') env.NoDefaultCurrentDirectoryInExePath = '1';
const givenKey = takeModelKey(env);
const home = homedir();
const { DOLVA_PROGRAM, DOLVA_UPDATE_FAILED } = env;
// The app's terminals inherit the rest, and a checkout that is started there is no packed build.
delete env.DOLVA_PROGRAM;
delete env.DOLVA_UPDATE_FAILED;
const { DOLVA_UPDATE_FEED, DOLVA_UPDATE_KEY } = { ...__BUILT_IN_SETTINGS__, ...env };

let ownFolders: UserFolders | undefined;
/** Looked for when somebody needs them, which takes a moment on Windows. */
function userFolders(): UserFolders {
  ownFolders ??= findUserFolders(platform, home, env);
  return ownFolders;
}

async function findService(): Promise<ServiceAddresses> {
  // Never a mixture: a code for one service is no business of another.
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
/** What went wrong with stored data, until a window has told it. */
const mishaps: string[] = [];
const tell = (mishap: string) => void mishaps.push(mishap);
const headless = env.DOLVA_HEADLESS === '1';
const hasDisplay = platform !== 'linux' || Boolean(env.DISPLAY || env.WAYLAND_DISPLAY);
const program = env.DOLVA_BROWSER;
let service: Promise<ServiceAddresses> | undefined;

function serviceAddresses(): Promise<ServiceAddresses> {
  service ??= findService().catch((error: unknown) => {
    // The next page that is loaded tries anew.
    service = undefined;
    throw error;
  });
  return service;
}

async function failToStart(error: unknown): Promise<never> {
  console.error('Dolva could not start:', error);
  if (program && hasDisplay && !headless) {
    await showStartFailure(program, startFailureIn(error, userData)).catch(() => {});
  }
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
    pageSettings: serviceAddresses,
  });
const shell = await openShell().catch(failToStart);

let core: Core | null = null;
const TREES_END_MS = 1000;

for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
  let asked = false;
  process.on(signal, () => {
    if (asked) {
      // Whoever is too impatient for a proper quit still gets rid of everything that the app started.
      core?.owner.end();
      // Windows ends trees of processes by a program, which finds them only while this one runs.
      setTimeout(() => process.exit(1), platform === 'win32' ? TREES_END_MS : 0);
    }
    asked = true;
    // Nobody may be there to answer a question.
    core?.windows.closeUnasked();
    shell.app.quit();
  });
}

const backendBase = async () => (await serviceAddresses()).backendBase;
// The browser takes longest: it starts before the core's other parts are loaded.
await shell.app.takeSingleInstanceLock().catch(failToStart);
const { startCore } = await import('./start');
core = await startCore({ shell, platform, backendBase, mishaps }).catch(failToStart);

// The first window has no use for it yet, and making it ready takes a moment.
setTimeout(() => void connectBy(createConnect(platform, env)), 0);

// Once the terminal is closed, every line for it fails, and that failure would be a line in turn.
for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {});
// A fault in one part must not take the windows away, with all that runs in them.
process.on('uncaughtException', (error) => console.error('[core] something went wrong:', error));
