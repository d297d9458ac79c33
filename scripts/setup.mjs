// Prepares a fresh clone. This module can only import Node's own modules, because no packages are installed
// yet.
import { spawn, spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  statSync,
  unlinkSync,
  writeFileSync,
} from 'node:fs';
import { constants } from 'node:os';
import { delimiter, dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { findBrowser, installBrowser } from './browser.mjs';
import { findMissingPart, hasAllPackages, permissionProblem, problemWith } from './checkout.mjs';
import { npmFailureIn } from './npmFailure.mjs';
import { lockPreparation } from './preparationLock.mjs';
import {
  canRunApp,
  continueIn,
  endWithStarter,
  nodePackageIn,
  npmScript,
  removeNpmFolders,
  setThreads,
} from './recentNode.mjs';
import { isAppRunning, isRunningOnWindows } from './runningApp.mjs';
import { showWork } from './showWork.mjs';

export const root = resolve(fileURLToPath(import.meta.url), '../..');
const [major, minor] = process.versions.node.split('.').map(Number);
const STOP_SIGNALS = ['SIGINT', 'SIGTERM', 'SIGHUP'];
const NPM_OPTIONS = [
  // In a folder of another project with workspaces, npm would replace the packages of that project.
  '--no-workspaces',
  '--include=optional',
  '--location=project',
  '--no-global',
  '--no-dry-run',
  // Without its errors, the reason for a failure would be unknown.
  '--loglevel=error',
];

/** Prints what is missing and exits. */
export function missing(sentence) {
  console.error(sentence);
  process.exit(1);
}

/** Runs `work` while no other start installs or builds anything. */
async function alone(work) {
  const release = await lockPreparation(root);
  try {
    return await work();
  } finally {
    release();
  }
}

/** Whether the app opens afterwards. An app that is already open would lose the files that are replaced. */
let opensApp = false;

/**
 * Runs `work` unless the stamp file shows that it was already done for the same state, and its result is still
 * whole.
 */
export async function once(stamp, state, work, isWhole = () => true) {
  const path = join(root, stamp);
  const digest = createHash('sha256').update(state).digest('hex');
  const isDone = () => {
    try {
      return readFileSync(path, 'utf8') === digest && isWhole();
    } catch {
      // The stamp doesn't exist yet.
      return false;
    }
  };
  if (isDone()) return;
  await alone(async () => {
    // Another start may have done the work in the meantime.
    if (isDone()) return;
    if (opensApp && (await isAppRunning())) {
      missing('Dolva is still running. Close it, then start it again: there is a new version to prepare.');
    }
    const problem = permissionProblem(root, dirname(path));
    if (problem) missing(problem);
    // Interrupted work must not count as done. Some versions of Node crash in `rmSync` if the path has Chinese,
    // Japanese or Korean letters.
    if (existsSync(path)) unlinkSync(path);
    await work();
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, digest);
  });
}

export const read = (name) => readFileSync(join(root, name), 'utf8');

export const npm = async (args, options) => (await runNpm(args, options)).status === 0;

/**
 * Runs a program. Resolves with its exit code and what it printed to a piped `stderr`. If this process receives
 * a signal to stop, it ends after the program.
 */
function run(program, args, options) {
  return new Promise((done) => {
    const child = spawn(program, args, options);
    const printed = [];
    let stopSignal = null;
    // After a milder signal, npm would continue for up to 20 s, and disturb the next start.
    const stop = (signal = 'SIGTERM') => {
      stopSignal ??= signal;
      child.kill('SIGKILL');
    };
    for (const signal of STOP_SIGNALS) process.on(signal, stop);
    const end = (status, error) => {
      if (stopSignal) process.exit(128 + constants.signals[stopSignal]);
      for (const signal of STOP_SIGNALS) process.off(signal, stop);
      done({ status, error, stderr: Buffer.concat(printed).toString() });
    };
    child.stderr?.on('data', (part) => printed.push(part));
    child.on('error', (error) => end(null, error)).on('close', (status) => end(status));
  });
}

/** Runs npm with options that replace those of the user with which nothing would be installed here. */
function runNpm(args, { cwd = root, env, stdio = 'inherit' } = {}) {
  const script = npmScript();
  const allArgs = [...args, ...NPM_OPTIONS];
  const options = {
    cwd,
    stdio,
    env: {
      ...process.env,
      // Without its script, npm runs in the first Node of the PATH.
      PATH: dirname(process.execPath) + delimiter + process.env.PATH,
      // An outer value such as "production" would omit the development packages.
      NODE_ENV: 'development',
      ...env,
    },
  };
  if (script) return run(process.execPath, [script, ...allArgs], options);
  // On Windows, npm is a batch file, which needs a shell.
  return process.platform === 'win32'
    ? run(['npm', ...allArgs].join(' '), [], { ...options, shell: true })
    : run('npm', allArgs, options);
}

/** Runs `npm ci` in a folder and shows for how long. Prints the reason and exits if this fails. */
async function install(folder, title, failure) {
  const { status, stderr, error } = await showWork(title, () =>
    runNpm(['ci', '--include=dev'], { cwd: folder, stdio: ['inherit', 'ignore', 'pipe'] }),
  );
  if (status !== 0) missing(`${failure}: ${npmFailureIn(stderr || String(error ?? ''), folder)}`);
}

/** Installs a recent Node beside the user's own, unless this is done. Resolves with its path. */
export async function installNode() {
  const nodePackage = nodePackageIn(JSON.parse(read('scripts/recentNode/package-lock.json')));
  // There is none for some processors, and on some systems it lacks the libraries that it needs.
  const noNode = () =>
    missing(
      canRunApp()
        ? 'Dolva can’t be packed on this system, because the npm registry has no Node.js for it.'
        : `Dolva needs Node.js 24 from 24.16 on, or 26.1 or newer, but this is ${process.version}. Install it from your system’s packages, then start again.`,
    );
  if (!nodePackage) return noNode();
  const folder = join(root, '.cache/node');
  const program = join(folder, nodePackage.program);
  const replace = async () => {
    mkdirSync(folder, { recursive: true });
    for (const [name, content] of Object.entries(nodePackage.files))
      writeFileSync(join(folder, name), JSON.stringify(content));
    await install(folder, 'Installing a recent Node.js', 'A recent Node.js could not be installed');
    if (spawnSync(program, ['--version']).status !== 0) noNode();
  };
  const state = JSON.stringify(nodePackage);
  await once('.cache/node/node_modules/.installed', state, replace, () => existsSync(program));
  return program;
}

async function installPackages() {
  const state = [process.platform, process.arch, read('package-lock.json')].join(' ');
  const replace = async () => {
    if (existsSync(join(root, 'node_modules')) && isRunningOnWindows())
      missing('Close Dolva first: its packages have to be replaced.');
    const title = 'Installing packages, which takes a minute or two';
    const failure = 'The packages could not be installed';
    await install(root, title, failure);
    const part = findMissingPart(root);
    if (part) missing(`${failure}: ${part} could not be downloaded. Check the connection, then start again.`);
  };
  await once('node_modules/.dolva-packages', state, replace, () => hasAllPackages(root));
}

function stateOf(folder) {
  return readdirSync(join(root, folder), { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile() && !/\.test\.tsx?$/.test(entry.name))
    .map((entry) => {
      const path = join(entry.parentPath ?? entry.path, entry.name);
      const { size, mtimeMs } = statSync(path);
      return `${path} ${size} ${mtimeMs}`;
    })
    .sort()
    .join('\n');
}

/** Returns a text that changes whenever an input of the build changes, including its environment variables. */
export function sourceState() {
  const settings = Object.entries(process.env).filter(([name]) => /^(?:VITE|DOLVA_ADDON)_/.test(name));
  const files = ['scripts/builds.mjs', 'package.json', 'package-lock.json'].map(read);
  return [stateOf('src'), ...files, ...settings.sort()].join(' ');
}

async function buildApp() {
  await once('dist/.dolva-build', sourceState(), async () => {
    if (!opensApp && (await isAppRunning())) {
      console.log(
        'Dolva is running. If it was started from this folder, start it again: its files are replaced.',
      );
    }
    const { status } = await showWork('Building the app', () =>
      run(process.execPath, [join(root, 'scripts/builds.mjs')], { cwd: root, stdio: 'inherit' }),
    );
    if (status !== 0) missing('The app could not be built.');
  });
}

/** Resolves with the path of the browser. Installs one if possible, otherwise prints what is missing and exits. */
async function requireBrowser() {
  const browser = findBrowser() ?? (await alone(() => findBrowser() ?? installBrowser()));
  if (browser) return browser;
  return missing(
    process.env.DOLVA_BROWSER
      ? `There is no program ${process.env.DOLVA_BROWSER}, which DOLVA_BROWSER names.`
      : 'Dolva needs Chrome, Edge or Chromium: install one of them, or name its program in DOLVA_BROWSER.',
  );
}

/**
 * Installs and builds what is missing. If the current Node is too old for the app or has too few threads, another
 * one runs the script again from its start, and this never resolves, so callers must wait for it.
 *
 * Resolves with the path of the browser, or null if there is none and the app doesn't need it.
 */
export async function setUp({ needsBrowser, needsBuild = true, isStart = false }) {
  opensApp = isStart;
  const hasThreads = setThreads();
  if (major < 20 || (major === 20 && minor < 19))
    missing(`Dolva needs Node.js 20.19 or newer; this is ${process.version}.`);
  const problem = problemWith(root);
  if (problem) missing(problem);
  removeNpmFolders();
  // Checked first, so that nobody waits for the installation only to read that the browser is missing.
  const browser = needsBrowser ? await requireBrowser() : findBrowser();
  if (!canRunApp() || (isStart && !hasThreads)) {
    const node = canRunApp() ? process.execPath : await installNode();
    // The other Node doesn't have to search again.
    if (browser) process.env.DOLVA_BROWSER = browser;
    return continueIn(node, ({ message }) => missing(`${node} can’t be started: ${message}`));
  }
  endWithStarter();
  await installPackages();
  if (needsBuild) await buildApp();
  return browser;
}
