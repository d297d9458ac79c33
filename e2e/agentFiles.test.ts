import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { App } from './driver/App';

let app: App;
let folder: string;
beforeAll(async () => {
  app = await App.start();
  folder = join(app.machine.home, 'Harbour House');
  mkdirSync(join(folder, 'lists'), { recursive: true });
  writeFileSync(join(folder, 'lists', 'wood.txt'), 'door: oak\nfloor: pine\n');
  await app.openFolder(folder);
});
afterAll(() => app?.end());

test('the agent edits a file, the change is shown, and the agent finds its own text', async () => {
  await app.write('replace "oak" with "beech" in lists/wood.txt');
  await app.person.sees('+door: beech');
  await app.person.press('Approve');
  await app.person.sees('I’ve changed 1 line');
  expect(readFileSync(join(folder, 'lists', 'wood.txt'), 'utf8')).toBe('door: beech\nfloor: pine\n');
  await app.person.click('Worked for');
  await app.person.sees('Edited wood.txt');

  await app.write('find beech');
  await app.person.sees('1: door: beech');
});

// Other systems don't read their language from the environment.
test.runIf(process.platform === 'linux')(
  'a table from Excel on a Japanese system is shown and changed without a wrong character',
  async () => {
    const LANG = 'ja_JP.UTF-8';
    const japanese = await App.start({ env: { LANG, LC_ALL: LANG } });
    try {
      const { person, machine } = japanese;
      await japanese.openFolderWith({
        'rooms.csv': Buffer.from('91e48f8a2c31320d0a97818eba2c360d0a', 'hex'),
      });
      await person.press('rooms.csv', 'treeitem');
      await person.sees('台所');
      await japanese.write('replace "12" with "13" in rooms.csv');
      await person.sees('+台所,13');
      await person.press('Approve');
      await person.sees('I’ve changed 1 line');
      const changed = readFileSync(join(machine.home, 'Harbour House', 'rooms.csv'));
      expect(changed.toString('hex')).toBe('91e48f8a2c31330d0a97818eba2c360d0a');
      await person.click('/replaced/');
      await person.sees(/台所\s+12/);
    } finally {
      await japanese.end();
    }
  },
);
