import { resolve } from 'node:path';
import type { Browser, Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { OverlayEvent } from '../src/shared/records/overlay';
import { Door } from '../src/shell/door/Door';
import type { PageConnection } from '../src/shell/door/PageConnection';
import { launchBrowser } from './driver/launchBrowser';

const DIST = resolve(import.meta.dirname, '../dist');

let browser: Browser;
let door: Door;
let tab: Page;
let page: PageConnection;
const errors: string[] = [];

// On this system, no window can cover the desktop, so the test uses a normal browser window.
beforeAll(async () => {
  door = await Door.open({
    wantedPort: 0,
    pageFolders: [resolve(DIST, 'pages'), resolve(DIST, 'scripts/overlayBridge')],
    facts: { platform: 'linux', frame: 'system', asksBeforeClose: false, settings: async () => ({}) },
  });
  browser = await launchBrowser();
  tab = await browser.newPage();
  tab.on('pageerror', (error) => errors.push(String(error)));
  tab.on('console', (message) => message.type() === 'error' && errors.push(message.text()));
  page = door.addPage({
    open: (query) => void tab.goto(door.entranceOf(page, query)),
    answer: async () => null,
  });
  const loaded = new Promise<void>((done) => page.onLoaded.once(done));
  page.load('overlay');
  await loaded;
});
afterAll(async () => {
  await browser.close();
  door.close();
});

// Longer than usual, because the machine may be busy.
const PATIENCE = { timeout: 10_000 };
const draw = (event: OverlayEvent) => page.push('OVERLAY_EVENT', event);
const shows = (selector: string, text: string) =>
  vi.waitFor(
    async () => expect(await tab.$eval(selector, (piece) => piece.textContent)).toBe(text),
    PATIENCE,
  );

test('shows which program the agent controls, and disappears afterwards', async () => {
  const isVisible = () => tab.$eval('.cursor', (cursor) => cursor.checkVisibility({ opacityProperty: true }));
  expect(await isVisible()).toBe(false);
  draw({ type: 'status', target_app: 'Archicad' });
  await shows('.pill', 'Dolva is controlling Archicad');
  await vi.waitFor(async () => expect(await isVisible()).toBe(true), PATIENCE);
  draw({ type: 'status', target_app: null });
  await shows('.pill', 'Dolva is controlling the computer');
  draw({ type: 'reset' });
  await vi.waitFor(async () => expect(await isVisible()).toBe(false), PATIENCE);
  expect(errors).toEqual([]);
});

test.each<[event: OverlayEvent, chip: string]>([
  [{ type: 'click', x: 9, y: 9, button: 'middle' }, 'middle click'],
  [{ type: 'scroll', x: 9, y: 9, dx: 2, dy: -2 }, '⇡ scroll'],
  [{ type: 'scroll', x: 9, y: 9, dx: 3, dy: -2 }, '⇢ scroll'],
  [{ type: 'keypress', keys: ['Cmd', 'shift', 's', 'F5'] }, '⌘+⇧+S+F5'],
  [{ type: 'type', text: `<b>A</b>\n${'x'.repeat(50)}` }, `<b>A</b>↩${'x'.repeat(39)}…`],
])('%j is displayed as %s', async (event, chip) => {
  draw(event);
  await shows('.chip', chip);
});

test('a double click with the right button shows two orange rings, which disappear', async () => {
  const rings = () => tab.$$eval('.ripple', (found) => found.map((ring) => getComputedStyle(ring).color));
  await vi.waitFor(async () => expect(await rings()).toEqual([]), PATIENCE);
  const pause = await tab.addStyleTag({ content: '.ripple { animation-play-state: paused !important }' });
  draw({ type: 'click', x: 300, y: 200, button: 'right', count: 2 });
  const orange = 'rgb(255, 167, 67)';
  await vi.waitFor(async () => expect(await rings()).toEqual([orange, orange]), PATIENCE);
  await pause.evaluate((style) => style.remove());
  await vi.waitFor(async () => expect(await rings()).toEqual([]), PATIENCE);
});
