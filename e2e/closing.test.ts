import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import { App } from './driver/App';
import { openArchicadHouse } from './driver/openArchicadHouse';

test('closing and quitting ask while Archicad hasn’t received an edit, and the agent continues after Cancel', async () => {
  const { app, person, archicad, plan } = await openArchicadHouse({ size: null });
  const file = join(app.machine.home, 'Harbour House', 'wood.txt');

  await app.write('run sleep 40 & sleep 3; echo pine > wood.txt');
  await person.press('Run command');
  await person.sees('Running command');
  archicad.act('delay', { command: 'DeleteElements', ms: 60_000 });
  await plan.click({ x: 7, y: 5 });
  await app.process.until('Archicad selects the wall, too', () => archicad.house.selection.size === 1);
  await person.key('Delete');
  await person.press('Delete');
  await app.process.until('the wall is being deleted', () =>
    archicad.requests.some(({ command }) => command === 'DeleteElements'),
  );
  // Shorter edits don't count as unfinished work.
  await wait(1200);

  await person.page.evaluate(() => dolva.window.close());
  await person.sees('Close the window?');
  await person.sees('House.pln: “Delete element” isn’t in Archicad yet.');
  await person.cancel();
  await person.sees('is done');
  expect(readFileSync(file, 'utf8')).toBe('pine\n');

  await person.shortcut('Control', 'KeyQ');
  await person.sees('Quit Dolva?');
  await person.sees('If you close now, it ends.');
  await person.cancel();
  await person.shortcut('Control', 'KeyQ');
  await person.sees('Quit Dolva?');
  await person.press('Quit');
  await app.process.ends();
});

test('a command continues when one of the two windows that show it is closed', async () => {
  const app = await App.start();
  onTestFinished(() => app.end());
  const { person, machine } = app;
  await app.openFolderWith({ 'notes.txt': 'Ask about the stairs' });
  const file = join(machine.home, 'Harbour House', 'wood.txt');
  await app.write('run sleep 6; echo pine > wood.txt');
  await person.sees('Run command');
  const other = await app.openSecondWindow();
  await other.click('Harbour House');
  await other.sees('Run command');
  await person.press('Run command');
  await other.sees('Running command');
  await person.page.evaluate(() => dolva.window.close());
  await app.process.until('the window closes', () => person.page.isClosed());
  expect(existsSync(file)).toBe(false);
  await other.sees('is done');
  expect(readFileSync(file, 'utf8')).toBe('pine\n');
});
