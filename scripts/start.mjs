import { spawn } from 'node:child_process';
import { resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { setUp } from './setup.mjs';

const { env, platform } = process;
// Without a display the app prints an address, which any browser opens.
const hasDisplay = platform !== 'linux' || Boolean(env.DISPLAY || env.WAYLAND_DISPLAY);
const browser = setUp({ needsBrowser: hasDisplay });

const core = spawn(process.execPath, [resolve(fileURLToPath(import.meta.url), '../../dist/main/index.js')], {
  stdio: 'inherit',
  env: { ...env, ...(browser && { DOLVA_BROWSER: browser }) },
});
// The terminal interrupts both; the core decides when to go, and this process goes with it.
process.on('SIGINT', () => {});
for (const signal of ['SIGTERM', 'SIGHUP']) process.on(signal, () => core.kill(signal));
core.on('exit', (code, signal) => process.exit(signal ? 1 : (code ?? 0)));
