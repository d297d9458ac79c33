import { createServer } from 'node:net';
import { expect, test, vi } from 'vitest';
import { PortPresence } from './PortPresence';

test('notices within two seconds that a program has crashed, and ignores running ones', async () => {
  const listen = async () => {
    const server = createServer((connection) => connection.on('error', () => {}).resume());
    await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
    const address = server.address();
    return { server, port: typeof address === 'object' && address ? address.port : 0 };
  };
  const crashing = await listen();
  const running = await listen();
  const onCrash = vi.fn();
  const onNothing = vi.fn();
  const presences = [new PortPresence(onCrash), new PortPresence(onNothing)];
  presences[0]?.follow(crashing.port);
  presences[1]?.follow(running.port);
  crashing.server.close();
  await expect.poll(() => onCrash.mock.calls.length).toBeGreaterThan(0);
  expect(onNothing).not.toHaveBeenCalled();
  for (const presence of presences) presence.follow(null);
  running.server.close();
});
