import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { App } from './driver/App';
import { Machine } from './driver/AppProcess';

let app: App | undefined;
afterEach(() => app?.end());

async function openCommands({ person }: App): Promise<void> {
  await person.sees('Continue');
  await person.shortcut('Control', ',');
  await person.press('Commands');
}

test("a user's own command can be created and renamed, and is kept after a restart", async () => {
  app = await App.start({ machine: new Machine({ sessions: {} }) });
  const { machine, person } = app;
  writeFileSync(join(machine.home, 'template.csv'), 'Door,Width\n');
  await openCommands(app);
  await person.press('New command');
  await person.fill('Title', 'Door schedule');
  // Enter moves the focus to the missing field.
  await person.key('Enter');
  await person.sees('Write what Dolva should do');
  await person.page.keyboard.type('List every door.');
  // A click outside closes the dialog. The typed text is kept.
  await person.page.mouse.click(5, 5);
  await person.page.waitForSelector('[role=dialog]', { hidden: true });
  await openCommands(app);
  await person.press('Add files');
  await person.click('template.csv');
  await person.press('Open');
  await person.press('Create command');
  await person.sees(/\/door-schedule\s+List every door\.\s+1 file/);
  await person.hasFocusOn('New command');

  await person.press('Edit');
  await person.fill('Name', 'Doors');
  // In these fields, Escape doesn't close the dialog, because the typed text would be lost.
  await person.key('Escape');
  // What the agent or another window saves meanwhile is kept.
  await person.page.evaluate(async () => {
    const [command] = (await dolva.userCommands.get()).commands;
    if (!command) throw new Error('The command was not saved.');
    await dolva.userCommands.save({ ...command, previous_id: command.id, text: 'List all doors.' });
  });
  await person.press('Save');
  await person.sees(/Door schedule\s+\/doors\s+List all doors\./);

  await app.quit();
  app = await App.start({ machine });
  await openCommands(app);
  await app.person.press('Edit');
  await app.person.press('Delete');
  await app.person.sees('Delete /doors?');
  await app.person.key('Tab', 'Enter');
  await app.person.sees('You have no commands of your own yet.');
  expect(await app.person.page.evaluate(() => dolva.userCommands.get())).toEqual({
    commands: [],
    active: {},
  });
});
