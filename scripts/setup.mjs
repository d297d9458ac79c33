// Makes a fresh clone ready to run. Only Node's own modules here: nothing else is installed yet.
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { findBrowser, installBrowser } from './browser.mjs';

export const root = resolve(fileURLToPath(import.meta.url), '../..');
const [major, minor] = process.versions.node.split('.').map(Number);

/** Ends the program with one sentence that says what is missing. */
export function missing(sentence) {
  console.error(sentence);
  process.exit(1);
}

/** Does the work unless the stamp says that it was done for this very state. */
export function once(stamp, state, work) {
  const path = join(root, stamp);
  const digest = createHash('sha256').update(state).digest('hex');
  try {
    if (readFileSync(path, 'utf8') === digest) return;
  } catch {
    // Never done here.
  }
  work();
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, digest);
}

export const read = (name) => readFileSync(join(root, name), 'utf8');

export const npm = (args, options) => runNpm(args, options).status === 0;

function runNpm(args, { cwd = root, env, stdio = 'inherit' } = {}) {
  const program = process.env.npm_execpath;
  const [command, before] = program?.endsWith('.js') ? [process.execPath, [program]] : ['npm', []];
  return spawnSync(command, [...before, ...args], {
    cwd,
    stdio,
    encoding: 'utf8',
    maxBuffer: 64 * 1024 * 1024,
    shell: command === 'npm' && process.platform === 'win32',
    // Set by an outer `npm` for its own run only.
    env: { ...process.env, NODE_ENV: 'development', ...env },
  });
}

const FAILURES = [
  [/ENOSPC|EDQUOT/, 'the disk is full'],
  [/\b(?:EACCES|EPERM|EROFS)\b/, `there is no right to write to ${root}`],
  [
    /\b(?:ENOTFOUND|EAI_AGAIN|ECONNREFUSED|ECONNRESET|ETIMEDOUT|ERR_SOCKET_TIMEOUT|ENETUNREACH)\b/,
    'the package registry can’t be reached; check the connection, and npm’s settings if there is a proxy',
  ],
  [
    /SELF_SIGNED_CERT|UNABLE_TO_(?:GET_ISSUER|VERIFY)|CERT_HAS_EXPIRED/,
    'the registry’s certificate isn’t trusted; name the one of your network in NODE_EXTRA_CA_CERTS',
  ],
  [/gyp ERR!/, 'one of them must be compiled here, which needs Python and a C++ compiler'],
];

/** Why npm gave up, by what it printed. */
function npmFailureIn(printed) {
  const known = FAILURES.find(([pattern]) => pattern.test(printed));
  const [first = 'npm doesn’t say why'] = /(?<=^npm (?:error|ERR!) )(?!code ).*\S/m.exec(printed) ?? [];
  return known?.[1] ?? first;
}

function installPackages() {
  const { platform, arch, version } = process;
  once('node_modules/.dolva-packages', `${platform} ${arch} ${version} ${read('package-lock.json')}`, () => {
    console.log('Installing packages …');
    let failure = '';
    // A lock file made on another system can lack this one's builds.
    for (const args of [['ci'], ['install', '--no-package-lock']]) {
      const { status, stderr, error } = runNpm(args, { stdio: ['inherit', 'inherit', 'pipe'] });
      if (status === 0) return;
      failure = npmFailureIn(stderr || String(error ?? ''));
      console.error(stderr);
    }
    missing(`The packages could not be installed: ${failure.replace(/\.$/, '')}.`);
  });
}

function stateOf(folder) {
  return readdirSync(join(root, folder), { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => {
      const path = join(entry.parentPath ?? entry.path, entry.name);
      const { size, mtimeMs } = statSync(path);
      return `${path} ${size} ${mtimeMs}`;
    })
    .sort()
    .join('\n');
}

function buildApp() {
  once(
    'dist/.dolva-build',
    `${stateOf('src')} ${read('scripts/builds.mjs')} ${read('package.json')} ${read('package-lock.json')}`,
    () => {
      console.log('Building …');
      const { status } = spawnSync(process.execPath, [join(root, 'scripts/builds.mjs')], {
        cwd: root,
        stdio: 'inherit',
      });
      if (status !== 0) missing('The app could not be built.');
    },
  );
}

/** Answers the browser's program; null only where the app can do without. */
export function setUp({ needsBrowser, needsBuild = true }) {
  if (major < 20 || (major === 20 && minor < 19))
    missing(`Dolva needs Node.js 20.19 or newer; this is ${process.version}.`);
  installPackages();
  if (needsBuild) buildApp();
  const browser = findBrowser() ?? (needsBrowser ? installBrowser() : null);
  if (!browser && needsBrowser) {
    missing(
      process.env.DOLVA_BROWSER
        ? `There is no program ${process.env.DOLVA_BROWSER}, which DOLVA_BROWSER names.`
        : 'Dolva needs Chrome, Edge or Chromium: install one of them, or name its program in DOLVA_BROWSER.',
    );
  }
  return browser;
}
