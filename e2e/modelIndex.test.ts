import { join } from 'node:path';
import { afterEach, expect, test } from 'vitest';
import {
  type ArchicadSimulator,
  startArchicadSimulator,
} from '../src/simulators/archicad/startArchicadSimulator';
import { App } from './driver/App';

let app: App | undefined;
let archicad: ArchicadSimulator | undefined;
afterEach(async () => {
  await app?.end();
  await archicad?.stop();
});

test('the agent answers questions from the index of a project, which includes new changes from Archicad', async () => {
  app = await App.start();
  const { person } = app;
  await app.openFolderWith({});
  archicad = await startArchicadSimulator({ project: join(app.machine.home, 'Harbour House', 'House.pln') });

  await app.write('How many doors are in House.pln?');
  await person.sees('This project’s models aren’t indexed yet');
  await person.press('Index this project’s models');
  await person.sees('House.pln has 10 doors');

  await app.write('which doors on Ground Floor have no fire rating?');
  await person.sees(/has 5 doors on Ground Floor without fire rating/i);
  await person.sees('This is the current state of the model.');

  // A count for an unknown place must not be reported as zero.
  for (const [question, answer] of [
    ['how many windows are in House.pln', 'House.pln has 17 windows'],
    ['how many doors are in the kitchen', 'House.pln has 1 door in Kitchen'],
    ['how many walls are in the kitchen', 'The index only contains the storeys of walls'],
    ['how many doors are in the cellar', 'There is no storey or room cellar'],
  ] as const) {
    await app.write(question);
    await person.sees(answer);
  }

  archicad.act('delete', { ids: ['D-03'] });
  await app.write('which doors on Ground Floor have no fire rating?');
  await person.sees(/has 4 doors on Ground Floor without fire rating/i);
  expect(await person.shown()).not.toContain('The index is older');
});
