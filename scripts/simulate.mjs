// Starts a simulated CAD program, for trying the app without the real one.
import { homedir } from 'node:os';
import { resolve } from 'node:path';
import { root, setUp } from './setup.mjs';

await setUp({ needsBrowser: false, needsBuild: false });
// Imported here, because `setUp` may have just installed it.
const { runnerImport } = await import('vite');
const { module } = await runnerImport(resolve(root, 'src/simulators/run.ts'), {
  root,
  configFile: false,
  logLevel: 'warn',
});
// The shells of Windows don't replace the "~" of the home folder.
const args = process.argv.slice(2).map((arg) => arg.replace(/^~(?=[/\\])/, homedir));
const runs = await module.simulate(args).catch((error) => console.error(error.message));
if (!runs) process.exit(1);
