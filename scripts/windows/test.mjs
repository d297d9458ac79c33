// Builds and tests the app with Node for Windows under Wine. Arguments are passed to vitest, for example to
// select tests.
import { spawn, spawnSync } from 'node:child_process';
import { closeSync, openSync, readFileSync, readSync } from 'node:fs';
import { join } from 'node:path';
import { missing, once, setUp, sourceState } from '../setup.mjs';
import { showWork } from '../showWork.mjs';
import { startBrowserRelay } from './browserRelay.mjs';
import { browserProgram, node, project, setUpWindows, WORK, wineEnvironment, winePrefix } from './setUp.mjs';

/** Tests of platform-dependent code, and tests of the running app that cover most of it. */
const TESTS = [
  'src/main/',
  'src/node/',
  'src/service/',
  'src/shared/',
  'src/shell/',
  'e2e/archicad.test.ts',
  'e2e/revit.test.ts',
  'e2e/rhino.test.ts',
];

/** Interval in ms at which new output of the tests is printed. */
const OUTPUT_CHECK_MS = 200;

/** Programs are several times slower under Wine. `slowdown.ts` extends the waits within tests. */
const TIMEOUTS = ['--testTimeout=240000', '--hookTimeout=240000'];

const browser = await setUp({ needsBrowser: true, needsBuild: false });
await setUpWindows();

const windowsPathOf = (path) => `Z:${path.replaceAll('/', '\\')}`;
const linuxPathOf = (path) => {
  const [drive, ...names] = path.split('\\');
  return join(winePrefix, 'dosdevices', drive.toLowerCase(), ...names);
};

const port = await startBrowserRelay({ program: browser, linuxPathOf, home: join(winePrefix, 'browser') });
const preload = `Z:${join(project, 'scripts/windows/preload.cjs')}`;
const env = {
  ...process.env,
  ...wineEnvironment,
  DOLVA_UNDER_WINE: '1',
  DOLVA_BROWSER: windowsPathOf(browserProgram),
  DOLVA_BROWSER_RELAY: String(port),
  // Hides Node's warning about its experimental SQLite, which the tests would mistake for output of the app.
  NODE_OPTIONS: `--disable-warning=ExperimentalWarning --require ${JSON.stringify(preload)}`,
};

// Wine's server keeps running after its programs have ended. It must be restarted, because it uses the
// network namespace in which it was started.
const endWine = () => spawnSync('wineserver', ['--kill'], { env });
process.on('exit', endWine);
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => process.exit(1));
endWine();

// Node for Windows fails if its output is a Linux pipe, so it writes to a file.
const outputFile = join(winePrefix, 'output.txt');
const optionsWith = (output) => ({ cwd: project, stdio: ['ignore', output, output], env });

/** Runs a script of the project with Node for Windows. If it fails, prints its output and exits. */
async function runStep(what, script, ...args) {
  const output = openSync(outputFile, 'w');
  const { status } = await showWork(what, () =>
    spawnSync('wine', [node, script, ...args], optionsWith(output)),
  );
  closeSync(output);
  if (status !== 0) missing(`${readFileSync(outputFile, 'utf8')}\n${what} failed; see above.`);
}

/**
 * Runs vitest with Node for Windows and prints its output continuously. Resolves with whether all tests
 * passed.
 */
async function runTests(...args) {
  const written = openSync(outputFile, 'w');
  const output = openSync(outputFile, 'r');
  const printNew = () => {
    const part = Buffer.alloc(65536);
    for (let size = readSync(output, part); size > 0; size = readSync(output, part)) {
      process.stdout.write(Buffer.from(part.subarray(0, size)));
    }
  };
  const printing = setInterval(printNew, OUTPUT_CHECK_MS);
  const status = await new Promise((resolve) => {
    const vitest = [node, 'node_modules/vitest/vitest.mjs', 'run', ...TIMEOUTS, ...args];
    spawn('wine', vitest, optionsWith(written)).on('exit', resolve);
  });
  clearInterval(printing);
  printNew();
  closeSync(written);
  closeSync(output);
  return status === 0;
}

const chosen = process.argv.slice(2);
const isWhole = chosen.length === 0;
// Unit tests need neither a build nor a type check.
if (isWhole || chosen.some((word) => /^e2e\b|^(?:--project=)?app$/.test(word))) {
  const stamp = `${WORK}/project/dist/.dolva-build`;
  await once(stamp, sourceState(), () => runStep('Building for Windows', 'scripts/builds.mjs'));
}
if (isWhole) await runStep('Checking types', 'node_modules/typescript/bin/tsc', '-b');
process.exit((await runTests(...(isWhole ? TESTS : chosen))) ? 0 : 1);
