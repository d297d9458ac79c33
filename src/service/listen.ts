import { once } from 'node:events';
import { createServer, type RequestListener, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Owner } from '../shared/lifecycle';

const ATTEMPTS = 20;

/**
 * Listens on both loopback addresses with the same port, because `localhost` can refer to either. Port 0
 * selects one that is free on both.
 */
export async function listenOnLoopback(
  port: number,
  answer: RequestListener,
  owner: Owner,
): Promise<{ readonly port: number; readonly servers: readonly Server[] }> {
  for (let attempt = 1; ; attempt++) {
    const first = await listen('127.0.0.1', port, answer);
    const taken = (first.address() as AddressInfo).port;
    try {
      const servers = [first, await listen('::1', taken, answer)];
      own(servers, owner);
      return { port: taken, servers };
    } catch (error) {
      const { code } = error as NodeJS.ErrnoException;
      if (code === 'EADDRNOTAVAIL' || code === 'EAFNOSUPPORT') {
        // This machine has no IPv6.
        own([first], owner);
        return { port: taken, servers: [first] };
      }
      first.close();
      if (port !== 0 || attempt === ATTEMPTS) throw error;
    }
  }
}

async function listen(host: string, port: number, answer: RequestListener): Promise<Server> {
  const server = createServer(answer).listen(port, host);
  await once(server, 'listening');
  return server;
}

function own(servers: readonly Server[], owner: Owner): void {
  for (const server of servers) {
    owner.own(() => {
      server.close();
      server.closeAllConnections();
    });
  }
}
