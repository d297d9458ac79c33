import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, test } from 'vitest';
import { App } from './driver/App';

let app: App | undefined;
afterEach(() => app?.end());

test('a folder dropped on the start page opens, and a file dropped on the chat is attached', async () => {
  app = await App.start();
  const { person, machine } = app;
  const folder = join(machine.home, 'Harbour House');
  mkdirSync(folder);
  const elsewhere = join(machine.home, 'site survey.pdf');
  writeFileSync(elsewhere, '%PDF');
  await app.signIn();
  await person.drop(folder);
  await person.sees('What are we building, Ada?');
  await person.drop(elsewhere, 'Message Dolva');
  await person.sees('site survey.pdf');
  const notes = join(machine.home, 'notes.txt');
  writeFileSync(notes, 'Measure door 12');
  await person.drop(notes);
  await person.sees('Measure door 12');
});
