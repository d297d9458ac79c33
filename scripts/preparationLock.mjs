import { createHash } from 'node:crypto';
import { lstatSync, rmSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { realPathOf } from './checkout.mjs';

/** Time in ms to wait for another process, which may be suspended or hang. */
const WAIT_LIMIT_MS = 30 * 60_000;
const MAX_FAILED_CONNECTIONS = 5;

const isWindows = process.platform === 'win32';

function addressOf(folder) {
  // The user is part of the name, because nobody can remove the file of another user.
  const owner = `${process.getuid?.()} ${realPathOf(folder)}`;
  // The name must not begin with "dolva-", as the pipes of the running app do.
  const name = `preparing-dolva-${createHash('sha1').update(owner).digest('hex').slice(0, 16)}`;
  // Linux also has addresses without a file, but versions of Node disagree about their names.
  return isWindows ? `\\\\.\\pipe\\${name}` : `/tmp/${name}.sock`;
}

/**
 * Listens on a local address, which the system frees when this process ends. Resolves with a function that
 * frees it earlier, or with null if another process is listening there.
 */
function listen(address) {
  return new Promise((resolve) => {
    const waiting = new Set();
    const server = createServer((socket) => {
      socket.on('error', () => {});
      waiting.add(socket);
    });
    server.on('error', ({ code }) => {
      const isTaken = code === 'EADDRINUSE' || (isWindows && code === 'EACCES');
      // Without such addresses, starts can't wait for each other, but each of them works.
      resolve(isTaken ? null : () => {});
    });
    server.listen(address, () => {
      const release = () => {
        process.off('exit', release);
        server.close();
        for (const socket of waiting) socket.destroy();
      };
      // Otherwise, the file of the address would remain.
      process.on('exit', release);
      resolve(release);
    });
  });
}

let isAnnounced = false;
function announceWait() {
  if (!isAnnounced) console.log('Another start is installing or building Dolva. Waiting until it is done …');
  isAnnounced = true;
}

/**
 * Resolves with "freed" once the process that listens on the address ends, or with "late" after the time limit.
 * Resolves with "silent" if no process responds.
 */
function untilFreed(address, limitMs) {
  return new Promise((resolve) => {
    let result = 'silent';
    const socket = connect(address, () => {
      result = 'freed';
      announceWait();
    });
    const limit = setTimeout(() => {
      result = 'late';
      socket.destroy();
    }, limitMs);
    socket
      .on('error', () => {})
      .on('close', () => {
        clearTimeout(limit);
        resolve(result);
      });
  });
}

/**
 * Ensures that only one process at a time installs or builds in a folder, and waits for another one that does.
 * Resolves with the function that releases the lock, or with null if the other process takes too long.
 */
export async function lockPreparation(folder, limitMs = WAIT_LIMIT_MS) {
  const address = addressOf(folder);
  const createdAt = () => (isWindows ? undefined : lstatSync(address, { throwIfNoEntry: false })?.ctimeMs);
  const latest = Date.now() + limitMs;
  for (let failed = 0; failed < MAX_FAILED_CONNECTIONS; ) {
    const release = await listen(address);
    if (release) return release;
    const found = createdAt();
    const result = await untilFreed(address, latest - Date.now());
    if (result === 'late') return null;
    if (result === 'freed') continue;
    failed += 1;
    // Removes the file that a crash has left behind, unless another process has replaced it in the meantime.
    if (!isWindows && createdAt() === found) rmSync(address, { force: true });
  }
  return () => {};
}
