import { createHash } from 'node:crypto';
import { lstatSync, rmSync } from 'node:fs';
import { connect, createServer, type Server } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** Time in ms to wait for the response of a running instance, which may be busy or quitting. */
const RESPONSE_TIMEOUT_MS = 10_000;
const MAX_SOCKET_PATH_BYTES = 100;

/**
 * Ensures that only one instance of the app runs for each user-data folder. The first instance listens on a
 * local socket, and later ones connect to it. `onSecondStart` returns false while the first instance is
 * quitting. The later one then waits for its end and replaces it. If nothing listens on an existing socket,
 * its process has crashed.
 *
 * Returns the server that holds the lock, or null if another instance is running.
 */
export async function takeInstanceLock(
  userData: string,
  platform: NodeJS.Platform,
  onSecondStart: () => boolean,
  timeoutMs = RESPONSE_TIMEOUT_MS,
): Promise<Server | null> {
  const address = socketAddress(userData, platform);
  // Windows removes a pipe when its process ends.
  const leavesFile = platform !== 'win32';
  for (let attempt = 0; attempt < 5; attempt += 1) {
    const server = await listen(address, onSecondStart);
    if (server) return server;
    const found = leavesFile && madeAt(address);
    const answer = await ask(address, timeoutMs);
    if (answer === 'runs') return null;
    if (answer === 'refuses') {
      throw new Error(
        'Dolva is already running as administrator. Close it, then start it again without administrator rights.',
      );
    }
    if (answer === 'hangs') {
      throw new Error(
        'Dolva is already running, but does not respond. End its process in the system’s task manager, then start it again.',
      );
    }
    // Removes the stale socket, unless another instance has replaced it in the meantime.
    if (leavesFile && madeAt(address) === found) rmSync(address, { force: true });
  }
  throw new Error(
    `Another program uses ${address} but doesn’t respond. Restart the computer, then start Dolva again.`,
  );
}

function socketAddress(userData: string, platform: NodeJS.Platform): string {
  const name = createHash('sha1').update(userData).digest('hex').slice(0, 16);
  if (platform === 'win32') return `\\\\.\\pipe\\dolva-${name}`;
  const inside = join(userData, 'instance.sock');
  // The system limits the length of socket paths.
  return Buffer.byteLength(inside) <= MAX_SOCKET_PATH_BYTES ? inside : join(tmpdir(), `dolva-${name}.sock`);
}

function madeAt(address: string): number | undefined {
  return lstatSync(address, { throwIfNoEntry: false })?.ctimeMs;
}

function listen(address: string, onSecondStart: () => boolean): Promise<Server | null> {
  return new Promise((resolve, reject) => {
    const server = createServer((socket) => {
      socket.on('error', () => {});
      // Without a response, the socket stays open until this process ends, which signals the end to the
      // second instance.
      if (onSecondStart()) socket.end('here');
    });
    server.once('error', (error: NodeJS.ErrnoException) => {
      const isTaken =
        error.code === 'EADDRINUSE' || (process.platform === 'win32' && error.code === 'EACCES');
      if (isTaken) resolve(null);
      else reject(error);
    });
    server.listen(address, () => resolve(server));
  });
}

type Answer = 'runs' | 'hangs' | 'refuses' | 'gone';

function ask(address: string, timeoutMs: number): Promise<Answer> {
  return new Promise((resolve) => {
    const socket = connect(address);
    const finish = (answer: Answer) => {
      socket.destroy();
      resolve(answer);
    };
    socket.setTimeout(timeoutMs, () => finish('hangs'));
    socket.once('data', () => finish('runs'));
    // Windows denies access to pipes of programs with higher privileges.
    socket.once('error', ({ code }: NodeJS.ErrnoException) =>
      finish(process.platform === 'win32' && (code === 'EPERM' || code === 'EACCES') ? 'refuses' : 'gone'),
    );
    socket.once('close', () => finish('gone'));
  });
}
