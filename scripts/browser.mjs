import { execFileSync } from 'node:child_process';
import { accessSync, constants, existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';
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

const PLACES = {
  darwin: [
    '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
    '/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge',
    '/Applications/Chromium.app/Contents/MacOS/Chromium',
  ],
  win32: [env.PROGRAMFILES, env['PROGRAMFILES(X86)'], env.LOCALAPPDATA]
    .filter(Boolean)
    .flatMap((folder) => [
      join(folder, 'Google', 'Chrome', 'Application', 'chrome.exe'),
      join(folder, 'Microsoft', 'Edge', 'Application', 'msedge.exe'),
      join(folder, 'Chromium', 'Application', 'chrome.exe'),
    ]),
};

function isProgram(path) {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

function onPath(names) {
  return (env.PATH ?? '').split(delimiter).flatMap((folder) => names.map((name) => join(folder, name)));
}

/** The browser that draws the app's windows, or null. */
export function findBrowser() {
  const wanted = env.DOLVA_BROWSER;
  const places = wanted ? [wanted, ...onPath([wanted])] : [...(PLACES[platform] ?? []), ...onPath(PROGRAMS)];
  return places.find(isProgram) ?? null;
}

/** Debian's own package, where this user may install it. */
export function installBrowser() {
  const isRootOnDebian = platform === 'linux' && process.getuid() === 0 && existsSync('/etc/debian_version');
  if (env.DOLVA_BROWSER || !isRootOnDebian) return null;
  const apt = (...args) =>
    execFileSync('apt-get', args, {
      stdio: ['ignore', 'ignore', 'inherit'],
      env: { ...env, DEBIAN_FRONTEND: 'noninteractive' },
    });
  try {
    showWork('Installing the package chromium', () => {
      apt('update');
      apt('install', '-y', '--no-install-recommends', 'chromium');
    });
  } catch {
    // It has said itself what went wrong.
  }
  return findBrowser();
}
