// Checks of a fresh checkout, in addition to installing the packages.
import {
  accessSync,
  constants,
  existsSync,
  readdirSync,
  readFileSync,
  realpathSync,
  statSync,
} from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';

/**
 * Returns the path of an item without links. Windows doesn't know it on RAM disks and on some cloud and network
 * drives. There, Node follows the links itself.
 */
function realPathOf(path) {
  try {
    return realpathSync.native(path);
  } catch {
    return realpathSync(path);
  }
}

/** Returns the reason why the app can't run from this folder, or null. */
export function problemWith(root) {
  // The bundler treats the rest of such a path as part of a URL.
  if (/[#?]/.test(root)) {
    return `Dolva can’t be built in ${root}, because the path contains “#” or “?”. Move the source code to another folder, then start again there.`;
  }
  const data = join(homedir(), 'Dolva');
  // macOS and Windows treat "dolva" and "Dolva" as the same folder.
  if (existsSync(data) && realPathOf(data) === realPathOf(root)) {
    return `Dolva keeps your projects and chats in ${data}, which is also the folder of its source code. Move the source code to another folder, then start again there.`;
  }
  return null;
}

/** Whether all packages that npm has installed are still there. */
export function hasAllPackages(root) {
  try {
    const { packages } = JSON.parse(readFileSync(join(root, 'node_modules/.package-lock.json'), 'utf8'));
    return Object.keys(packages).every((path) => existsSync(join(root, path, 'package.json')));
  } catch {
    return false;
  }
}

/** Whether a package in a lock file is meant for this system. */
export function fitsSystem({ os, cpu, libc }) {
  const fits = (wanted, own) => !wanted || [wanted].flat().includes(own);
  return fits(os, process.platform) && fits(cpu, process.arch) && (!libc || fits(libc, ownLibc()));
}

function ownLibc() {
  // Otherwise the report looks up the name of every connected computer.
  process.report.excludeNetwork = true;
  return process.report.getReport().header.glibcVersionRuntime ? 'glibc' : 'musl';
}

/**
 * Returns the path of a package with native code for this system that isn't installed, or undefined. Such
 * packages are optional, so npm reports success even if it couldn't download them.
 */
export function findMissingPart(root) {
  const { packages } = JSON.parse(readFileSync(join(root, 'package-lock.json'), 'utf8'));
  return Object.keys(packages).find((path) => {
    const { os, cpu } = packages[path];
    return (os || cpu) && fitsSystem(packages[path]) && !existsSync(join(root, path, 'package.json'));
  });
}

function canChange(folder) {
  try {
    accessSync(folder, constants.R_OK | constants.W_OK | constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/** Returns a folder that this user can't change, which is the given one or inside it, or null. */
function findProtected(folder) {
  if (!canChange(folder)) return folder;
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    const found = entry.isDirectory() ? findProtected(join(folder, entry.name)) : null;
    if (found) return found;
  }
  return null;
}

/** Returns the reason why this user can't create or replace a folder of the checkout, or null. */
export function permissionProblem(root, folder) {
  // Windows reports nothing here, and gives no files to another user.
  if (process.platform === 'win32') return null;
  if (!existsSync(folder)) {
    const parent = dirname(folder);
    return existsSync(parent) && canChange(parent) ? null : permissionProblem(root, parent);
  }
  const found = findProtected(folder);
  if (!found) return null;
  const [user, group] = [process.getuid(), process.getgid()];
  if (statSync(found).uid === user)
    return `Dolva can’t write to ${found}. Change the permissions of this folder, or move the source code to another one.`;
  const quotedRoot = `'${root.replaceAll("'", "'\\''")}'`;
  return `Dolva can’t write to ${found}, which belongs to another user, as after “sudo npm start”. Run this command, then start Dolva again:\nsudo chown -R ${user}:${group} ${quotedRoot}`;
}
