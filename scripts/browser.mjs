import { execFile, execFileSync } from 'node:child_process';
import { accessSync, constants, existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { delimiter, join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { promisify } from 'node:util';
import { showWork } from './showWork.mjs';

const { env, platform } = process;

const PROGRAMS = [
  'google-chrome-stable',
  'google-chrome',
  'microsoft-edge-stable',
  'microsoft-edge',
  'chromium',
  'chromium-browser',
];

const WINDOWS_PLACES = [env.PROGRAMFILES, env['PROGRAMFILES(X86)'], env.LOCALAPPDATA]
  .filter(Boolean)
  .flatMap((folder) => [
    join(folder, 'Google', 'Chrome', 'Application', 'chrome.exe'),
    join(folder, 'Microsoft', 'Edge', 'Application', 'msedge.exe'),
    join(folder, 'Chromium', 'Application', 'chrome.exe'),
  ]);

/** Browsers on macOS, with the bundle ids by which the system finds them in any folder. */
const MAC_BROWSERS = new Map([
  ['Chromium', 'org.chromium.Chromium'],
  ['Google Chrome for Testing', 'com.google.chrome.for.testing'],
  ['Microsoft Edge', 'com.microsoft.edgemac'],
  ['Google Chrome', 'com.google.Chrome'],
]);
const PRINT_DEFAULT_BROWSER = [
  "ObjC.import('AppKit');",
  "const address = $.NSURL.URLWithString('https://example.com');",
  '$.NSWorkspace.sharedWorkspace.URLForApplicationToOpenURL(address).path.js',
].join(' ');

function isProgram(path) {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/** Runs a program and returns its output, or an empty string if it fails. */
function ask(file, ...args) {
  try {
    return execFileSync(file, args, { encoding: 'utf8', stdio: ['ignore', 'pipe', 'ignore'], timeout: 5000 });
  } catch {
    return '';
  }
}

/**
 * Returns the installed browsers of a Mac, with the user's default browser last. macOS can't distinguish two
 * instances of the same browser. If the app uses the default browser, links from other programs may open in
 * the app's instance and be lost.
 */
export function macBrowsers(folders, exists = isProgram, answer = ask) {
  const programIn = (bundle, name) => join(bundle, 'Contents/MacOS', name);
  const names = [...MAC_BROWSERS.keys()];
  const usual = folders
    .flatMap((folder) => names.map((name) => programIn(join(folder, `${name}.app`), name)))
    .filter(exists);
  if (usual.length === 1) return usual;
  if (usual.length > 1) {
    const own = `${answer('osascript', '-l', 'JavaScript', '-e', PRINT_DEFAULT_BROWSER).trim()}/`;
    const isOwn = (program) => Number(program.startsWith(own));
    return usual.sort((a, b) => isOwn(a) - isOwn(b));
  }
  return [...MAC_BROWSERS].flatMap(([name, id]) => {
    const bundles = answer('mdfind', `kMDItemCFBundleIdentifier == '${id}'`).split('\n').filter(Boolean);
    return bundles.map((bundle) => programIn(bundle, name)).filter(exists);
  });
}

function installedBrowsers() {
  if (platform === 'darwin') return macBrowsers(['/Applications', join(homedir(), 'Applications')]);
  return platform === 'win32' ? WINDOWS_PLACES : [];
}

function onPath(names) {
  return (env.PATH ?? '').split(delimiter).flatMap((folder) => names.map((name) => join(folder, name)));
}

/** Returns the browser that shows the app's windows, or null. */
export function findBrowser() {
  const wanted = env.DOLVA_BROWSER;
  const places = wanted ? [wanted, ...onPath([wanted])] : [...installedBrowsers(), ...onPath(PROGRAMS)];
  return places.find(isProgram) ?? null;
}

/** Time in ms that `apt-get` waits for another installation, such as the system's automatic updates. */
const APT_WAIT_MS = 120_000;

/** Runs `apt-get`, and runs it again while another process holds its lock. */
async function aptGet(...args) {
  const end = Date.now() + APT_WAIT_MS;
  for (;;) {
    try {
      await promisify(execFile)('apt-get', args, {
        maxBuffer: Number.POSITIVE_INFINITY,
        env: { ...env, LC_ALL: 'C', DEBIAN_FRONTEND: 'noninteractive' },
      });
      return;
    } catch (error) {
      if (!error.stderr?.includes('Could not get lock') || Date.now() > end) throw error;
      await setTimeout(1000);
    }
  }
}

/** Installs Debian packages if the user has the necessary rights. Does nothing on other systems. */
export async function installDebianPackages(...names) {
  if (platform !== 'linux' || process.getuid() !== 0 || !existsSync('/etc/debian_version')) return;
  try {
    await showWork(`Installing ${names.join(', ')}`, async () => {
      await aptGet('update');
      await aptGet('install', '-y', '--no-install-recommends', ...names);
    });
  } catch (error) {
    console.error(error.stderr || error.message);
  }
}

/** Installs Chromium from the Debian packages. Resolves with the path of the browser, or null. */
export async function installBrowser() {
  if (env.DOLVA_BROWSER) return null;
  await installDebianPackages('chromium');
  return findBrowser();
}
