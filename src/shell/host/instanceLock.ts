import { createHash } from 'node:crypto';
import { rmSync } from 'node:fs';
import { connect, createServer, type Server } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

const ANSWER_MS = 2000;
const LONGEST_SOCKET_PATH = 100;

/**
 * One instance of the app for each user-data folder: the first listens on a local socket, and a later start
 * that reaches it has told it so. A socket that nobody answers was left by a process that died.
 */
export async function takeInstanceLock(
  userData: string,
  platform: NodeJS.Platform,
  onSecondStart: () => void,
): Promise<Server | null> {
  const address = socketAddress(userData, platform);
  for (let attempt = 0; attempt < 3; attempt += 1) {
    const server = await listen(address, onSecondStart);
    if (server) return server;
    if (await isAnswered(address)) return null;
    if (platform !== 'win32') rmSync(address, { force: true });
  }
  return null;
}

function socketAddress(userData: string, platform: NodeJS.Platform): string {
  const name = createHash('sha1').update(userData).digest('hex').slice(0, 16);
  if (platform === 'win32') return `\\\\.\\pipe\\dolva-${name}`;
  const inside = join(userData, 'instance.sock');
  // The system cuts longer paths of sockets off.
  return inside.length <= LONGEST_SOCKET_PATH ? inside : join(tmpdir(), `dolva-${name}.sock`);
}

function listen(address: string, onSecondStart: () => void): Promise<Server | null> {
  return new Promise((resolve, reject) => {
    const server = createServer((socket) => {
      socket.on('error', () => {});
      socket.end('here');
      onSecondStart();
    });
    server.once('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'EADDRINUSE') resolve(null);
      else reject(error);
    });
    server.listen(address, () => resolve(server));
  });
}

function isAnswered(address: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(address);
    const finish = (answered: boolean) => {
      socket.destroy();
      resolve(answered);
    };
    socket.setTimeout(ANSWER_MS, () => finish(false));
    socket.once('data', () => finish(true));
    socket.once('error', () => finish(false));
    socket.once('close', () => finish(false));
  });
}
