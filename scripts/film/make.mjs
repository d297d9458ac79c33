// Renders the film of the first start with its music. Run `node scripts/film/make.mjs`; requires ffmpeg.
import { execFileSync } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import puppeteer from 'puppeteer-core';
import { createServer } from 'vite';
import { findBrowser } from '../browser.mjs';
import { root } from '../setup.mjs';

const PAGES = 3;
const drafts = join(root, '.cache/film');
const result = join(root, 'src/renderer/public/media/dolva-intro.mp4');

const save = (name, dataAddress) =>
  writeFile(join(drafts, name), Buffer.from(dataAddress.slice(dataAddress.indexOf(',') + 1), 'base64'));

async function draw() {
  const server = await createServer({
    configFile: false,
    root: import.meta.dirname,
    server: { host: '127.0.0.1', port: 0, hmr: false, fs: { allow: [root] } },
  });
  await server.listen();
  const browser = await puppeteer.launch({
    executablePath: findBrowser(),
    args: ['--enable-unsafe-swiftshader', ...(process.getuid?.() === 0 ? ['--no-sandbox'] : [])],
    protocolTimeout: 0,
  });
  const pages = await Promise.all(
    Array.from({ length: PAGES }, async () => {
      const page = await browser.newPage();
      await page.goto(server.resolvedUrls.local[0]);
      await page.waitForFunction('globalThis.film');
      return page;
    }),
  );
  await save('score.f32', await pages[0].evaluate(() => globalThis.film.score()));
  const frames = await pages[0].evaluate(() => globalThis.film.frames);
  await Promise.all(
    pages.map(async (page, first) => {
      for (let i = first; i < frames; i += PAGES) {
        await save(`${i}.jpg`, await page.evaluate((index) => globalThis.film.frame(index), i));
      }
    }),
  );
  await browser.close();
  await server.close();
}

function encode() {
  mkdirSync(join(result, '..'), { recursive: true });
  execFileSync('ffmpeg', [
    '-v',
    'error',
    '-y',
    '-framerate',
    '30',
    '-i',
    join(drafts, '%d.jpg'),
    '-f',
    'f32le',
    '-ar',
    '48000',
    '-ac',
    '2',
    '-i',
    join(drafts, 'score.f32'),
    // Without accurate rounding, grey areas get a green tint.
    '-vf',
    'scale=out_range=tv:out_color_matrix=bt709:flags=accurate_rnd+full_chroma_int+full_chroma_inp',
    '-pix_fmt',
    'yuv420p',
    '-colorspace',
    'bt709',
    '-color_primaries',
    'bt709',
    '-color_trc',
    'bt709',
    '-c:v',
    'libx264',
    '-preset',
    'slow',
    '-crf',
    '26',
    '-c:a',
    'aac',
    '-b:a',
    '160k',
    // Places the index at the beginning, so that playback can start during the download.
    '-movflags',
    '+faststart',
    result,
  ]);
}

mkdirSync(drafts, { recursive: true });
if (process.argv[2] !== 'encode') await draw();
encode();
