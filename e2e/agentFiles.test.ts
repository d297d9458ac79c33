import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { calls, ScriptedModel, says } from '../src/service/testing/ScriptedModel';
import { App } from './driver/App';

let model: ScriptedModel;
let app: App;
let folder: string;
beforeAll(async () => {
  model = await ScriptedModel.start();
  app = await App.start({ env: model.env });
  folder = join(app.machine.home, 'Harbour House');
  mkdirSync(join(folder, 'lists'), { recursive: true });
  writeFileSync(join(folder, 'lists', 'wood.txt'), 'door: oak\nfloor: pine\n');
  await app.openFolder(folder);
});
afterAll(async () => {
  await app?.end();
  model.end();
});

/** Makes the agent replace a text in a file when it gets the next message. */
function willEdit(path: string, old_text: string, new_text: string): void {
  model.will(calls(['edit_file', { path, old_text, new_text }]), says('I’ve changed it.'));
}

test('the agent edits a file, the change is shown, and the agent finds its own text', async () => {
  willEdit('lists/wood.txt', 'oak', 'beech');
  await app.write('The door is of beech');
  await app.person.sees(/After:\s+door: beech/);
  await app.person.press('Approve');
  await app.person.sees('I’ve changed it.');
  expect(readFileSync(join(folder, 'lists', 'wood.txt'), 'utf8')).toBe('door: beech\nfloor: pine\n');
  await app.person.click('Worked for');
  await app.person.sees('Edited wood.txt');

  model.will(calls(['search_files', { root: '.', pattern: 'beech' }]), says('In lists/wood.txt.'));
  await app.write('Where is the beech?');
  await app.person.sees('In lists/wood.txt.');
  expect(model.lastRequest).toContain('door: beech');
});

// Other systems don't read their language from the environment.
test.runIf(process.platform === 'linux')(
  'a table from Excel on a Japanese system is shown and changed without a wrong character',
  async () => {
    const LANG = 'ja_JP.UTF-8';
    const japanese = await App.start({ env: { ...model.env, LANG, LC_ALL: LANG } });
    try {
      const { person, machine } = japanese;
      await japanese.openFolderWith({
        'rooms.csv': Buffer.from('91e48f8a2c31320d0a97818eba2c360d0a', 'hex'),
      });
      await person.press('rooms.csv', 'treeitem');
      await person.sees('台所');
      willEdit('rooms.csv', '12', '13');
      await japanese.write('The kitchen has 13 m²');
      await person.sees(/After:\s+台所,13/);
      await person.press('Approve');
      await person.sees('I’ve changed it.');
      const changed = readFileSync(join(machine.home, 'Harbour House', 'rooms.csv'));
      expect(changed.toString('hex')).toBe('91e48f8a2c31330d0a97818eba2c360d0a');
      await person.find('[aria-label=Conversation] p a').click();
      await person.sees(/台所\s+12/);
    } finally {
      await japanese.end();
    }
  },
);
