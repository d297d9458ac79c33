import { join } from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { tapirCall } from '../src/main/archicad/bridge';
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

const element = (id: string) =>
  [...(archicad?.house.elements.values() ?? [])].find((known) => known.id === id);

test('two walls get other settings in one step, and then those of a favorite', async () => {
  app = await App.start();
  const { person, process } = app;
  await app.openFolderWith({ 'notes.txt': 'Ask about the stairs' });
  const project = join(app.machine.home, 'Harbour House', 'House.pln');
  archicad = await startArchicadSimulator({ project });
  await tapirCall(archicad.port, 'CreateFavoritesFromElements', {
    favoritesFromElements: [{ elementId: { guid: element('IW-01')?.guid }, favorite: 'Bearing wall' }],
  });
  await person.click('House.pln');
  await person.sees('Live');
  archicad.act('select', { ids: ['IW-02', 'IW-03'] });
  await person.sees('All Selected: 2');

  await person.press('Selection Settings');
  await person.fill('Element ID', 'IW-X');
  await person.press('Geometry', 'tab');
  await person.sees('1 change');
  await person.fill('Height', '2500');
  await person.press('OK');
  await process.until('both are as high', () => {
    const walls = [...(archicad?.house.elements.values() ?? [])].filter(({ id }) => id === 'IW-X');
    return walls.length === 2 && walls.every(({ details }) => details.height === 2.5);
  });
  await person.page.waitForFunction(() => !document.body.innerText.includes('Sending to Archicad'));
  await person.page.keyboard.down('Control');
  await person.key('KeyZ');
  await person.page.keyboard.up('Control');
  await process.until('one step takes back all of it', () => element('IW-03')?.details.height !== 2.5);

  await person.press('Favorites');
  await person.press('Bearing wall');
  await process.until('the wall is a bearing one', () => element('IW-03')?.details.begThickness === 0.175);
  expect(element('IW-02')?.details.begThickness).toBe(0.175);
});
