import { expect, test } from 'vitest';
import { openRevitHouse } from './driver/openRevitHouse';

test('a room is placed between new walls and all rooms are tagged with the keyboard, and everything can be undone', async () => {
  const { app, person, revit, plan } = await openRevitHouse();
  const { page } = person;
  const { process } = app;
  const { document } = revit;
  const count = (category: string) =>
    [...document.elements.values()].filter((element) => element.category === category).length;
  const has = (category: string, wanted: number) =>
    process.until(`there are ${wanted} of ${category}`, () => count(category) === wanted);
  const [walls, rooms] = ['OST_Walls', 'OST_Rooms'].map(count) as [number, number];

  await plan.click({ x: 6.5, y: -1.5 });
  await person.key('Escape', 'KeyW', 'KeyA');
  await person.press('Rectangle');
  await plan.click({ x: -4, y: 5 });
  await plan.click({ x: -1, y: 8 });
  await has('OST_Walls', walls + 4);
  await person.sees('84 elements');
  await person.key('Escape', 'KeyR', 'KeyM');
  await plan.click({ x: -2.5, y: -1 });
  await person.sees('Room is not in a properly enclosed region');
  await plan.click({ x: -2.5, y: 6.5 });
  await has('OST_Rooms', rooms + 1);
  await person.sees('85 elements');
  await person.key('Escape');

  const isAsked = (asked: boolean) => page.waitForSelector('[role=alertdialog]', { hidden: !asked });
  const tagAllRooms = async () => {
    await person.press('Annotate', 'tab');
    await person.press('Tag All');
    await person.sees('Categories in this view');
    const category = () => page.evaluate(() => globalThis.document.activeElement?.parentElement?.innerText);
    while (!(await category())?.startsWith('Rooms')) await person.key('Tab');
    await person.key('Space', 'Enter');
  };
  await tagAllRooms();
  await isAsked(true);
  // Moves the focus from "Continue" to "Cancel".
  await person.shortcut('Shift', 'Tab');
  await person.key('Enter');
  await isAsked(false);
  await person.key('Escape', 'Escape', 'KeyR', 'KeyT');
  expect(count('OST_RoomTags')).toBe(0);
  await plan.click({ x: -2.5, y: 6.5 });
  await isAsked(true);
  await person.key('Enter');
  await has('OST_RoomTags', 1);
  await person.sees('86 elements');
  await person.key('Escape', 'Escape');
  await tagAllRooms();
  await has('OST_RoomTags', 7);
  await person.sees('92 elements');
  await person.sees('Ask Dolva about selection');

  for (const left of [86, 85, 84, 80]) {
    await person.shortcut('Control', 'KeyZ');
    await person.sees(`${left} elements`);
  }
});
