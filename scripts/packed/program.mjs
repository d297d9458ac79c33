import { spawnSync } from 'node:child_process';
import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { missing } from '../setup.mjs';

const { platform } = process;

function run(program, ...args) {
  const { status, error } = spawnSync(program, args, { stdio: ['ignore', 'ignore', 'inherit'] });
  if (status !== 0) missing(`${program} could not make the program file.${error ? ` ${error.message}` : ''}`);
}

/** A copy of that Node as this system likes it best. */
function dress(nodeProgram, copy) {
  const bytes = readFileSync(nodeProgram);
  if (platform === 'win32') {
    // It is a program for terminals, and Windows would open one beside the app.
    const SUBSYSTEM = 0x5c;
    const WINDOWS_GUI = 2;
    bytes.writeUInt16LE(WINDOWS_GUI, bytes.readUInt32LE(0x3c) + SUBSYSTEM);
  }
  writeFileSync(copy, bytes, { mode: 0o755 });
  // A fifth of it is for debuggers only. Where the tool is missing, it stays.
  if (platform === 'linux') spawnSync('strip', ['--strip-unneeded', copy], { stdio: 'ignore' });
  return copy;
}

/** The system takes a bare program for one that wants a terminal. */
function putIntoBundle(program, folder, version) {
  const contents = join(folder, 'Dolva.app', 'Contents');
  mkdirSync(join(contents, 'MacOS'), { recursive: true });
  const entries = {
    CFBundleExecutable: 'Dolva',
    CFBundleIdentifier: 'ai.tarsk.dolva',
    CFBundleName: 'Dolva',
    CFBundlePackageType: 'APPL',
    CFBundleShortVersionString: version,
  };
  const lines = Object.entries(entries).map(([key, value]) => `<key>${key}</key><string>${value}</string>`);
  writeFileSync(
    join(contents, 'Info.plist'),
    `<?xml version="1.0" encoding="UTF-8"?>\n<plist version="1.0"><dict>\n${lines.join('\n')}\n</dict></plist>\n`,
  );
  const place = join(contents, 'MacOS', 'Dolva');
  renameSync(program, place);
  return place;
}

/** Puts the code and the assets into a copy of that Node. Answers the program's path. */
export function makeProgram({ nodeProgram, main, assets, work, folder, version }) {
  const name = platform === 'win32' ? 'Dolva.exe' : 'Dolva';
  const output = join(work, name);
  const config = join(work, 'program.json');
  const executable = dress(nodeProgram, join(work, 'node'));
  // Options for some other Node, in the environment, are none for the app.
  const options = { disableExperimentalSEAWarning: true, execArgvExtension: 'none' };
  writeFileSync(config, JSON.stringify({ main, executable, output, assets, ...options }));
  run(nodeProgram, '--build-sea', config);
  // Its signature no longer holds, and without one nothing starts there.
  if (platform === 'darwin') run('codesign', '--force', '--sign', '-', output);
  mkdirSync(folder, { recursive: true });
  if (platform === 'darwin') return putIntoBundle(output, folder, version);
  // One that runs can be replaced, but not written to.
  renameSync(output, join(folder, name));
  return join(folder, name);
}
