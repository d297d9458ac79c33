import { spawn } from 'node:child_process';
import { resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { root, setUp } from './setup.mjs';

const ONE = '--figure';

process.env.DOLVA_BROWSER = await setUp({ needsBrowser: true });
// Imported here, because `setUp` may have just installed it.
const { runnerImport } = await import('vite');
const { module } = await runnerImport(resolve(root, 'e2e/bench/figures.ts'), {
  root,
  configFile: false,
  logLevel: 'warn',
});

/**
 * Runs a figure in a process group of its own. Processes that a failed figure leaves behind would slow down
 * the next one, so the whole group is killed.
 */
function runAlone(name) {
  const figure = spawn(process.execPath, [fileURLToPath(import.meta.url), ONE, name], {
    stdio: 'inherit',
    detached: true,
  });
  const endGroup = () => {
    try {
      process.kill(-figure.pid, 'SIGKILL');
    } catch {
      // All processes of the group have already ended.
    }
  };
  process.on('exit', endGroup);
  return new Promise((done) => {
    figure.on('exit', (code) => {
      endGroup();
      process.off('exit', endGroup);
      done(code === 0);
    });
  });
}

const words = process.argv.slice(2);
if (words[0] === ONE) process.exit((await module.runFigure(words[1])) ? 0 : 1);
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => process.exit(1));

const { names, unknown } = module.figuresFor(words);
if (unknown.length > 0) {
  console.error(`No figure has ${unknown.join(', ')} in its name. There are:\n${names.join('\n')}`);
  process.exit(1);
}
let allHold = true;
for (const name of names) if (!(await runAlone(name))) allHold = false;
process.exit(allHold ? 0 : 1);
