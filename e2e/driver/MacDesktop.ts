import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { PNG } from 'pngjs';

/** A control of the simulated window, and what happens when it is pressed. */
export interface MacControl {
  readonly title: string;
  press(): Promise<void>;
}

/** Sends its arguments, or its input if there is a script, to the test and prints the response. */
const FORWARD = (url: string) => `#!${process.execPath}
const { readFileSync } = require('node:fs');
const args = process.argv.slice(2);
const body = JSON.stringify(args[0] === '-' ? [readFileSync(0, 'utf8')] : args);
fetch('${url}', { method: 'POST', body }).then(async (answer) => process.stdout.write(await answer.text()));
`;

/** Prints the position of the pointer as long as it runs. */
const POINTER = (file: string) => `while :; do cat '${file}'; sleep 0.05; done`;

/** Simulates the programs of a Mac with which the agent sees and presses the windows of Dolva. */
export class MacDesktop {
  readonly #folder = mkdtempSync(join(tmpdir(), 'dolva-mac-'));
  readonly #server: Server;
  controls: readonly MacControl[] = [];

  private constructor() {
    this.#server = createServer(async (request, response) => {
      let body = '';
      for await (const piece of request) body += piece;
      response.end(await this.#answer(JSON.parse(body)));
    });
  }

  static async start(): Promise<MacDesktop> {
    const desktop = new MacDesktop();
    await new Promise<void>((ready) => desktop.#server.listen(0, '127.0.0.1', ready));
    desktop.#install();
    return desktop;
  }

  /** Environment with which the app runs on this desktop. */
  get env(): Readonly<Record<string, string>> {
    return {
      PATH: `${this.#folder}:${process.env.PATH}`,
      NODE_OPTIONS: `--import ${pathToFileURL(join(import.meta.dirname, 'asOnMac.mjs'))}`,
      MAC_DESKTOP: this.#folder,
    };
  }

  movePointer(x: number, y: number): void {
    writeFileSync(join(this.#folder, 'pointer'), `${x} ${y} 0 0 800 600\n`);
  }

  end(): void {
    this.#server.close();
    rmSync(this.#folder, { recursive: true, force: true });
  }

  #install(): void {
    const folder = this.#folder;
    const helpers = join(folder, 'native', 'ax-helper', 'build');
    mkdirSync(helpers, { recursive: true });
    this.movePointer(400, 300);
    const { port } = this.#server.address() as AddressInfo;
    const helper = join(helpers, 'dolva-ax');
    writeFileSync(helper, FORWARD(`http://127.0.0.1:${port}`), { mode: 0o755 });
    const picture = new PNG({ width: 80, height: 60 });
    picture.data.fill(255);
    writeFileSync(join(folder, 'window.png'), PNG.sync.write(picture));
    const scripts = {
      screencapture: `for file; do :; done; cp '${folder}/window.png' "$file"`,
      osascript: `case "$*" in *mouseLocation*) ${POINTER(join(folder, 'pointer'))};; esac; exec '${helper}' -`,
    };
    for (const [name, script] of Object.entries(scripts)) {
      writeFileSync(join(folder, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
    }
  }

  async #answer([verb = '', ...args]: readonly string[]): Promise<string> {
    if (verb.includes('AXIsProcessTrusted')) return 'true';
    if (verb.includes('CGPreflight')) return 'granted';
    const frame = { x: 0, y: 0, width: 80, height: 60 };
    const elements = this.controls.map(({ title }, index) => ({ ...frame, index, title, role: 'AXButton' }));
    switch (verb) {
      case 'windows':
        return JSON.stringify({ windows: [{ id: 1, owner: 'Dolva', pid: 1, title: 'Dolva', ...frame }] });
      case 'tree':
        return JSON.stringify({ frame, elements });
      case 'check-png':
        return JSON.stringify(frame);
      case 'press':
        await this.controls[Number(args[args.indexOf('--index') + 1])]?.press();
        return JSON.stringify({ ok: true });
      default:
        return '';
    }
  }
}
