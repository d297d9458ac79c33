import { setTimeout as wait } from 'node:timers/promises';
import type { ElementHandle } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { Gallery } from './driver/Gallery';

let gallery: Gallery;
beforeAll(async () => {
  gallery = await Gallery.start();
  await gallery.person.page.setViewport({ width: 1300, height: 900 });
});
afterAll(() => gallery?.end());

/**
 * Shows a gallery file and returns functions that use the mouse on its first plan. Positions are fractions of
 * the plan's width and height.
 */
async function openPlan(file: string) {
  const { page } = gallery.person;
  await gallery.show(file);
  const canvas = await page.waitForSelector('canvas');
  const box = await canvas?.boundingBox();
  if (!canvas || !box) throw new Error('There is no plan.');
  const at = (across: number, down: number) =>
    [box.x + box.width * across, box.y + box.height * down] as const;
  return {
    canvas,
    click: (across: number, down: number) => page.mouse.click(...at(across, down)),
    move: (across: number, down: number) => page.mouse.move(...at(across, down)),
    async drag(from: readonly [number, number], byX: number, byY: number) {
      const [x, y] = at(...from);
      await page.mouse.move(x, y);
      await page.mouse.down();
      await page.mouse.move(x + byX, y + byY, { steps: 7 });
      await page.mouse.up();
    },
  };
}

test('elements are selected by clicks and boxes, and a pin moves with its elements', async () => {
  const { person } = gallery;
  const plan = await openPlan('plans/plan');
  await plan.click(0.4, 0.5);
  await person.sees('Zone 01');
  // The note field has the focus.
  await person.page.keyboard.type('Make it warmer');
  await person.key('Enter');
  await person.sees('Nothing selected');

  const pin = await person.page.waitForSelector(
    '::-p-aria(Annotation: Make it warmer. Change or remove it.)',
  );
  const before = await pin?.boundingBox();
  await plan.drag([0.2, 0.9], -96, 48);
  const moved = { x: (before?.x ?? 0) - 96, y: (before?.y ?? 0) + 48 };
  await expect.poll(() => pin?.boundingBox()).toMatchObject(moved);

  await person.press('Drag to select', 'radio');
  await plan.drag([0.1, 0.05], 900, 550);
  await person.sees('Front door, ');
});

test('a panned plan looks the same as one that is drawn from scratch', async () => {
  const plan = await openPlan('plans/plan');
  // The distance is a multiple of the pattern size, because a new image starts its patterns at the corner.
  await plan.drag([0.2, 0.9], 160, -96);
  // This also moves the pointer off the plan, which removes the highlight.
  await gallery.person.press('Light', 'radio');
  await expectLookOfNewDrawing(plan.canvas);
});

test('a plan from which elements are removed looks the same as one that is drawn from scratch', async () => {
  const { canvas, drag } = await openPlan('plans/testing/changingPlan');
  const { page } = gallery.person;
  // A plan that was moved isn't fitted again when its elements or its size change.
  await drag([0.2, 0.9], 160, -96);
  await gallery.person.press('Light', 'radio');
  const before = await pixelsOf(canvas);
  await page.evaluate(async () => {
    const button = [...document.querySelectorAll('button')].find(
      ({ textContent }) => textContent === 'Remove an element',
    );
    while (button && !button.disabled) {
      button.click();
      // Each change is drawn before the next one.
      for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame);
    }
  });
  expect(differing(before, await pixelsOf(canvas))).toBeGreaterThan(0.02);
  await expectLookOfNewDrawing(canvas);
});

test('a plan with a wall far away shows the house, and everything when it is fitted again', async () => {
  const { canvas } = await openPlan('plans/testing/distantWall');
  const { person } = gallery;
  await canvas.focus();
  const house = await pixelsOf(canvas);
  await person.key('Home');
  // The house and the wall are only dots now.
  const everything = await pixelsOf(canvas);
  expect(differing(house, everything)).toBeGreaterThan(0.02);
  expect(differing(everything, Buffer.alloc(everything.length, everything[0]))).toBeLessThan(0.01);
  await person.key('Home');
  expect(differing(house, await pixelsOf(canvas))).toBeLessThan(0.0005);
});

test('walls are drawn with mouse and keyboard, and Escape ends the tool step by step', async () => {
  const { person } = gallery;
  const plan = await openPlan('plans/tools/drawing');
  await plan.click(0.36, 0.36);
  await plan.move(0.55, 0.6);
  await person.page.keyboard.type('5m');
  await person.sees('· 5m');
  await person.key('Enter', 'Escape');
  await person.sees('First point of the wall');
  await person.key('Escape');
  await person.press('Draw walls');
  await person.sees('First point of the wall');
});

/** Checks that a plan in light colours looks the same after it has been drawn from scratch. */
async function expectLookOfNewDrawing(canvas: ElementHandle<HTMLCanvasElement>): Promise<void> {
  const { page } = gallery.person;
  await wait(300);
  const drawn = await pixelsOf(canvas);
  await gallery.person.press('Dark', 'radio');
  await expect.poll(async () => differing(drawn, await pixelsOf(canvas))).toBeGreaterThan(0.5);
  // The canvas keeps its last two images, so it must show two others before it draws the first one again.
  const { width = 0, height = 0 } = page.viewport() ?? {};
  await page.setViewport({ width: width - 100, height });
  await expect.poll(async () => (await pixelsOf(canvas)).length).toBeLessThan(drawn.length);
  await gallery.person.press('Light', 'radio');
  await page.setViewport({ width, height });
  await expect.poll(async () => differing(drawn, await pixelsOf(canvas))).toBeLessThan(0.0005);
}

async function pixelsOf(canvas: ElementHandle<HTMLCanvasElement>): Promise<Buffer> {
  const picture = await canvas.evaluate((element) => {
    const { data } = element.getContext('2d')?.getImageData(0, 0, element.width, element.height) ?? {};
    // Compares only the red channel.
    return btoa(Array.from(data ?? [], (value, at) => (at % 4 ? '' : String.fromCharCode(value))).join(''));
  });
  return Buffer.from(picture, 'base64');
}

/** Returns the fraction of pixels that differ by more than rounding errors. */
function differing(one: Buffer, other: Buffer): number {
  const count = one.reduce((sum, value, at) => sum + (Math.abs(value - (other[at] ?? 0)) > 40 ? 1 : 0), 0);
  return count / one.length;
}
