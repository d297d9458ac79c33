import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { WebSocket, WebSocketServer } from 'ws';
import { Connection } from './Connection';

/** Behaves like a browser's `WebSocket`, where a failed connection only closes the socket. */
class PageWebSocket extends WebSocket {
  constructor(address: URL) {
    super(address);
    this.on('error', () => {});
  }
}

let server: WebSocketServer;
let received: string[];
let visits: number;

async function serve(port: number, proof = 'secret'): Promise<number> {
  server = new WebSocketServer({ port, host: '127.0.0.1' });
  server.on('connection', (socket) => {
    visits += 1;
    socket.on('message', (data) => received.push(String(data)));
    socket.send(JSON.stringify(['here', proof]));
  });
  await new Promise((resolve) => server.once('listening', resolve));
  return (server.address() as { port: number }).port;
}

async function stop(): Promise<void> {
  for (const socket of server.clients) socket.terminate();
  await new Promise((resolve) => server.close(resolve));
}

beforeEach(() => {
  received = [];
  visits = 0;
  vi.stubGlobal('WebSocket', PageWebSocket);
});
afterEach(async () => {
  // This code ends the connection permanently. Otherwise it would reconnect after the test.
  for (const socket of server.clients) socket.close(4001);
  await expect.poll(() => server.clients.size).toBe(0);
  await stop();
  vi.unstubAllGlobals();
});

test('a request is either sent or rejected, never both', async () => {
  const port = await serve(0);
  vi.stubGlobal('location', new URL(`http://127.0.0.1:${port}/page/x/`));
  const connection = new Connection('secret');
  const ask = (channel: string) => connection.request((id) => ['request', id, channel, []]);
  connection.connect();
  const early = ask('early');
  await expect.poll(() => received).toEqual(['["request",1,"early",[]]']);

  await stop();
  await expect(early).rejects.toBe('Error: The connection to Dolva was lost.');
  connection.post(['send', 'kept', []]);
  await expect(ask('meanwhile')).rejects.toMatch('lost');
  await serve(port, 'guess');
  // The page disconnects immediately, because the proof is wrong.
  await expect.poll(() => visits).toBe(2);
  await expect.poll(() => server.clients.size).toBe(0);
  expect(received).toHaveLength(1);
  await stop();
  await serve(port);
  ask('late').catch(() => {});
  await expect.poll(() => received.slice(1)).toEqual(['["send","kept",[]]', '["request",3,"late",[]]']);
});
