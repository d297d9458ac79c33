// What a packed build runs first, in each of its processes: the child processes of the app are this same file.
import { existsSync, readFileSync, realpathSync } from 'node:fs';
import { createRequire } from 'node:module';
import { homedir } from 'node:os';
import { join, sep } from 'node:path';
import { startFailureIn } from '../../src/shell/host/failureWindow';
import { findBrowser } from '../browser.mjs';
import { appFolder, keepTidy, layOut, parent } from './layOut.mjs';
import { sayWithoutApp } from './sayWithoutApp.mjs';

const { argv, env, platform } = process;
const program = process.execPath;
// The file may be replaced or moved while it runs, and must still find itself for its child processes.
if (platform === 'linux') process.execPath = '/proc/self/exe';

// The Finder starts programs without it, and pbcopy then garbles umlauts.
if (platform === 'darwin') env.LANG ||= 'en_US.UTF-8';

/** Code inside the program file can import nothing but Node's own modules; a file beside the app's can. */
const run = (script) => createRequire(join(appFolder, 'run.cjs'))('./run.cjs')(script);

const hasDisplay = platform !== 'linux' || Boolean(env.DISPLAY || env.WAYLAND_DISPLAY);

async function fail(sentence, browser) {
  console.error(sentence);
  if (hasDisplay) await sayWithoutApp(sentence, browser);
  process.exit(1);
}

async function start() {
  const browser = findBrowser();
  if (program === join(homedir(), 'Dolva')) {
    await fail(
      'Dolva keeps projects and chats in a folder that has the name and the place of this program file. Move the file somewhere else, such as onto the desktop, then start it again.',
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
      'Dolva needs Chrome, Edge or Chromium, which draws its window. Install one of them, then start Dolva again.',
    );
  }
  if (browser) env.DOLVA_BROWSER = browser;
  env.DOLVA_PROGRAM = program;
  await run(join(appFolder, 'dist/main/index.js'));
  // Somebody else may be tidying up as well.
  keepTidy().catch(() => {});
}

// Scripts name each other by their real paths, which differ where the cache folder lies behind a link.
const realAppFolder = existsSync(appFolder) ? realpathSync(appFolder) : appFolder;
// The program's own path comes first, twice.
const asked = argv[2];
if ([appFolder, realAppFolder].some((folder) => asked?.startsWith(folder + sep))) {
  argv.splice(1, 1);
  run(asked);
} else if (asked === '--licences') {
  layOut();
  process.stdout.write(readFileSync(join(appFolder, 'licences.txt')));
} else {
  start();
}
