import { PNG } from 'pngjs';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { Gallery } from './driver/Gallery';

let gallery: Gallery;
beforeAll(async () => {
  gallery = await Gallery.start();
});
afterAll(() => gallery?.end());

/** Returns the name of a colour, regardless of the lighting. */
function nameOf([red = 0, green = 0, blue = 0]: Iterable<number> & {
  readonly [at: number]: number;
}): string {
  const parts = [red, green, blue].map((part) => (part > 100 ? 1 : 0)).join('');
  return { '100': 'red', '010': 'green', '001': 'blue', '110': 'yellow', '111': 'paper' }[parts] ?? 'dark';
}

test('textures are drawn upright, and transparent surfaces show what is behind them', async () => {
  const { page } = gallery.person;
  await page.setViewport({ width: 1300, height: 600 });
  await gallery.show('models/surfaces');
  const area = await page.waitForSelector('[data-shown]');
  const boxes = async () => {
    const { width, height, data } = PNG.sync.read(Buffer.from((await area?.screenshot()) ?? []));
    const colourAt = (x: number, y: number) => {
      const pixel = (Math.round(y) * width + Math.round(x)) * 4;
      return nameOf(data.subarray(pixel, pixel + 3));
    };
    // The surface shows six boxes, each 1 m wide, with gaps of 1 m.
    const metre = width / 12;
    return [0, 1, 2, 3, 4, 5].map((at) => {
      const middle = width / 2 + (at * 2 - 5) * metre * 0.93;
      const quarter = metre / 4;
      return [-1, 1].flatMap((down) =>
        [-1, 1].map((right) => colourAt(middle + right * quarter, height / 2 + down * quarter)),
      );
    });
  };
  await vi.waitFor(async () => {
    expect(await boxes()).toEqual([
      ['green', 'green', 'green', 'green'],
      ['blue', 'blue', 'red', 'green'],
      ['blue', 'blue', 'red', 'paper'],
      ['green', 'green', 'green', 'green'],
      ['yellow', 'yellow', 'yellow', 'yellow'],
      ['blue', 'blue', 'red', 'dark'],
    ]);
  }, 10_000);
  expect(gallery.errors).toEqual([]);
});

test('a plan fills the walls that it cuts with their own colour, also on a selected floor', async () => {
  const { person } = gallery;
  await gallery.show('viewers/model');
  // The walls stay filled after the wireframe was shown.
  for (const button of ['Wireframe', 'Plan', 'Wireframe']) await person.press(button);
  const canvas = await person.page.waitForSelector('canvas');
  const pixels = async () => {
    const { data } = PNG.sync.read(Buffer.from((await canvas?.screenshot()) ?? []));
    const all = Array.from({ length: data.length / 4 }, (_, at) => data.subarray(at * 4, at * 4 + 3));
    return {
      brick: all.filter(([red = 0, green = 0]) => red > green + 40).length,
      selected: all.filter(([red = 0, , blue = 0]) => blue > red + 60).length,
    };
  };
  // Parapets below the cut have some 400 pixels, the gable walls and piers that are cut 1000 more.
  await vi.waitFor(async () => expect((await pixels()).brick).toBeGreaterThan(1000), 10_000);
  await canvas?.click();
  await vi.waitFor(async () => expect((await pixels()).selected).toBeGreaterThan(10_000), 10_000);
  expect((await pixels()).brick).toBeGreaterThan(1000);
});
