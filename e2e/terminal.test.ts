import { afterEach, expect, test } from 'vitest';
import { isRunning } from '../src/main/os/testing/isRunning';
import { App } from './driver/App';

let app: App | undefined;
afterEach(() => app?.end());

test.skipIf(process.platform === 'win32')(
  'a terminal runs a full-screen program, and ends with the window',
  async () => {
    // The prompts of other shells may end in control characters, or ask the new user questions.
    app = await App.start({ env: { SHELL: '/bin/sh' } });
    const { page } = app.person;
    let printed = '';
    await page.exposeFunction('hear', (text: string) => {
      printed += text;
    });
    const id = await page.evaluate(async () => {
      dolva.pty.onData((_id, text) => Reflect.get(globalThis, 'hear')(text));
      const opened = await dolva.pty.open({ cols: 100, rows: 30 });
      return 'id' in opened ? opened.id : Promise.reject(new Error(opened.error));
    });
    const type = (keys: string) => page.evaluate((to, text) => dolva.pty.write(to, text), id, keys);
    const sees = (what: RegExp) => expect.poll(() => printed, { timeout: 10_000 }).toMatch(what);

    // macOS writes "Load Avg".
    await type('top\r');
    await sees(/load av/i);
    printed = '';
    await page.evaluate((to) => dolva.pty.resize(to, 60, 12), id);
    await sees(/load av/i);
    await type('q');
    // The program discards what is typed before the shell shows its prompt.
    await sees(/[$#] $/);
    await type('stty size; nohup sh -c \'echo "job $$"; exec sleep 60\' 2>&1 | cat &\r');
    await sees(/12 60\r\n/);
    await sees(/job \d+\r\n/);
    const job = Number(/job (\d+)\r\n/.exec(printed)?.[1]);
    expect(isRunning(job)).toBe(true);

    await page.close({ runBeforeUnload: true });
    await app.process.ends();
    expect(isRunning(job)).toBe(false);
  },
);
