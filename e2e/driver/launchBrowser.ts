import puppeteer, { type Browser } from 'puppeteer-core';
import { SLOWDOWN } from '../../scripts/slowdown';

/** Starts a browser for pages that run without the app. */
export function launchBrowser(): Promise<Browser> {
  return puppeteer.launch({
    timeout: 30_000 * SLOWDOWN,
    executablePath: process.env.DOLVA_BROWSER,
    args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
  });
}
