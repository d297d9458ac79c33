import { cpSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { TestService } from '../src/service/testing/TestService';
import { App, type AppOptions } from './driver/App';
import { Line } from './driver/Line';
import { signedInAt } from './driver/signedInAt';

const ACCESS_MS = 10_000;

let service: TestService;
let line: Line;
let options: AppOptions;
let app: App;

beforeEach(async () => {
  // The service keeps running when the app ends, like a hosted one.
  service = await TestService.start({ accessMs: ACCESS_MS });
  line = await Line.start(service.port);
  options = await signedInAt(service, { port: line.port });
  app = await App.start(options);
  await app.openFolderWith({ 'wood.txt': 'oak\n' });
});
afterEach(async () => {
  await app?.end();
  line.end();
  service.end();
});

test('a command runs only once, even if the page is reloaded or the app is killed meanwhile', async () => {
  const { machine } = app;
  const ran = () => readFileSync(join(machine.home, 'Harbour House', 'wood.txt'), 'utf8');
  const run = async (command: string) => {
    await app.write(`run ${command}`);
    await app.person.press('Run command');
    await app.person.sees('Running command');
  };

  await run('echo pine >> wood.txt; sleep 3');
  await expect.poll(ran).toBe('oak\npine\n');
  await app.person.page.reload();
  await app.person.click('Harbour House');
  await app.person.sees(/Worked for/);
  expect(ran()).toBe('oak\npine\n');

  await run('echo ash >> wood.txt; sleep 60');
  await expect.poll(ran).toBe('oak\npine\nash\n');
  // A chat that had come to the front just before a crash isn't opened again.
  await wait(5000);
  await app.process.stop('SIGKILL');
  app = await App.start(options);
  await app.person.click('Harbour House');
  await app.person.sees('The result got lost');
  expect(ran()).toBe('oak\npine\nash\n');
});

test('a message that waited is not sent again after a backup was restored', async () => {
  const { machine, person } = app;
  const backup = join(machine.folder, 'backup');
  await app.write('run sleep 3');
  await person.press('Run command');
  await app.write('list');
  await person.sees('sleep 3');
  // Waiting messages are saved after a short pause.
  await wait(1_000);
  cpSync(join(machine.userData, 'unsent'), backup, { recursive: true });
  await person.sees('Harbour House contains');
  await app.quit();
  cpSync(backup, join(machine.userData, 'unsent'), { recursive: true });
  app = await App.start(options);
  await app.person.click('Harbour House');
  await app.person.sees('Harbour House contains');
  await wait(1_000);
  const shown = await app.person.shown();
  expect(shown.match(/Harbour House contains/g)).toHaveLength(1);
  expect(shown).not.toContain('Send now');
});

test('a permission granted in one window applies to all windows', async () => {
  await app.write('list');
  await app.person.sees(/Worked for/);
  const other = await app.openSecondWindow();
  await other.click('Harbour House');
  await other.sees(/Worked for/);
  await app.write('run sleep 2');
  await other.page.bringToFront();
  await other.press('Run command');
  await app.person.page.bringToFront();
  await app.person.sees('Approved');
  await app.person.sees('sleep 2 is done');
});

test('an unfinished answer moves to the message field when the question is answered in another window', async () => {
  const { person } = app;
  await app.write('list');
  await person.sees(/Worked for/);
  const other = await app.openSecondWindow();
  await other.click('Harbour House');
  await other.sees(/Worked for/);
  await person.page.bringToFront();
  await app.write('ask me something');
  await person.fill('Your answer', 'Look at the');
  await other.page.bringToFront();
  await other.press('List the folder');
  await other.sees(/ask me something.*Worked for/s);
  await person.page.bringToFront();
  await person.hasFocusOn('Look at the');
  await person.page.keyboard.type(' stairs');
  await person.hasFocusOn('Look at the stairs');
  expect(await other.shown()).not.toContain('Look at the');
});

test('the chat reports a lost connection, but not the renewal of an access token', async () => {
  const { person } = app;
  const banner = 'Reconnecting to Dolva…';
  await app.write('list');
  await person.sees(/Worked for/);
  const isShown = person.page
    .waitForFunction((text) => document.body.innerText.includes(text), { timeout: ACCESS_MS + 2000 }, banner)
    .then(() => true)
    .catch(() => false);
  expect(await isShown).toBe(false);
  line.cut();
  await person.sees(banner);
});
