import { spawn } from 'node:child_process';
import { App } from '../driver/App';
import { alternate, type Figure, timed } from './figure';

// Prints 100 million characters in lines of 80.
const COMMAND =
  "yes 'IFCWALL 0123456789 0123456789 0123456789 0123456789 0123456789 0123456789 012' | head -c 100000000";

export const terminal: Figure = {
  name: '100 MB of a command’s output in the terminal, until the page has its end',
  baseline: 'reading the same pipe in Node',
  atMost: null,
  async measure() {
    const app = await App.start();
    const { page } = app.person;
    const ours = () =>
      page.evaluate(async (command) => {
        let received = 0;
        const stop = dolva.tools.onTerminalData(({ stream, data }) => {
          if (stream === 'stdout') received += data.length;
        });
        const start = performance.now();
        const answer = await dolva.tools.exec({
          call_id: crypto.randomUUID(),
          kind: 'shell_call',
          payload: { commands: [command] },
          ctx: { project_id: null, roots: [], run_id: crypto.randomUUID(), chat_id: 'bench' },
        });
        stop();
        // The page receives only the part of the output that it keeps.
        if (!answer.ok || received < 100_000)
          throw new Error(`${received} ${JSON.stringify(answer).slice(0, 200)}`);
        return performance.now() - start;
      }, COMMAND);
    const plain = () =>
      timed(async () => {
        const child = spawn('/bin/bash', ['-lc', COMMAND], { stdio: ['ignore', 'pipe', 'ignore'] });
        child.stdout.on('data', () => {});
        await new Promise((resolve) => child.once('close', resolve));
      });
    const result = await alternate(3, ours, plain);
    await app.end();
    return result;
  },
};
