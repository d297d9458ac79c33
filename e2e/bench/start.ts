import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import puppeteer from 'puppeteer-core';
import { App } from '../driver/App';
import { Machine } from '../driver/AppProcess';
import { alternate, type Figure, timed } from './figure';

export const start: Figure = {
  name: 'Start until the page can be used',
  baseline: 'the same browser opening an empty page',
  atMost: 2.5,
  async measure() {
    const machine = new Machine({ sessions: {} });
    const warmUp = await App.start({ machine });
    await warmUp.quit();
    const startApp = async () => {
      let app: App | undefined;
      const time = await timed(async () => {
        app = await App.start({ machine });
        await app.person.page.waitForSelector('input[type=email]');
      });
      await app?.quit();
      return time;
    };
    const result = await alternate(5, startApp, () => openEmptyPage(machine));
    machine.remove();
    return result;
  },
};

async function openEmptyPage({ folder }: Machine): Promise<number> {
  const profile = join(folder, 'plain');
  const portFile = join(profile, 'DevToolsActivePort');
  rmSync(portFile, { force: true });
  const start = performance.now();
  const browser = spawn(
    process.env.DOLVA_BROWSER ?? '',
    [
      '--headless',
      '--no-first-run',
      '--disable-background-networking',
      '--remote-debugging-port=0',
      `--user-data-dir=${profile}`,
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
      'about:blank',
    ],
    { stdio: 'ignore' },
  );
  const ended = once(browser, 'exit');
  try {
    const address = () => (existsSync(portFile) ? readFileSync(portFile, 'utf8').trim().split('\n') : []);
    while (address().length < 2) {
      if (browser.exitCode !== null) throw new Error('The browser ended before it showed a page.');
      await wait(20);
    }
    const [port, path] = address();
    const connection = await puppeteer.connect({ browserWSEndpoint: `ws://127.0.0.1:${port}${path}` });
    const [page] = await connection.pages();
    await page?.waitForSelector('body');
    return performance.now() - start;
  } finally {
    browser.kill();
    await ended;
  }
}
