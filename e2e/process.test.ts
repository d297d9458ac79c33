import { execFileSync, fork, spawnSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, expect, onTestFinished, test } from 'vitest';
import { App } from './driver/App';
import { AppProcess, Machine } from './driver/AppProcess';

let app: App | undefined;
afterEach(async () => {
  await app?.end();
  app = undefined;
});

/**
 * Returns all processes whose command line contains the machine's folder, including the browser and the
 * service.
 */
function processesOf({ folder }: { readonly folder: string }): string[] {
  const all = execFileSync('ps', ['-eo', 'pid,args'], { encoding: 'utf8' }).split('\n');
  return all.filter((line) => line.includes(folder));
}

test.skipIf(process.platform === 'win32')(
  'closing the window ends all processes that the app has started',
  async () => {
    app = await App.start();
    expect(processesOf(app.machine).length).toBeGreaterThan(0);
    await app.person.page.close({ runBeforeUnload: true });
    await app.process.ends();
    await expect.poll(() => processesOf(app?.machine ?? { folder: '' }), { timeout: 5000 }).toEqual([]);
  },
);

test.skipIf(process.platform === 'win32')(
  "a second request to quit doesn't wait for agents, and still ends all processes of the app",
  async () => {
    // The page of a signed-in user would respond at once that no agent is at work.
    app = await App.start({ machine: new Machine({ sessions: {} }) });
    const { machine, person } = app;
    await person.sees('Enter your email');
    const followed = `tail -f ${join(machine.userData, 'dolva.json')}`;
    const stopRequest = person.page.evaluate(async (command) => {
      const opened = await dolva.pty.open({ cols: 80, rows: 24 });
      if ('id' in opened) dolva.pty.write(opened.id, `nohup ${command} &\r`);
      dolva.runs.reportActive(1);
      return new Promise<unknown>((tell) => dolva.runs.onStopAll(tell));
    }, followed);
    await expect.poll(() => processesOf(machine).join(), { timeout: 10_000 }).toContain(followed);

    process.kill(app.process.pid, 'SIGTERM');
    await stopRequest;
    // A signal that is repeated at once counts as the same request.
    await wait(600);
    await app.process.stop();
    await expect.poll(() => processesOf(machine), { timeout: 5000 }).toEqual([]);
  },
);

test('the settings stay readable if the core is killed while writing them', async () => {
  app = await App.start();
  const { machine } = app;
  for (let round = 0; round < 4; round += 1) {
    await app.person.page.evaluate(() =>
      dolva.store.set('count', { count: 0, padding: 'x'.repeat(200_000) }),
    );
    const writing = app.person.page.evaluate(async () => {
      for (let count = 0; ; count += 1)
        await dolva.store.set('count', { count, padding: 'x'.repeat(200_000) });
    });
    writing.catch(() => {});
    await wait(60 + round * 17);
    await app.process.stop('SIGKILL');
    const { settings } = JSON.parse(readFileSync(join(machine.userData, 'dolva.json'), 'utf8'));
    expect(settings.count.padding).toHaveLength(200_000);
    app = await App.start({ machine });
  }
});

test.skipIf(process.platform === 'win32')(
  'a local service that crashes, and again while it is restarted, comes back at the same address',
  async () => {
    app = await App.start();
    const { page } = app.person;
    const isServed = () =>
      page.evaluate(async () => {
        const settings = document.querySelector<HTMLMetaElement>('meta[name="dolva-settings"]')?.content;
        const { backendBase } = JSON.parse(settings ?? '') as { backendBase: string };
        return fetch(`${backendBase}/models`).then(Boolean, () => false);
      });
    expect(await isServed()).toBe(true);
    const corePid = String(app.process.pid);
    const killService = () => {
      const found = spawnSync('pgrep', ['-P', corePid, '-f', 'service'], { encoding: 'utf8' }).stdout;
      if (found) process.kill(Number(found), 'SIGKILL');
      return Boolean(found);
    };
    expect(killService()).toBe(true);
    await app.process.prints(/is started again/);
    await expect.poll(killService, { interval: 5 }).toBe(true);
    await app.process.prints(/could not be started again/);
    await expect.poll(isServed, { timeout: 10_000 }).toBe(true);
  },
);

test('data that a page saves while it closes is kept when the app quits', async () => {
  app = await App.start({ machine: new Machine({ sessions: {} }) });
  await app.person.sees('Enter your email');
  await app.person.page.evaluate(async () => {
    addEventListener('pagehide', () => void dolva.store.set('last word', 'good night'));
    // Waits until the browser knows about the listener.
    await dolva.app.info();
  });
  // After Ctrl+C, a terminal and npm both send a signal.
  if (process.platform !== 'win32') process.kill(app.process.pid, 'SIGTERM');
  await app.quit();
  const { settings } = JSON.parse(readFileSync(join(app.machine.userData, 'dolva.json'), 'utf8'));
  expect(settings['last word']).toBe('good night');
});

test('a second start of the app passes control to the first and ends', async () => {
  app = await App.start();
  const { person, machine } = app;
  const second = new AppProcess(machine);
  await second.ends();
  expect(second.printed).toMatch(/^Dolva is already running\..*\n$/);
  expect(await person.page.evaluate(() => dolva.app.info())).toMatchObject({ platform: process.platform });
});

test('the local service ends if the app is killed while both are starting', async () => {
  const machine = new Machine();
  const env = { ...process.env, DOLVA_SERVICE_DATA: machine.userData };
  const service = fork('dist/service/index.js', { env, stdio: 'ignore' });
  // Closes the channel before the service listens for its end, as a crash of the app does.
  service.disconnect();
  onTestFinished(() => void service.kill('SIGKILL'));
  await expect.poll(() => service.exitCode).toBe(0);
  machine.remove();
});

test('without a browser, the app reports an error and ends', async () => {
  const machine = new Machine();
  const started = new AppProcess(machine, { DOLVA_BROWSER: join(machine.folder, 'none') });
  await started.ends();
  machine.remove();
  expect(started.printed).toMatch(/browser .* has ended: spawn .*none ENOENT/);
  expect(started.exitCode).toBe(1);
});
