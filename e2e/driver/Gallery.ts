import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import tailwind from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import type { Browser, Page } from 'puppeteer-core';
import { build, type InlineConfig, type PreviewServer, preview } from 'vite';
import { SLOWDOWN } from '../../scripts/slowdown';
import { launchBrowser } from './launchBrowser';
import { Person } from './Person';

/** Time in ms in which the largest model is drawn by a slow machine without a graphics card. */
const SHOWN_MS = 30_000 * SLOWDOWN;
const PAGES = resolve(import.meta.dirname, '../../src/renderer');

/** Shows the gallery page, which displays the components without the app. */
export class Gallery {
  readonly person: Person;
  /** Errors reported by the page. */
  readonly errors: string[] = [];

  private constructor(
    private readonly page: Page,
    private readonly browser: Browser,
    private readonly server: PreviewServer,
  ) {
    this.person = new Person(page);
    const note = (error: unknown) => this.errors.push(`${page.url()} ${error}`);
    page.on('pageerror', note);
    page.on('console', (message) => message.type() === 'error' && note(message.text()));
  }

  static async start(): Promise<Gallery> {
    const folder = mkdtempSync(join(tmpdir(), 'dolva-kit-'));
    const config: InlineConfig = {
      configFile: false,
      logLevel: 'error',
      root: PAGES,
      plugins: [react(), tailwind()],
      preview: { host: '127.0.0.1', port: 0 },
      build: {
        outDir: folder,
        emptyOutDir: true,
        minify: false,
        rolldownOptions: { input: join(PAGES, 'kit.html') },
      },
    };
    const [browser] = await Promise.all([launchBrowser(), build(config)]);
    const server = await preview(config);
    server.httpServer.on('close', () => rmSync(folder, { recursive: true, force: true }));
    const page = await browser.newPage();
    await page.goto(`${server.resolvedUrls?.local[0]}kit.html`);
    await page.waitForSelector('[data-gallery=ready]');
    return new Gallery(page, browser, server);
  }

  /** Returns the names of the gallery files, such as `kit/dialogs`. */
  files(): Promise<string[]> {
    return this.page.$$eval('nav a', (links) => links.map(({ textContent }) => textContent));
  }

  async show(file: string): Promise<void> {
    await this.page.evaluate((name) => {
      location.hash = name;
    }, file);
    const shown = await this.page.waitForSelector(
      `:has(> aside [aria-current][href="#${file}"]) > [data-gallery=ready]`,
      { timeout: SHOWN_MS },
    );
    // The handle would keep the elements in memory after they have left the page.
    await shown?.dispose();
  }

  async end(): Promise<void> {
    await this.browser.close();
    await this.server.close();
  }
}
