import { execFileSync } from 'node:child_process';
import { afterEach, expect, test } from 'vitest';
import { App } from './driver/App';
import { Machine } from './driver/AppProcess';

let app: App | undefined;
afterEach(() => app?.end());

test('while an agent runs, the window can be reloaded, but navigation is blocked and closing stops the agent first', async () => {
  app = await App.start();
  const { page } = app.person;
  const address = page.url();
  // The browser asks for confirmation only if the user has interacted with the page.
  const touch = () => page.mouse.click(5, 5);
  await page.evaluate(() => dolva.runs.reportActive(1));
  await touch();
  await page.reload();
  await touch();

  const opened = page.evaluate(() => new Promise((resolve) => dolva.browser.onOpenTab(resolve)));
  // A framed page or the browser itself can navigate like this. Scripts of the page can't.
  await page.goto('http://localhost:1/').catch(() => {});
  expect(await opened).toBe('http://localhost:1/');
  expect(page.url()).toBe(address);

  const stopRequest = page.evaluate(
    () =>
      new Promise((resolve) => {
        dolva.runs.reportActive(1);
        dolva.runs.onStopAll((id) => {
          resolve('to stop');
          setTimeout(() => dolva.runs.stopped(id), 100);
        });
      }),
  );
  await page.close({ runBeforeUnload: true });
  expect(await stopRequest).toBe('to stop');
  await app.process.ends();
});

test('browser shortcuts are suppressed, except those for editing text', async () => {
  app = await App.start();
  const leftOver = await app.person.page.evaluate(() => {
    const press = (key: string, ctrlKey: boolean) =>
      document.body.dispatchEvent(
        new KeyboardEvent('keydown', { key, ctrlKey, bubbles: true, cancelable: true }),
      );
    return [...'acfgpsvxz0', 'F3', 'F5', 'F12'].filter((key) => press(key, key.length === 1));
  });
  // Ctrl+Z outside text fields would undo what the user has typed in any of them.
  expect(leftOver).toEqual([...'acvx0']);
});

test('a crashed page is reloaded until it has crashed too often', async () => {
  app = await App.start({ machine: new Machine({ sessions: {} }) });
  for (const text of ['Enter your email', 'Enter your email', 'This window has stopped']) {
    await app.crashPage();
    await app.person.sees(text);
  }
});

test.skipIf(process.platform === 'win32')(
  'the page connects again after a crash of the browser’s network process, which holds its cookie',
  async () => {
    app = await App.start();
    const { page } = app.person;
    const isConnected = () => page.evaluate(() => dolva.app.info().then(Boolean, () => false));
    expect(await isConnected()).toBe(true);
    const found = execFileSync('pgrep', ['-f', `NetworkService.*${app.machine.userData}`], {
      encoding: 'utf8',
    });
    process.kill(Number(found), 'SIGKILL');
    await expect.poll(isConnected).toBe(false);
    await expect.poll(isConnected).toBe(true);
  },
);

test('changes in one window appear in the others, and a project deleted there is closed here', async () => {
  app = await App.start();
  await app.openFolderWith({ 'wood.txt': 'oak' });
  const { person } = app;
  const other = await app.openSecondWindow();

  await other.click('Harbour House');
  await other.sees('What are we building');
  await other.press('Account');
  await other.click('Settings');
  await other.fill('Name', 'Grace Hopper');
  await other.press('Save');
  await person.sees('Grace Hopper');
  await other.press('Close settings');
  // A menu opened while the dialog fades out would close with it.
  await other.page.waitForSelector('[role="dialog"]', { hidden: true });

  await other.press('Project menu');
  await other.press('Delete project', 'menuitem');
  await other.press('Delete');
  await person.sees('Recent projects');
});
