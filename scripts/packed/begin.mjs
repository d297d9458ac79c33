// Entry point of a packaged build. All processes of the app start here, because its child processes run the
// same file.
import { existsSync, readFileSync, realpathSync } from 'node:fs';
import { createRequire } from 'node:module';
import { homedir } from 'node:os';
import { join, sep } from 'node:path';
import { startFailureIn } from '../../src/shell/host/failureWindow';
import { findBrowser } from '../browser.mjs';
import { continueIn, endWithStarter, setThreads } from '../recentNode.mjs';
import { appFolder, keepTidy, layOut, parent } from './layOut.mjs';
import { sayWithoutApp } from './sayWithoutApp.mjs';

const { argv, env, platform } = process;
const program = process.execPath;
// The program file may be replaced or moved while it is running. This path stays valid for starting child
// processes.
if (platform === 'linux') process.execPath = '/proc/self/exe';

// Apps started from Finder lack this variable, without which pbcopy corrupts umlauts.
if (platform === 'darwin') env.LANG ||= 'en_US.UTF-8';

/**
 * Runs a script of the app. Code inside the program file can only import Node's own modules, so a file in the
 * app's folder does the import.
 */
const run = (script) => createRequire(join(appFolder, 'run.cjs'))('./run.cjs')(script);

const hasDisplay = platform !== 'linux' || Boolean(env.DISPLAY || env.WAYLAND_DISPLAY);

async function fail(sentence, browser) {
  console.error(sentence);
  if (hasDisplay) await sayWithoutApp(sentence, browser);
  process.exit(1);
}

async function start() {
  if (!setThreads()) {
    // The first two arguments are both the path of the program.
    argv.splice(1, 1);
    await continueIn(program, ({ message }) => fail(`Dolva can’t be started: ${message}`, findBrowser()));
  }
  endWithStarter();
  const browser = findBrowser();
  if (program === join(homedir(), 'Dolva')) {
    await fail(
      'Dolva stores projects and chats in a folder with the same path as this program file. Move the file to another folder, such as the desktop, then start it again.',
      browser,
    );
  }
  try {
    layOut();
  } catch (error) {
    await fail(startFailureIn(error, parent), browser);
  }
  if (hasDisplay && !browser) {
    await fail(
      'Dolva needs Chrome, Edge or Chromium to display its window. Install one of them, then start Dolva again.',
    );
  }
  if (browser) env.DOLVA_BROWSER = browser;
  env.DOLVA_PROGRAM = program;
  await run(join(appFolder, 'dist/main/index.js'));
  // Cleaning up may fail if another instance does it at the same time.
  keepTidy().catch(() => {});
}

// Scripts refer to each other by their real paths, which are different if the cache folder is a link.
const realAppFolder = existsSync(appFolder) ? realpathSync(appFolder) : appFolder;
// The first two arguments are both the path of the program.
const asked = argv[2];
if ([appFolder, realAppFolder].some((folder) => asked?.startsWith(folder + sep))) {
  argv.splice(1, 1);
  run(asked);
} else if (asked === '--licences') {
  layOut();
  // Ignores errors, because a pager may close the pipe before the end.
  process.stdout.on('error', () => {}).write(readFileSync(join(appFolder, 'licences.txt')));
} else {
  start();
}
