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

  await app.write('Count the elements of House.pln');
  await person.sees('This project’s models aren’t indexed yet');
  await person.press('Index this project’s models');
  const doors = async () =>
    person.page.$$eval('[aria-label=Conversation] tr', (rows) =>
      rows.map((row) => row.innerText.split(/\s+/, 4)).findLast(([type]) => type === 'Door'),
    );
  await expect.poll(doors).toEqual(['Door', '10', '5', '5']);

  archicad.act('delete', { ids: ['D-03'] });
  await app.write('Count the elements of House.pln');
  await expect.poll(doors).toEqual(['Door', '9', '4', '5']);
  expect(await person.shown()).not.toContain('since it was indexed');
});
