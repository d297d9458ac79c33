import { WebSocketServer } from 'ws';
import { App } from '../driver/App';
import { alternate, type Figure } from './figure';

const ROUND_TRIPS = 2000;

export const request: Figure = {
  name: 'A small request from the page to the core and back',
  baseline: 'a bare WebSocket echo',
  atMost: 1.5,
  async measure() {
    const echo = new WebSocketServer({ port: 0, host: '127.0.0.1', perMessageDeflate: false });
    echo.on('connection', (socket) => socket.on('message', (data) => socket.send(data.toString())));
    await new Promise((resolve) => echo.once('listening', resolve));
    const { port } = echo.address() as { port: number };
    const app = await App.start();
    const { page } = app.person;

    const ours = () =>
      page.evaluate(async (times) => {
        const start = performance.now();
        for (let count = 0; count < times; count += 1) await dolva.store.get('ui.theme');
        return performance.now() - start;
      }, ROUND_TRIPS);
    const plain = () =>
      page.evaluate(
        async (address, times) => {
          const socket = new WebSocket(address);
          await new Promise((resolve) => socket.addEventListener('open', resolve));
          const start = performance.now();
          for (let count = 0; count < times; count += 1) {
            await new Promise((resolve) => {
              socket.onmessage = resolve;
              socket.send('["request",1,"dolva:store:get",["ui.theme"]]');
            });
          }
          const time = performance.now() - start;
          socket.close();
          return time;
        },
        `ws://localhost:${port}`,
        ROUND_TRIPS,
      );
    await ours();
    await plain();
    const result = await alternate(7, ours, plain);
    await app.end();
    echo.close();
    return { ours: result.ours / ROUND_TRIPS, plain: result.plain / ROUND_TRIPS };
  },
};
