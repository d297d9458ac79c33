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
  await app.signIn();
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
  await app.person.sees('Edit wood.txt');

  await app.write('find beech');
  await app.person.sees('1: door: beech');
});
