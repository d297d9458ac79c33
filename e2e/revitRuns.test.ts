import { test } from 'vitest';
import { openRevitHouse } from './driver/openRevitHouse';

test('a duct is drawn from equipment around a bend, upwards and to a tee, and can be undone', async () => {
  const { app, person, revit, plan } = await openRevitHouse();
  const { page } = person;
  const { process } = app;
  const { document } = revit;
  const all = (category: string) =>
    [...document.elements.values()].filter((element) => element.category === category);
  const before = all('OST_DuctCurves').length;
  const has = (ducts: number, fittings: number) =>
    process.until(
      `${ducts} ducts and ${fittings} fittings were made`,
      () => all('OST_DuctCurves').length === before + ducts && all('OST_DuctFitting').length === fittings,
    );

  await person.sees('80 elements');
  await plan.click({ x: 6.5, y: -1.5 });
  await person.key('Escape', 'KeyD', 'KeyT');
  await person.sees('Click to enter the duct start point');
  // The air handling unit has a connector at this point.
  await plan.click({ x: 2.1, y: 6.6 });
  await plan.click({ x: 5, y: 6.6 });
  await has(1, 0);
  await plan.click({ x: 5, y: 3 });
  await has(2, 1);
  await person.fill('Middle Elevation:', '2600');
  await plan.click({ x: 8, y: 3 });
  await has(4, 3);
  await person.sees('87 elements');
  await person.key('Escape');

  // The exact position depends on the snaps, so it is read from the duct.
  const last = all('OST_DuctCurves').at(-1)?.shape;
  if (last?.kind !== 'run') throw new Error('There is no duct.');
  const on = { x: (last.a.x + last.b.x) / 2, y: (last.a.y + last.b.y) / 2 };
  await plan.click({ x: on.x, y: -1.5 });
  await page.mouse.move(...plan.place(on));
  await person.sees('On a run: a tee joins it.');
  await plan.click(on);
  await has(5, 4);
  await person.sees('89 elements');

  for (const [ducts, fittings] of [
    [4, 3],
    [2, 1],
    [1, 0],
    [0, 0],
  ] as const) {
    await person.shortcut('Control', 'KeyZ');
    await has(ducts, fittings);
    await person.sees(`${80 + ducts + fittings} elements`);
  }
});
