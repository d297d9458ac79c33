import { spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { missing, root } from '../setup.mjs';
import { makeBundle, signBundle, zipBundle } from './macBundle.mjs';
import { dressForWindows } from './windowsProgram.mjs';

const { env, platform } = process;
const PICTURES = join(root, 'src/renderer/public');

function run(program, ...args) {
  const { status, error } = spawnSync(program, args, { stdio: ['ignore', 'ignore', 'inherit'] });
  if (status !== 0) missing(`${program} could not make the program file.${error ? ` ${error.message}` : ''}`);
}

/** Copies the Node executable and prepares it for packing. Returns the path of the copy. */
async function prepareNode(nodeProgram, copy, version, packages) {
  const bytes = readFileSync(nodeProgram);
  const icon = join(PICTURES, 'icon.ico');
  writeFileSync(
    copy,
    platform === 'win32' ? await dressForWindows(bytes, readFileSync(icon), version, packages) : bytes,
    { mode: 0o755 },
  );
  // Removes debug symbols, a fifth of the file. If `strip` isn't installed, they stay.
  if (platform === 'linux') spawnSync('strip', ['--strip-unneeded', copy], { stdio: 'ignore' });
  return copy;
}

/** Signs the program with the certificate named in `DOLVA_SIGN_AS`, if it is set. */
function signForWindows(program) {
  const { DOLVA_SIGN_AS: name, DOLVA_SIGN_TIMESTAMP: server } = env;
  if (!name) return;
  const time = server ? ['/tr', server, '/td', 'SHA256'] : [];
  run('signtool', 'sign', '/fd', 'SHA256', '/n', name, ...time, program);
}

/** Replaces the previous program, which may be running. */
function putInPlace(from, to) {
  mkdirSync(dirname(to), { recursive: true });
  // On Windows, a running program can be renamed but not replaced or deleted.
  const old = `${to}.${Date.now()}.old`;
  if (platform !== 'linux' && existsSync(to)) renameSync(to, old);
  renameSync(from, to);
  for (const name of readdirSync(dirname(to)).filter((name) => name.endsWith('.old'))) {
    try {
      rmSync(join(dirname(to), name), { recursive: true });
    } catch {
      // It is still running. The next build deletes it.
    }
  }
  return to;
}

/**
 * Packs the code and the assets into a copy of the Node executable. Returns the path of the program, or on
 * macOS of its bundle.
 */
export async function makeProgram({ nodeProgram, packages, main, assets, work, folder, version }) {
  const name = platform === 'win32' ? 'Dolva.exe' : 'Dolva';
  const output = join(work, name);
  const config = join(work, 'program.json');
  const executable = await prepareNode(nodeProgram, join(work, 'node'), version, packages);
  // Ignores Node options from the environment, which are meant for other programs.
  const options = { disableExperimentalSEAWarning: true, execArgvExtension: 'none' };
  writeFileSync(config, JSON.stringify({ main, executable, output, assets, ...options }));
  run(nodeProgram, '--build-sea', config);
  if (platform === 'darwin') {
    const picture = readFileSync(join(PICTURES, 'dock.png'));
    const bundle = makeBundle(output, { picture, version, work });
    signBundle(bundle, { env, run, work });
    return putInPlace(bundle, join(folder, 'Dolva.app'));
  }
  if (platform === 'win32') signForWindows(output);
  return putInPlace(output, join(folder, name));
}

/** Returns the path of the file to publish for download. */
export function releaseFileOf(program) {
  if (platform !== 'darwin') return program;
  const archive = join(dirname(program), 'Dolva.zip');
  zipBundle(program, archive, run);
  return archive;
}
