// The app, built anew and shown again whenever a source changes, and the kit page beside it.
import { spawn } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { root, setUp } from './setup.mjs';

const { env } = process;
const browser = setUp({ needsBrowser: true });
const { build, createServer } = await import('vite');
const { builds } = await import('./builds.mjs');
const { WebSocket } = await import('ws');

const userData = env.DOLVA_USER_DATA ?? join(homedir(), '.dolva-dev');
let core = null;

function startCore() {
  core = spawn(process.execPath, [join(root, 'scripts/devCore.mjs')], {
    stdio: ['inherit', 'inherit', 'inherit', 'ipc'],
    env: { ...env, DOLVA_BROWSER: browser, DOLVA_USER_DATA: userData, DOLVA_INSPECT: '1' },
  });
  // Closing the window ends the work; a restart replaces `core` first.
  const started = core;
  started.on('exit', () => core === started && process.exit(0));
}

let restart = Promise.resolve();

/** One after the other: a core that starts beside an older one leaves the work to that. */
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

/** The browser's inspection port reloads the pages; the app itself needs no way to do so. */
async function reloadPages() {
  const portFile = join(userData, 'browser', 'DevToolsActivePort');
  if (!existsSync(portFile)) return;
  const [port] = readFileSync(portFile, 'utf8').split('\n');
  // The file outlives the browser that wrote it.
  const answer = await fetch(`http://127.0.0.1:${port}/json`).catch(() => null);
  const targets = answer ? await answer.json() : [];
  for (const { type, webSocketDebuggerUrl } of targets) {
    if (type !== 'page') continue;
    const socket = new WebSocket(webSocketDebuggerUrl);
    socket.on('open', () => socket.send('{"id":1,"method":"Page.reload"}', () => socket.close()));
  }
}

/** Builds these parts now, which the answer waits for, and again after every change. */
async function watch(names, onChange) {
  let pending;
  const soon = () => {
    clearTimeout(pending);
    pending = setTimeout(() => onChange().catch((error) => console.error(error)), 100);
  };
  const firstBuild = async (name) => {
    const watcher = await build({ ...builds[name], build: { ...builds[name].build, watch: {} } });
    await new Promise((done) => {
      let isFirst = true;
      watcher.on('event', ({ code }) => {
        if (code !== 'END') return;
        if (isFirst) done();
        else soon();
        isFirst = false;
      });
    });
  };
  await Promise.all(names.map(firstBuild));
}

// An interrupt in the terminal reaches the core by itself; anything else has to be passed on.
for (const signal of ['SIGTERM', 'SIGHUP']) process.on(signal, () => core?.kill(signal) ?? process.exit(0));
process.on('SIGINT', () => core ?? process.exit(0));

const kit = await createServer({ ...builds.pages, server: { port: 5173, host: 'localhost' } });
await kit.listen();
console.log(`Every piece of the kit: ${kit.resolvedUrls.local[0]}kit.html`);
await Promise.all([
  watch(['pages', 'bridge', 'overlayBridge', 'theme'], reloadPages),
  watch(['main', 'service', 'guest', 'clipboard'], restartCore),
]);
await restartCore();
