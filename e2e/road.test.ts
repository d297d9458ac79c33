import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { App } from './driver/App';
import { Machine } from './driver/AppProcess';

let app: App | undefined;
afterEach(() => app?.end());

test('a message is sent, answered with a command, and still there after a restart', async () => {
  app = await App.start({ machine: new Machine({ sessions: {} }) });
  const { machine } = app;
  const folder = join(machine.home, 'Harbour House');
  mkdirSync(folder);
  const copy = join(folder, 'copied.csv');
  writeFileSync(join(folder, 'doors.csv'), 'D-01,900\nD-02,1010\n');

  await app.signIn();
  await app.openFolder(folder);
  await app.person.sees('doors.csv');

  await app.write('run cat doors.csv; sleep 2; cp doors.csv copied.csv');
  await app.person.sees('Dolva wants to run a command.');
  expect(existsSync(copy)).toBe(false);
  await app.person.press('Run command');

  // The output is visible while the command is still running.
  await app.person.click('Running command');
  await app.person.sees('D-02,1010');
  expect(existsSync(copy)).toBe(false);
  await app.person.sees(/Worked for/);
  await app.person.sees('copied.csv');
  expect(readFileSync(copy, 'utf8')).toBe('D-01,900\nD-02,1010\n');

  await app.quit();
  app = await App.start({ machine });
  await app.person.sees('Recent projects');
  await app.person.click('Harbour House');
  await app.person.sees('D-02,1010');
});

test('a new chat suggests requests about the project, and the agent says how to connect a language model', async () => {
  app = await App.start();
  const { person } = app;
  await app.openFolderWith({ 'notes.txt': 'Call the carpenter.' });
  await person.sees('Read notes.txt');
  renameSync(join(app.folder, 'notes.txt'), join(app.folder, 'memo.txt'));
  await person.press('Read memo.txt');
  await person.sees('Call the carpenter.');
  await app.write('Which wood is best?');
  await person.click('README.md');
  await person.sees('Give the agent a language model');
});
