import { createReadStream, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { App } from '../driver/App';
import { alternate, type Figure } from './figure';

const SIZE = 200 * 1024 * 1024;

export const file: Figure = {
  name: 'A 200 MB file into the page’s memory',
  baseline: 'a plain fetch of it',
  atMost: 1.2,
  async measure() {
    const app = await App.start();
    const path = join(app.machine.folder, 'model.ifc');
    writeFileSync(path, Buffer.alloc(SIZE, 'a'));
    const server = createServer((_request, response) => {
      response.writeHead(200, { 'content-length': SIZE, 'access-control-allow-origin': '*' });
      createReadStream(path, { highWaterMark: 1024 * 1024 }).pipe(response);
    }).listen(0, '127.0.0.1');
    await new Promise((resolve) => server.once('listening', resolve));
    const { port } = server.address() as AddressInfo;
    const { page } = app.person;

    const ours = () => timeUntilRead(page, path);
    const plain = () =>
      page.evaluate(async (address) => {
        const start = performance.now();
        const response = await fetch(address, { cache: 'no-store' });
        await response.arrayBuffer();
        return performance.now() - start;
      }, `http://localhost:${port}/`);
    await ours();
    await plain();
    const result = await alternate(5, ours, plain);
    server.close();
    server.closeAllConnections();
    await app.end();
    return result;
  },
};

/** Returns the time in ms until the page has read a file of at least 200 MB. */
export function timeUntilRead(page: Page, path: string): Promise<number> {
  return page.evaluate(async (wanted) => {
    const start = performance.now();
    const { length } = await dolva.fs.readFileBuffer(wanted);
    if (length < 200 * 1024 * 1024) throw new Error(`only ${length} bytes came`);
    return performance.now() - start;
  }, path);
}
