import { mkdirSync, readdirSync, readFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { PNG } from 'pngjs';
import { expect, onTestFinished, test } from 'vitest';
import { TestService } from '../src/service/testing/TestService';
import { startArchicadSimulator } from '../src/simulators/archicad/startArchicadSimulator';
import { startRevitSimulator } from '../src/simulators/revit/startRevitSimulator';
import { saveDocumentFile } from '../src/simulators/rhino/documentFile';
import { seedState } from '../src/simulators/rhino/seed';
import { App } from './driver/App';
import type { Person } from './driver/Person';
import { signedInAt } from './driver/signedInAt';

/** Without a graphics card, drawing a model takes long on a busy machine. */
const DRAWN = { timeout: 60_000 };

/** Simulates a service that renders by returning the picture that it got. Its first downloads fail. */
async function simulateRenders({ page }: Person): Promise<void> {
  await page.evaluate(() => {
    const send = fetch;
    let image: FormDataEntryValue | null = null;
    let failures = 2;
    globalThis.fetch = async (address, options) => {
      const url = String(address instanceof Request ? address.url : address);
      if (!url.includes('/renders')) return send(address, options);
      if (options?.body instanceof FormData) image = options.body.get('image');
      if (!url.endsWith('/image')) return Response.json({ id: 'r1', status: 'done' });
      failures -= 1;
      return failures >= 0 ? Response.error() : new Response(image);
    };
  });
}

/** Returns the number of pixels in the blue of selected elements, in any lighting. */
function countSelected({ data }: PNG): number {
  let pixels = 0;
  for (let at = 0; at < data.length; at += 4) {
    const [red = 0, green = 0, blue = 0] = data.subarray(at, at + 3);
    if (blue > 150 && blue - green > 60 && green - red > 20) pixels += 1;
  }
  return pixels;
}

test('a render shows the model without marks in all viewers, and is kept if its download fails at first', async () => {
  const service = await TestService.start();
  onTestFinished(() => service.end());
  const app = await App.start(await signedInAt(service));
  onTestFinished(() => app.end());
  const { person, machine } = app;
  const { page } = person;
  const house = readFileSync(resolve(import.meta.dirname, '../src/renderer/models/testing/house.ifc'));
  await app.openFolderWith({ 'house.ifc': house });
  await simulateRenders(person);
  const folder = join(machine.home, 'Harbour House');
  const renders = join(folder, 'renders');
  mkdirSync(renders);
  const archicad = await startArchicadSimulator({ project: join(folder, 'Archicad.pln') });
  onTestFinished(() => archicad.stop());
  const revit = await startRevitSimulator({ project: join(folder, 'Revit.rvt'), home: machine.home });
  onTestFinished(() => revit.stop());
  await saveDocumentFile(join(folder, 'Rhino.3dm'), seedState());

  /** Selects the element in the centre of the view and renders. Returns the picture. */
  const render = async (view: string) => {
    await page.waitForSelector('::-p-aria([name="Render"][role="button"]):not(:disabled)', DRAWN);
    const surface = await page.waitForSelector(view, DRAWN);
    await surface?.click();
    await expect
      .poll(async () => countSelected(PNG.sync.read(Buffer.from((await surface?.screenshot()) ?? []))), DRAWN)
      .toBeGreaterThan(500);
    const before = readdirSync(renders);
    await person.press('Render');
    await page.waitForSelector('[aria-label="Render instructions"]');
    await person.shortcut('Control', 'Enter');
    const news = () => readdirSync(renders).filter((name) => !before.includes(name));
    await expect.poll(news, DRAWN).toHaveLength(1);
    await person.sees('Render ready');
    const picture = PNG.sync.read(readFileSync(join(renders, news()[0] ?? '')));
    expect(countSelected(picture)).toBe(0);
    return picture;
  };
  const model = 'canvas[aria-label="3D view"], [aria-label="3D view"] canvas';
  // The explorer will reveal the pictures, which moves the files below them. Tabs can still be found then.
  for (const name of ['Rhino.3dm', 'Revit.rvt', 'Archicad.pln', 'house.ifc']) await person.click(name);
  await render(model);

  await person.press('Archicad.pln', 'tab');
  await person.sees('0. Ground Floor');
  await person.press('Window', 'menuitem');
  await page.locator('::-p-aria([name="Navigate"][role="menuitem"])').hover();
  await person.press('3D', 'menuitem');
  await render(model);

  await person.press('Revit.rvt', 'tab');
  await person.sees(/^Live$/m);
  await person.press('3D View: {3D}', 'tab');
  await render(model);

  await person.press('Rhino.3dm', 'tab');
  const view = await page.waitForSelector('[data-rhino-view=Perspective]', DRAWN);
  const { width = 0 } = (await view?.boundingBox()) ?? {};
  // The picture is as large as all four views.
  expect((await render('[data-rhino-view=Perspective]')).width).toBeGreaterThan(1.5 * width);
});
