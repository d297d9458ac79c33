// Runs the app in development: rebuilds and reloads it whenever a source file changes, and serves the gallery
// of UI components.
import { spawn } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { root, setUp } from './setup.mjs';

const { env } = process;
const browser = await setUp({ needsBrowser: true, needsBuild: false });
const { build, createServer } = await import('vite');
const { builds, outDirIn, pagePlugins } = await import('./builds.mjs');
const { WebSocket } = await import('ws');

/** Separate from `dist`, whose files may be in use by `npm start` or by tests. */
const DIST = 'dist-dev';
const userData = env.DOLVA_USER_DATA ?? join(homedir(), '.dolva-dev');
let core = null;

function startCore() {
  core = spawn(process.execPath, [join(root, 'scripts/devCore.mjs'), DIST], {
    stdio: ['inherit', 'inherit', 'inherit', 'ipc'],
    env: { ...env, DOLVA_BROWSER: browser, DOLVA_USER_DATA: userData, DOLVA_INSPECT: '1' },
  });
  // The development server exits when the window is closed. A restart replaces `core` first, so it doesn't
  // trigger this.
  const started = core;
  started.on('exit', () => core === started && process.exit(0));
}

let restart = Promise.resolve();

/** Restarts run one after the other, because a core exits immediately if another one is running. */
function restartCore() {
  restart = restart.then(async () => {
    const old = core;
    core = null;
    if (old) {
      const ended = new Promise((done) => old.once('exit', done));
      old.send('SIGTERM');
      await ended;
    }
    startCore();
  });
  return restart;
}

/** Reloads the pages through the debugging port of the browser. */
async function reloadPages() {
  const portFile = join(userData, 'browser', 'DevToolsActivePort');
  if (!existsSync(portFile)) return;
  const [port] = readFileSync(portFile, 'utf8').split('\n');
  // The file may be left over from a browser that has ended.
  const answer = await fetch(`http://127.0.0.1:${port}/json`).catch(() => null);
  const targets = answer ? await answer.json() : [];
  for (const { type, url, webSocketDebuggerUrl } of targets) {
    // A window that is just opening has an address that works only once.
    if (type !== 'page' || !url.includes('/page/')) continue;
    const socket = new WebSocket(webSocketDebuggerUrl);
    socket.on('open', () => socket.send('{"id":1,"method":"Page.reload"}', () => socket.close()));
  }
}

/** Parts that run in pages. After a change in another part, the core has to start again. */
const PAGE_PARTS = ['pages', 'bridge', 'overlayBridge', 'theme'];
const building = new Set();
const changed = new Set();
let pending;

/**
 * Shows the changes once no part is being built, because a build deletes its old files before it writes new
 * ones.
 */
function showSoon() {
  clearTimeout(pending);
  pending = setTimeout(() => {
    if (building.size > 0) return;
    const onlyPages = [...changed].every((name) => PAGE_PARTS.includes(name));
    changed.clear();
    (onlyPages ? reloadPages() : restartCore()).catch((error) => console.error(error));
  }, 100);
}

/** Builds a part, and resolves when this is done. Builds it again after every change. */
async function watch(name) {
  const config = builds[name];
  const outDir = outDirIn(join(root, DIST), config);
  const watcher = await build({ ...config, build: { ...config.build, outDir, watch: {} } });
  await new Promise((done) => {
    let isFirst = true;
    watcher.on('event', ({ code }) => {
      if (code === 'START') building.add(name);
      if (code !== 'END') return;
      building.delete(name);
      if (isFirst) done();
      else {
        changed.add(name);
        showSoon();
      }
      isFirst = false;
    });
  });
}

// Ctrl+C in the terminal also reaches the core. Other signals must be forwarded.
for (const signal of ['SIGTERM', 'SIGHUP']) process.on(signal, () => core?.kill(signal) ?? process.exit(0));
process.on('SIGINT', () => core ?? process.exit(0));

const kit = await createServer({
  ...builds.pages,
  plugins: pagePlugins(),
  server: { port: 5173, host: 'localhost' },
});
await kit.listen();
console.log(`Every piece of the kit: ${kit.resolvedUrls.local[0]}kit.html`);
console.log('Building the app …');
await Promise.all(Object.keys(builds).map(watch));
await restartCore();
