import { resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { setUp } from './setup.mjs';

process.env.DOLVA_BROWSER = setUp({ needsBrowser: true });
// Only installed by now.
const { runnerImport } = await import('vite');
const root = resolve(fileURLToPath(import.meta.url), '../..');
const { module } = await runnerImport(resolve(root, 'e2e/bench/figures.ts'), {
  root,
  configFile: false,
  logLevel: 'warn',
});
process.exit((await module.runFigures(process.argv.slice(2))) ? 0 : 1);
