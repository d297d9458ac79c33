import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { readArchicadPlan } from '../../src/main/archicad/plan/readPlan';
import { requestPort } from '../../src/main/cad/requests/portRequest';
import { alternate, type Figure, timed } from './figure';
import { withSimulated } from './simulatedProgram';

const ELEMENTS = 10_000;

export const archicadPlan: Figure = {
  name: 'The plan of 10,000 elements read out of Archicad',
  baseline: 'its bare answers',
  atMost: 1.5,
  measure: () =>
    withSimulated('archicad', 'Large.pln', ELEMENTS, async ({ port }) => {
      const read = async (from: number) => {
        const request = { port: from, source: 'Large.pln', projectName: 'Large', hasPlugin: true };
        const { elements } = await readArchicadPlan({ ...request, report: () => {} });
        if (elements.length < ELEMENTS / 2) throw new Error(`only ${elements.length} elements`);
      };
      const requests = await recordRequests(port, read);
      return await alternate(
        7,
        () => timed(() => read(port)),
        () =>
          timed(async () => {
            for (const body of requests) await requestPort(port, { body, timeoutMs: 60_000 });
          }),
      );
    }),
};

/** Returns the requests that `work` sends. They are recorded by a proxy that forwards them to `port`. */
async function recordRequests(port: number, work: (port: number) => Promise<void>): Promise<unknown[]> {
  const bodies: unknown[] = [];
  const server = createServer(async (incoming, response) => {
    const body: unknown = JSON.parse(Buffer.concat(await incoming.toArray()).toString());
    bodies.push(body);
    response.end((await requestPort(port, { body, timeoutMs: 60_000 })).text);
  });
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  await work((server.address() as AddressInfo).port);
  server.close();
  return bodies;
}
