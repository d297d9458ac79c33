import { resolve } from 'node:path';
import { root, setUp } from './setup.mjs';

process.env.DOLVA_BROWSER = setUp({ needsBrowser: true });
// Only installed by now.
const { runnerImport } = await import('vite');
const { module } = await runnerImport(resolve(root, 'e2e/bench/figures.ts'), {
  root,
  configFile: false,
  logLevel: 'warn',
});
process.exit((await module.runFigures(process.argv.slice(2))) ? 0 : 1);
