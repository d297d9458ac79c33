import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { PNG } from 'pngjs';
import { afterEach, expect, test } from 'vitest';
import { startArchicadSimulator } from '../src/simulators/archicad/startArchicadSimulator';
import { App } from './driver/App';
import { CALLING_CHAT, callTool } from './driver/callTool';
import { makePdf, makePdfWithComments } from './driver/documents';
import { Gallery } from './driver/Gallery';

let end: (() => Promise<void>)[] = [];
afterEach(async () => {
  for (const stop of end) await stop();
  end = [];
});

/** Returns the number of pixels with this colour. The tolerance allows for lighting. */
function count({ data }: PNG, wanted: readonly [red: number, green: number, blue: number]): number {
  let pixels = 0;
  for (let at = 0; at < data.length; at += 4) {
    if (wanted.every((part, place) => Math.abs((data[at + place] ?? 0) - part) < 12)) pixels += 1;
  }
  return pixels;
}

/** Without a graphics card, drawing a model takes long on a busy machine. */
const DRAWN = { timeout: 60_000 };

test('the agent can look at models and drawings while the window is minimised', async () => {
  const app = await App.start();
  end.push(() => app.end());
  const { person, machine } = app;
  await app.openFolderWith({ 'Review.pdf': makePdfWithComments() });
  const project = join(machine.home, 'Harbour House', 'House.pln');
  const archicad = await startArchicadSimulator({ project });
  end.push(() => archicad.stop());

  const session = await person.page.createCDPSession();
  const { windowId } = await session.send('Browser.getWindowForTarget');
  const show = (windowState: 'minimized' | 'normal') =>
    session.send('Browser.setWindowBounds', { windowId, bounds: { windowState } });
  const chats = join(machine.home, 'Dolva', 'chats');
  const pictures = () =>
    (existsSync(chats) ? readdirSync(chats, { recursive: true, encoding: 'utf8' }) : [])
      .filter((path) => path.endsWith('.png'))
      .sort();

  const shots = [
    { view: 'plan' },
    { view: 'drawing', focus: ['IW-03'] },
    { view: 'drawing', drawing: 'S-01' },
  ];
  const look = callTool(app, 'look_at_model', { model: project, shots });
  await show('minimized');
  expect((await look).shots).toMatchObject([
    { title: 'Plan · Ground Floor · cut 1.20 m' },
    { title: 'Floor plan · Ground Floor · 1 in focus' },
    {},
  ]);
  await show('normal');
  await app.write('look at Review.pdf');
  await show('minimized');
  await expect.poll(() => pictures().length, DRAWN).toBe(4);

  const read = (path: string) => PNG.sync.read(readFileSync(join(chats, path)));
  const images = pictures().map(read);
  const [plan, drawing] = pictures()
    .filter((path) => path.startsWith(CALLING_CHAT))
    .map(read);
  if (!plan || !drawing) throw new Error('Pictures are missing.');
  expect([plan.width, plan.height]).toEqual([1024, 768]);
  // The cut walls are filled, and the wall in focus is highlighted.
  expect(count(plan, [79, 85, 97])).toBeGreaterThan(5000);
  expect(count(drawing, [232, 89, 12])).toBeGreaterThan(100);
  // Comments that aren't meant for printing are drawn, and comments without a picture have a mark.
  const marks = images.map((image) => count(image, [255, 212, 59]));
  expect(Math.max(...marks)).toBeGreaterThan(800);
  expect(Math.max(...images.map((image) => count(image, [255, 0, 0])))).toBeGreaterThan(300);
});

test('two agents and the user open the same Archicad project, and an export delays no look at a PDF', async () => {
  const app = await App.start();
  end.push(() => app.end());
  const { person, machine } = app;
  await app.openFolderWith({ 'Plans.pdf': makePdf(['Sheet one']) });
  const project = join(machine.home, 'Harbour House', 'House.pln');
  const archicad = await startArchicadSimulator({ project });
  end.push(() => archicad.stop());
  const folder = join(machine.home, 'Dolva', 'chats', 'one', 'intermediate');
  mkdirSync(folder, { recursive: true });
  const setBusy = (busy: boolean) =>
    writeFileSync(join(folder, 'archicad-state.json'), JSON.stringify({ busy, project, time: Date.now() }));
  setBusy(true);
  archicad.act('delay', { command: 'IFCFileOperation', ms: 10_000 });
  const exports = () =>
    readdirSync(join(machine.home, 'Dolva'), { recursive: true, encoding: 'utf8' }).filter((path) =>
      path.endsWith('.ifc'),
    );

  await person.press('House.pln', 'treeitem');
  await person.sees('Waiting for a Dolva chat to finish in Archicad');
  const look = callTool(app, 'look_at_model', {
    model: project,
    shots: [{ view: 'plan' }, { view: 'drawing' }],
  });
  await app.process.until('the export begins', () =>
    archicad.requests.some(({ command }) => command === 'IFCFileOperation'),
  );
  await app.write('look at Plans.pdf');
  await person.sees('Plans.pdf, Page · Page 1');
  expect(exports()).toEqual([]);

  expect((await look).shots?.[1]?.title).toContain('Floor plan · Ground Floor');
  expect(archicad.requests.filter(({ command }) => command === 'IFCFileOperation')).toHaveLength(1);
  // The user sees what the agent has read, although its run continues.
  await person.page.waitForSelector('canvas[aria-label="Floor plan of Ground Floor"]');
  setBusy(false);
  await person.sees(/^Live$/m);
}, 120_000);

test('the agent sees the plans of a Revit project as drawings and its other views as images', async () => {
  const gallery = await Gallery.start();
  end.push(() => gallery.end());
  await gallery.show('look/testing/revit');
  const shown = await gallery.person.page.waitForSelector('[data-results]');
  const results = await shown?.evaluate((element) => element.getAttribute('data-results'));
  expect(JSON.parse(results ?? '')).toMatchObject([
    { title: 'Floor plan · A101 Ground', visible_by_type: { Wall: 8 }, frame: { units: 'm' } },
    {
      title: 'Floor plan · A101 Ground · 4 in focus',
      visible_by_type: { Wall: 4, Door: 4 },
      focus_missing: ['none'],
      legend: [{ type: 'Wall' }, { type: 'Door' }, { type: 'in focus' }],
    },
    { title: 'Ceiling plan · Lights', visible_by_type: { Wall: 8 } },
    {
      title: 'Section · A102 Long',
      frame: { area: [0.5, 0.375, 1, 1.125], units: 'fraction' },
      elements: [],
    },
    { title: 'Sheet · A101 Plans · zoom 2', frame: { area: [0.25, 0.125, 0.75, 0.875] } },
    { title: 'failed', notes: [expect.stringContaining('no drawing called "Nowhere"')] },
  ]);
  const sources = await gallery.person.page.$$eval('figure img', (pictures) =>
    pictures.map(({ src }) => src),
  );
  const [section, sheet] = sources
    .slice(3)
    .map((source) => PNG.sync.read(Buffer.from(source.split(',')[1] ?? '', 'base64')));
  if (!section || !sheet) throw new Error('Pictures are missing.');
  // The section shows the last of the four quarters, and a strip of the one above, since the picture is higher
  // than the quarter.
  const quarters = [
    [255, 0, 0],
    [0, 128, 0],
    [0, 0, 255],
    [255, 215, 0],
  ] as const;
  const shares = (picture: PNG) =>
    quarters.map((colour) => Math.round((count(picture, colour) * 8) / (512 * 384)));
  expect([shares(section), shares(sheet)]).toEqual([
    [0, 1, 0, 5],
    [2, 2, 2, 2],
  ]);
  expect(gallery.errors).toEqual([]);
});
