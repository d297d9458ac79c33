import puppeteer, { type Browser } from 'puppeteer-core';

/** A browser for pages that are shown without the app. */
export function launchBrowser(): Promise<Browser> {
  return puppeteer.launch({
    executablePath: process.env.DOLVA_BROWSER,
    args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
  });
}
