import { readFileSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join, resolve } from 'node:path';
import type { PDFWorker } from 'pdfjs-dist';
import puppeteer, { type Page } from 'puppeteer-core';
import { App } from '../driver/App';
import { makePdf } from '../driver/documents';
import { alternate, type Figure } from './figure';
import { timeUntilRead } from './file';

const LIBRARY = resolve(import.meta.dirname, '../../node_modules/pdfjs-dist/legacy/build');
const FILE = makePdf(Array.from({ length: 500 }, (_, index) => `Sheet ${index + 1}`));

const BARE_PAGE = '<body><script type="module" src="/pdf.min.mjs"></script>';

export const pdf: Figure = {
  name: 'First page of a 500-page PDF on screen',
  baseline: 'the library alone on a bare page',
  atMost: 4,
  async measure() {
    const app = await App.start();
    writeFileSync(join(app.machine.home, 'plans.pdf'), FILE);
    await app.openFolder(app.machine.home);
    await app.person.sees('plans.pdf');

    const server = createServer(({ url = '' }, response) => {
      const isScript = url.endsWith('.mjs');
      response.writeHead(200, { 'content-type': isScript ? 'text/javascript' : 'text/html' });
      response.end(isScript ? readFileSync(join(LIBRARY, url)) : url === '/plans.pdf' ? FILE : BARE_PAGE);
    }).listen(0, 'localhost');
    await new Promise((listening) => server.once('listening', listening));
    const browser = await puppeteer.launch({
      executablePath: process.env.DOLVA_BROWSER,
      args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
    });
    const bare = await browser.newPage();
    await bare.goto(`http://localhost:${(server.address() as AddressInfo).port}/`);

    const ours = () => timeUntilDrawn(app.person.page, openInApp, closeInApp, 'plans.pdf');
    const plain = () => timeUntilDrawn(bare, openInLibrary, clearPage);
    await ours();
    await plain();
    const result = await alternate(9, ours, plain);
    await browser.close();
    server.close();
    await app.end();
    return result;
  },
};

export const largePdf: Figure = {
  name: 'First page of a 200 MB PDF on screen',
  baseline: 'reading the whole file',
  // An app that reads the whole file first can't get below 1.
  atMost: 0.8,
  async measure() {
    const app = await App.start();
    const path = join(app.machine.home, 'large.pdf');
    // Pages that are drawn contain little, so that the figure measures reading.
    const sheets = Array.from({ length: 110 }, (_, at) => `Sheet ${at + 1}`.padEnd(at < 10 ? 0 : 2 ** 21));
    writeFileSync(path, makePdf(sheets));
    await app.openFolder(app.machine.home);
    await app.person.sees('large.pdf');

    const { page } = app.person;
    const ours = () => timeUntilDrawn(page, openInApp, closeInApp, 'large.pdf');
    const plain = () => timeUntilRead(page, path);
    await ours();
    await plain();
    const result = await alternate(7, ours, plain);
    await app.end();
    return result;
  },
};

/**
 * Returns the time until the first line of the first page is visible. Measures both the app and the simplest
 * way to show the file.
 */
async function timeUntilDrawn(
  page: Page,
  open: (name: string) => void,
  close: (name: string) => void,
  name = '',
): Promise<number> {
  const start = await page.evaluate(() => performance.now());
  await page.evaluate(open, name);
  const drawn = await page.waitForFunction(() => {
    const canvas = document.querySelector<HTMLCanvasElement>('canvas:not(.hiddenCanvasElement)');
    const sample = new OffscreenCanvas(100, 100).getContext('2d');
    if (!canvas?.width || !sample) return false;
    sample.drawImage(canvas, 0, 0, canvas.width, canvas.height / 4, 0, 0, 100, 100);
    const { data } = sample.getImageData(0, 0, 100, 100);
    const hasInk = data.some((value, at) => at % 4 === 0 && value < 160 && data[at + 3] === 255);
    return hasInk && performance.now();
  });
  const end = Number(await drawn.jsonValue());
  await page.evaluate(close, name);
  return end - start;
}

function openInApp(name: string) {
  const rows = [...document.querySelectorAll<HTMLElement>('[role=treeitem]')];
  rows.find(({ textContent }) => textContent?.includes(name))?.click();
}

function closeInApp(name: string) {
  document.querySelector<HTMLElement>(`[aria-label="Close ${name}"]`)?.click();
}

async function openInLibrary() {
  const page = globalThis as unknown as { pdfjsLib: typeof import('pdfjs-dist'); worker?: PDFWorker };
  const { getDocument, GlobalWorkerOptions, PDFWorker } = page.pdfjsLib;
  GlobalWorkerOptions.workerSrc = '/pdf.worker.min.mjs';
  page.worker ??= new PDFWorker();
  const data = await (await fetch('/plans.pdf', { cache: 'no-store' })).arrayBuffer();
  const first = await (await getDocument({ data, worker: page.worker }).promise).getPage(1);
  const viewport = first.getViewport({ scale: 1.1 });
  const canvas = document.createElement('canvas');
  Object.assign(canvas, { width: viewport.width, height: viewport.height });
  document.body.append(canvas);
  await first.render({ canvas, viewport }).promise;
}

function clearPage() {
  document.body.replaceChildren();
}
