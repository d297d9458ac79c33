import { spawnSync } from 'node:child_process';
import { resolve } from 'node:path';
import { check } from './check.mjs';
import { root, setUp } from './setup.mjs';

const browser = await setUp({ needsBrowser: true });
const isSound = await check();

const { status } = spawnSync(
  process.execPath,
  [resolve(root, 'node_modules/vitest/vitest.mjs'), 'run', ...process.argv.slice(2)],
  { cwd: root, stdio: 'inherit', env: { ...process.env, DOLVA_BROWSER: browser } },
);
if (!isSound) console.error('The type check or the lint rules failed; see above.');
process.exit(isSound && status === 0 ? 0 : 1);
