import { execFile } from 'node:child_process';
import { generateKeyPairSync } from 'node:crypto';
import {
  copyFileSync,
  cpSync,
  createReadStream,
  existsSync,
  mkdirSync,
  readFileSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join, resolve } from 'node:path';
import { promisify } from 'node:util';
import puppeteer from 'puppeteer-core';
import { expect, onTestFinished, test } from 'vitest';
import { App } from './driver/App';
import { Machine } from './driver/AppProcess';

const ROOT = resolve(import.meta.dirname, '..');
const run = promisify(execFile);

/** Packs copies of the app with any version number, and serves the latest one as an update. */
class Publisher {
  readonly requestedUrls: string[] = [];
  readonly #sources: string;
  readonly #key: string;
  readonly #server: Server;
  /** Whether the server sends only half of the program and then stalls. */
  stalls = false;

  constructor(folder: string) {
    this.#sources = join(folder, 'sources');
    this.#key = join(folder, 'release.pem');
    for (const name of [
      'src',
      'scripts',
      'docs/pictures',
      'README.md',
      'package.json',
      'package-lock.json',
    ]) {
      cpSync(join(ROOT, name), join(this.#sources, name), { recursive: true });
    }
    mkdirSync(join(this.#sources, '.cache/pack'), { recursive: true });
    // Shared with the original sources, so that nothing is installed or compiled again.
    for (const name of ['node_modules', '.cache/node', '.cache/pack/app', '.cache/pack/supplies']) {
      symlinkSync(join(ROOT, name), join(this.#sources, name));
    }
    const plugin = join(folder, 'add-ons/rhino/dist/dolva-rhino/1.3.0/net7');
    mkdirSync(plugin, { recursive: true });
    writeFileSync(join(plugin, 'Dolva.rhp'), 'plug-in');
    const { privateKey } = generateKeyPairSync('ed25519');
    writeFileSync(this.#key, privateKey.export({ format: 'pem', type: 'pkcs8' }));
    this.#server = createServer(({ url = '' }, response) => {
      this.requestedUrls.push(url);
      const file = join(this.#sources, 'packed', url);
      const { size } = statSync(file);
      response.writeHead(200, { 'content-length': size });
      const stalls = this.stalls && url === '/Dolva';
      createReadStream(file, { end: stalls ? size / 2 : size }).pipe(response, { end: !stalls });
    });
  }

  async open(): Promise<void> {
    await new Promise<void>((done) => this.#server.listen(0, '127.0.0.1', done));
  }

  /** Packs the app with a new version number and no other changes. */
  async pack(version: string): Promise<string> {
    const manifest = join(this.#sources, 'package.json');
    writeFileSync(manifest, JSON.stringify({ ...JSON.parse(readFileSync(manifest, 'utf8')), version }));
    const { port } = this.#server.address() as AddressInfo;
    const env = { DOLVA_UPDATE_FEED: `http://127.0.0.1:${port}/`, DOLVA_RELEASE_KEY: this.#key };
    await run(process.execPath, [join(this.#sources, 'scripts/pack.mjs')], {
      env: { ...process.env, ...env },
    });
    return join(this.#sources, 'packed/Dolva');
  }

  end(): void {
    this.#server.close();
    this.#server.closeAllConnections();
  }
}

/**
 * Returns the version of the app that is running on the machine, or null if none responds. With `ends`, also
 * closes the app.
 */
async function runningVersion(machine: Machine, { ends = false } = {}): Promise<string | null> {
  try {
    const [port, path] = readFileSync(join(machine.userData, 'browser/DevToolsActivePort'), 'utf8').split(
      '\n',
    );
    const browser = await puppeteer.connect({ browserWSEndpoint: `ws://127.0.0.1:${port}${path}` });
    const [page] = (await browser.pages()).filter((found) => found.url().includes('/page/'));
    const version = await page?.evaluate(async () => (await dolva.app.info()).app_version);
    if (ends) await page?.close({ runBeforeUnload: true });
    await browser.disconnect();
    return version ?? null;
  } catch {
    // The app is starting or ending.
    return null;
  }
}

// Packs the app twice, which takes several minutes.
test.runIf(process.env.DOLVA_PACKED)(
  'a packed build updates itself, even if it was killed during the download',
  async () => {
    const machine = new Machine();
    onTestFinished(() => machine.remove());
    // Some users keep their cache on another disk.
    const caches = join(machine.folder, 'caches');
    mkdirSync(caches);
    symlinkSync(caches, join(machine.home, '.cache'));
    const publisher = new Publisher(machine.folder);
    onTestFinished(() => publisher.end());
    await publisher.open();
    const program = join(machine.folder, 'Dolva');
    copyFileSync(await publisher.pack('0.1.0'), program);
    await publisher.pack('0.2.0');
    const env = { DOLVA_PACKED: program };

    publisher.stalls = true;
    const killed = await App.start({ machine, env });
    const { rhino } = await killed.person.page.evaluate(() => dolva.plugins.status());
    expect(rhino.version).toBe('1.3.0');
    await expect.poll(() => publisher.requestedUrls, { timeout: 30_000 }).toContain('/Dolva');
    await killed.process.stop('SIGKILL');

    publisher.stalls = false;
    publisher.requestedUrls.length = 0;
    await App.start({ machine, env });
    expect(await runningVersion(machine)).toBe('0.1.0');
    await expect.poll(() => runningVersion(machine), { timeout: 30_000, interval: 500 }).toBe('0.2.0');

    // The new version also checks for updates and finds none.
    const looks = () => publisher.requestedUrls.filter((url) => url === '/latest.json').length;
    const before = looks();
    await expect.poll(looks, { timeout: 30_000 }).toBeGreaterThan(before + 1);
    expect(publisher.requestedUrls.filter((url) => url === '/Dolva')).toHaveLength(1);
    expect(await runningVersion(machine, { ends: true })).toBe('0.2.0');
    await expect
      .poll(() => existsSync(join(machine.userData, 'instance.sock')), { timeout: 10_000 })
      .toBe(false);
  },
  600_000,
);
