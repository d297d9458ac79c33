import puppeteer, { type Browser } from 'puppeteer-core';

/** Starts a browser for pages that run without the app. */
export function launchBrowser(): Promise<Browser> {
  return puppeteer.launch({
    executablePath: process.env.DOLVA_BROWSER,
    args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
  });
}
