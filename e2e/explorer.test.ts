import { existsSync, mkdirSync, readdirSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { App } from './driver/App';

let app: App | undefined;
afterEach(() => app?.end());

test('files are made, renamed, moved, brought in and handed to the chat by hand', async () => {
  app = await App.start();
  const { person, machine } = app;
  const folder = join(machine.home, 'Harbour House');
  const model = join(folder, 'Model');
  mkdirSync(model, { recursive: true });
  writeFileSync(join(folder, 'brief.txt'), 'brief');
  const elsewhere = join(machine.home, 'site survey.pdf');
  writeFileSync(elsewhere, '%PDF');
  await app.signIn();
  await app.openFolder(folder);

  await person.press('Model', 'treeitem');
  await person.press('New file');
  await person.click('Word document');
  await person.isOn('Untitled.docx');
  await person.page.keyboard.type('Report');
  await person.key('Enter');
  await person.sees('Report.docx');
  expect(statSync(join(model, 'Report.docx')).size).toBeGreaterThan(0);

  await person.key('F2');
  await person.isOn('Report.docx');
  await person.page.keyboard.type('Overview');
  await person.key('Enter');
  // Its tab has followed.
  await person.press('Close Overview.docx');

  await person.drag('brief.txt', 'Model');
  await expect.poll(() => existsSync(join(model, 'brief.txt'))).toBe(true);
  await person.drop(elsewhere, 'Model');
  await person.sees('site survey.pdf');
  expect(readdirSync(model)).toEqual(['Overview.docx', 'brief.txt', 'site survey.pdf']);
  expect(existsSync(elsewhere)).toBe(true);

  await person.drag('brief.txt', 'Message Dolva');
  await person.page.waitForSelector(`[data-composer] [data-file-path="${join(model, 'brief.txt')}"]`);
});
