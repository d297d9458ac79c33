import { afterEach, expect, test } from 'vitest';
import { App } from './driver/App';

let app: App | undefined;
afterEach(() => app?.end());

test('after a file has frozen the window, its folder opens without this file', async () => {
  app = await App.start();
  await app.openFolderWith({ 'notes.txt': 'Oak beams', 'bomb.txt': 'Tick' });
  await app.person.click('notes.txt');
  await app.person.sees('Oak beams');
  await app.person.click('bomb.txt');
  await app.person.sees('Tick');
  // By now, the open tabs have been saved.
  await new Promise((wait) => setTimeout(wait, 1000));
  // The call never resolves, because the page is frozen.
  void app.person.page
    .evaluate(() => {
      for (;;);
    })
    .catch(() => {});
  const { machine } = app;
  await app.process.stop('SIGKILL');
  app = await App.start({ machine });
  await app.person.click('Harbour House');
  await app.person.sees('Oak beams');
  const tabs = await app.person.page.$$eval('[role="tab"]', (found) => found.map((tab) => tab.textContent));
  expect(tabs.join()).toContain('notes.txt');
  expect(tabs.join()).not.toContain('bomb.txt');
});
