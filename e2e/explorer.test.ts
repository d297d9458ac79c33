import { existsSync, mkdirSync, readdirSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { App } from './driver/App';

let app: App | undefined;
afterEach(() => app?.end());

test('files are created, renamed, moved, imported and attached to the chat', async () => {
  app = await App.start();
  const { person, machine } = app;
  const folder = join(machine.home, 'Harbour House');
  const model = join(folder, 'Model');
  mkdirSync(model, { recursive: true });
  writeFileSync(join(folder, 'brief.txt'), 'brief');
  const elsewhere = join(machine.home, 'site survey.pdf');
  writeFileSync(elsewhere, '%PDF');
  await app.openFolder(folder);

  await person.press('Model', 'treeitem');
  await person.press('New file');
  await person.click('Word document');
  await person.hasFocusOn('Untitled.docx');
  await person.page.keyboard.type('Report');
  await person.key('Enter');
  await person.sees('Report.docx');
  expect(statSync(join(model, 'Report.docx')).size).toBeGreaterThan(0);

  // The hint of the focused button covers the first row.
  await person.press('New file');
  await person.sees('Word document');
  await person.key('Escape');
  await person.page.waitForSelector('[data-hint]');
  await person.press('Model', 'treeitem');
  await person.press('Model', 'treeitem');
  await person.press('Report.docx', 'treeitem');
  await person.key('F2');
  await person.hasFocusOn('Report.docx');
  await person.page.keyboard.type('Overview');
  await person.key('Enter');
  // The open tab also has the new name.
  await person.press('Close Overview.docx');

  await person.page.focus('[role=tree]');
  await person.page.keyboard.type('br');
  await person.page.waitForSelector('::-p-aria([name="brief.txt"][role="treeitem"])[aria-selected=true]');

  await person.drag('brief.txt', 'Model');
  await expect.poll(() => existsSync(join(model, 'brief.txt'))).toBe(true);
  await person.drop(elsewhere, 'Model');
  await person.sees('site survey.pdf');
  // A new file is copied once no program writes it any more.
  await expect.poll(() => readdirSync(model)).toEqual(['Overview.docx', 'brief.txt', 'site survey.pdf']);
  expect(existsSync(elsewhere)).toBe(true);

  await person.drag('brief.txt', 'Message Dolva');
  await person.page.waitForSelector(`[data-composer] [data-file-path="${join(model, 'brief.txt')}"]`);
});

test('a clicked file is copied, also into another window, and moved to the trash', async () => {
  app = await App.start();
  const { machine, person } = app;
  const folder = join(machine.home, 'Harbour House');
  mkdirSync(join(folder, 'Site'), { recursive: true });
  writeFileSync(join(folder, 'notes.txt'), 'Call the client.');
  await app.openFolder(folder);
  const openFromTree = async (name: string) => {
    await person.press(name, 'treeitem');
    await person.page.waitForFunction(
      (title) => document.activeElement?.closest(`[role=tabpanel][aria-label="${title}"]`),
      {},
      name,
    );
  };

  await openFromTree('notes.txt');
  await person.shortcut('Control', 'KeyC');
  await person.shortcut('Control', 'KeyV');
  await expect.poll(() => readdirSync(folder)).toEqual(['Site', 'notes copy.txt', 'notes.txt']);

  await openFromTree('notes copy.txt');
  await person.key('Delete');
  await person.press('Move to Trash');
  await expect.poll(() => readdirSync(folder)).toEqual(['Site', 'notes.txt']);
  // The document that had the focus is closed.
  await person.page.waitForFunction(() => document.activeElement?.matches('[role=tree]'));

  // In an editor, both keys are for the elements of the model.
  writeFileSync(join(folder, 'House.pln'), 'model');
  await openFromTree('House.pln');
  await person.key('Delete');
  await person.shortcut('Control', 'KeyC');
  await person.shortcut('Control', 'KeyV');
  expect(await person.shown()).not.toContain('Move House.pln');

  // Selected text is copied instead of the file.
  await person.press('notes.txt', 'treeitem');
  await person.selectText('Call the client.');
  await person.shortcut('Control', 'KeyC');
  await person.press('Site', 'treeitem');
  await person.shortcut('Control', 'KeyV');

  await openFromTree('notes.txt');
  await person.shortcut('Control', 'KeyX');
  const elsewhere = join(machine.home, 'Sauna');
  mkdirSync(elsewhere);
  const second = await app.openSecondWindow();
  await second.click('Open project');
  await second.fill('Path', elsewhere);
  await second.key('Enter');
  await second.press('Open');
  await second.page.waitForSelector('::-p-aria([name="Message Dolva"][role="textbox"])');
  await second.page.focus('[role=tree]');
  await second.shortcut('Control', 'KeyV');
  await expect.poll(() => readdirSync(elsewhere)).toEqual(['notes.txt']);
  expect(readdirSync(join(folder, 'Site'))).toEqual([]);
  expect(readdirSync(folder)).toEqual(['House.pln', 'Site', 'notes.txt']);
});

test('tabs keep working after their folder is renamed, and are restored after a restart', async () => {
  app = await App.start();
  const { machine } = app;
  const folder = join(machine.home, 'Harbour House');
  mkdirSync(join(folder, 'Survey'), { recursive: true });
  writeFileSync(join(folder, 'Survey', 'notes.txt'), 'Call the client.');
  writeFileSync(join(folder, 'Survey', 'doors.csv'), 'Door,Width\nD-01,900\n');
  await app.openFolder(folder);
  // A folder stays open after a double-click, which many users are used to.
  await app.person.page.locator('::-p-aria([name="Survey"][role="treeitem"])').click({ count: 2 });
  await app.person.press('doors.csv', 'treeitem');
  await app.person.sees('D-01');
  await app.person.press('notes.txt', 'treeitem');
  await app.person.sees('Call the client.');

  await app.person.press('Survey', 'treeitem');
  await app.person.key('F2');
  await app.person.hasFocusOn('Survey');
  await app.person.page.keyboard.type('Site');
  await app.person.key('Enter');
  await expect.poll(() => existsSync(join(folder, 'Site', 'notes.txt'))).toBe(true);
  writeFileSync(join(folder, 'Site', 'notes.txt'), 'The client has called.');
  await app.person.sees('The client has called.');

  await app.quit();
  app = await App.start({ machine });
  const { page } = app.person;
  await page.evaluate(() => {
    new MutationObserver((_changes, observer) => {
      const tree = document.querySelector<HTMLElement>('[role=tree]');
      if (!tree) return;
      observer.disconnect();
      tree.focus();
    }).observe(document.body, { childList: true, subtree: true });
  });
  await app.person.click('Harbour House');
  await app.person.sees('What are we building');
  await app.person.sees('The client has called.');
  // If the user focuses the file tree while the project is opening, the chat must not take the focus.
  expect(await page.evaluate(() => document.activeElement?.getAttribute('role'))).toBe('tree');
  await app.person.press('doors.csv', 'tab');
  await app.person.sees('D-01');
});
