// Takes the picture in README.md from the running app. Run `node scripts/pictures/make.mjs`.
import { resolve } from 'node:path';
import { root, setUp } from '../setup.mjs';

process.env.DOLVA_BROWSER = await setUp({ needsBrowser: true });
// Imported here, because `setUp` may have just installed it.
const { runnerImport } = await import('vite');
const { module } = await runnerImport(resolve(import.meta.dirname, 'takePicture.ts'), {
  root,
  configFile: false,
  logLevel: 'warn',
});
await module.takePicture(resolve(root, 'docs/pictures'));
// Also ends the simulated Archicad.
process.exit();
