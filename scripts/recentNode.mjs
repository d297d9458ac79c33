// Continues in a recent Node if the user's own is too old for the app. This module can only import Node's own
// modules, because no packages are installed yet.
import { spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { basename, delimiter, dirname, join } from 'node:path';
import { fitsSystem } from './checkout.mjs';

const { env, execPath, platform, versions } = process;

/**
 * Signals that are passed on to the process that continues. A terminal signals both processes, and the app
 * ends without saving if it receives the same signal twice. So each signal is passed on as another one.
 */
const PASSED_ON = { SIGINT: 'SIGTERM', SIGHUP: 'SIGTERM', SIGTERM: 'SIGHUP' };

/**
 * Number of threads that Node has for files, instead of four. Each access to a server that doesn't respond
 * occupies one for minutes, and without a free thread, no other file can be opened.
 */
const THREADS = '64';

/**
 * Sets the number of threads for this process and those that it starts. Returns whether this process gets them:
 * on Windows, Node reads the number when it starts. Must be called before the first asynchronous access to a file.
 */
export function setThreads() {
  if (env.UV_THREADPOOL_SIZE) return true;
  env.UV_THREADPOOL_SIZE = THREADS;
  return platform !== 'win32';
}

/**
 * Whether a version of Node can run the app. Earlier ones have no database, or cut texts in it. On Windows, they may
 * also end without a message when they connect to another program.
 */
export function canRunApp(version = versions.node) {
  const [major, minor] = version.split('.').map(Number);
  return major > 26 || (major === 26 && minor >= 1) || (major === 24 && minor >= 16);
}

/**
 * Finds the npm package with Node for this system in a lock file. Returns undefined if there is none, otherwise
 * the path of its program, and a manifest and lock file that require it. As long as a package is optional, npm
 * reports success even if it can't be downloaded.
 */
export function nodePackageIn(lock) {
  const found = Object.entries(lock.packages).find(([path, entry]) => path !== '' && fitsSystem(entry));
  if (!found) return undefined;
  const [path, { optional: _, ...entry }] = found;
  const manifest = { name: lock.name, dependencies: { [basename(path)]: entry.version } };
  return {
    program: join(path, entry.bin.node),
    files: {
      'package.json': manifest,
      'package-lock.json': { ...lock, packages: { '': manifest, [path]: entry } },
    },
  };
}

/**
 * Returns the path of npm's script, or undefined if it is unknown. The script must run in the current Node,
 * because npm silently leaves out optional packages that need a newer Node than its own.
 */
export function npmScript() {
  // Other package managers set this variable as well.
  if (env.npm_execpath?.endsWith('npm-cli.js')) return env.npm_execpath;
  // On Windows, npm is installed beside Node.
  const installed = join(dirname(execPath), 'node_modules/npm/bin/npm-cli.js');
  return existsSync(installed) ? installed : undefined;
}

/** Removes the folders that `npm run` puts first in the PATH, so that they don't hide the user's own programs. */
export function removeNpmFolders() {
  const folders = (env.PATH ?? '').split(delimiter);
  const last = folders.findLastIndex((folder) => folder.endsWith('node-gyp-bin'));
  env.PATH = folders.slice(last + 1).join(delimiter);
}

/**
 * Runs the current script in another Node, with the same arguments, input and output, and ends like it.
 * `fail` is called if that Node can't be started.
 */
export function continueIn(node, fail) {
  const script = npmScript();
  const child = spawn(node, [...process.execArgv, ...process.argv.slice(1)], {
    // The channel closes when this process is killed. See `endWithStarter`.
    stdio: ['inherit', 'inherit', 'inherit', 'ipc'],
    env: script ? { ...env, npm_execpath: script } : env,
  });
  let received;
  for (const signal of Object.keys(PASSED_ON)) {
    process.on(signal, () => {
      received = signal;
      // On Windows, `kill` would end the program at once. The console has already informed it.
      if (platform !== 'win32') child.kill(PASSED_ON[signal]);
    });
  }
  child.on('error', fail);
  child.on('exit', (code, signal) => {
    if (!signal) process.exit(code);
    const reason = PASSED_ON[received] === signal ? received : signal;
    process.removeAllListeners(reason);
    process.kill(process.pid, reason);
  });
  // Never resolves, because the other process does the rest.
  return new Promise(() => {});
}

/** Ends this process properly when the one that started it by `continueIn` is killed. */
export function endWithStarter() {
  if (!process.channel) return;
  process.on('disconnect', () => process.emit('SIGTERM', 'SIGTERM') || process.exit(1));
  // The channel must not keep this process running.
  process.channel.unref();
}
