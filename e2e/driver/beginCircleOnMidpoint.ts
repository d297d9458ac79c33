import { setTimeout as wait } from 'node:timers/promises';
import type { RhinoSimulator } from '../../src/simulators/rhino/startRhinoSimulator';
import type { Person } from './Person';

/**
 * Starts a circle in the view from above, with its centre on the midpoint of a line. Returns the centre of that
 * view in the window.
 */
export async function beginCircleOnMidpoint(
  person: Person,
  rhino: RhinoSimulator,
  line: string,
): Promise<{ readonly x: number; readonly y: number }> {
  const { page } = person;
  const view = await page.waitForSelector('[data-rhino-view=Top]');
  const box = (await view?.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 };
  const center = { x: box.x + box.width / 2, y: box.y + box.height / 2 };
  // The line must first be drawn in the view, and Rhino returns its snap points only after the pointer has
  // been on it.
  for (let look = 0; look < 30 && !(await person.shown()).includes('mid'); look += 1) {
    await page.keyboard.press('Escape');
    // Escape also clears the selection, unless it has ended a command.
    rhino.act('select', { ids: [line] });
    await person.sees('1 selected');
    await page.keyboard.type('zoomselected\ncircle\n');
    for (const pixel of [1, 2, 3]) {
      await page.mouse.move(center.x + pixel, center.y + 2);
      await wait(150);
    }
  }
  await page.mouse.click(center.x + 3, center.y + 2);
  await person.sees('Radius:');
  return center;
}
