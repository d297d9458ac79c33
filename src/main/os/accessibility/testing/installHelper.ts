import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { PNG } from 'pngjs';
import { type RunProcess, runProcess } from '../../process';

const FRAME = { x: 10, y: 20, width: 800, height: 600 };
const CONTROL = { index: 0, role: 'AXButton', title: 'Save', description: 'Saves the plan' };

/** Results for each verb, as printed by the native program. */
const ANSWERS: Readonly<Record<string, unknown>> = {
  resolve: { bundle_id: 'org.plan', name: 'Plan', pid: 7, windows: [{ id: 31, owner: 'Plan', ...FRAME }] },
  windows: { windows: [{ id: 31, owner: 'Plan', pid: 7, title: 'House', ...FRAME }, { id: 0 }, null, {}] },
  tree: { frame: FRAME, elements: [{ ...CONTROL, ...FRAME }, 'no control'] },
  press: { pressed: 'Invoke', role: 'AXButton', title: 'Save', index: 3, focused: true, window_id: 32 },
  capture: { width: 0, height: 0 },
  'check-png': { width: 4, height: 2 },
  integrity: { exists: true, integrity: 'high', self: 'medium', elevated_self: false, blocked: true },
  probe: { uia: true, capture: 'ok', capture_error: '', input_desktop: true, elevated_self: false },
};

const PROGRAM = `#!/usr/bin/env node
const { copyFileSync, readFileSync } = require('node:fs');
const [verb, ...args] = process.argv.slice(2);
if (verb === 'capture') copyFileSync(__dirname + '/window.png', args[args.indexOf('--out') + 1]);
const answer = JSON.parse(readFileSync(__dirname + '/answers.json', 'utf8'))[verb];
console.log('[ax] ' + verb);
console.log(JSON.stringify({ ok: true, ...answer }));
`;

/**
 * Installs a script that accepts the verbs of the native helper and prints the given results. Call it again
 * to change them.
 */
export function installHelper(folder: string, name: string, answers: Readonly<Record<string, unknown>> = {}) {
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, 'answers.json'), JSON.stringify({ ...ANSWERS, ...answers }));
  writeFileSync(join(folder, 'window.png'), pngOf(4, 2, 255));
  writeFileSync(join(folder, name), PROGRAM, { mode: 0o755 });
}

/** Runs an installed script on every system. Windows can't start scripts by themselves. */
export const runHelper: RunProcess = ({ file, args = [], ...options }) =>
  runProcess({ ...options, file: process.execPath, args: [file, ...args] });

/** Returns a PNG image in a single colour. */
export function pngOf(width: number, height: number, alpha: number): Buffer {
  const png = new PNG({ width, height });
  for (let at = 0; at < png.data.length; at += 4) png.data.set([200, 100, 50, alpha], at);
  return PNG.sync.write(png);
}
