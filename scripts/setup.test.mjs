import { execFile } from 'node:child_process';
import { cpSync, existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { afterEach, beforeEach, expect, test } from 'vitest';

const run = promisify(execFile);

let above;
let checkout;
beforeEach(() => {
  above = mkdtempSync(join(tmpdir(), 'dolva-setup-'));
  checkout = join(above, 'dolva');
  // The scripts work in the folder above their own.
  cpSync(import.meta.dirname, join(checkout, 'scripts'), { recursive: true });
});
afterEach(() => rmSync(above, { recursive: true }));

function write(path, content) {
  mkdirSync(join(above, path, '..'), { recursive: true });
  writeFileSync(join(above, path), JSON.stringify(content));
}

/** Runs code that uses `setup.mjs` of the checkout, in a process of its own. */
function runScript(code, env = {}) {
  const script = `import * as setup from './setup.mjs';\n${code}`;
  return run(process.execPath, ['--input-type=module', '-e', script], {
    cwd: join(checkout, 'scripts'),
    env: { ...process.env, ...env },
  });
}

test('several starts do the same work only once, and all of them wait for it', async () => {
  const code = `
    import { appendFileSync, readFileSync } from 'node:fs';
    const notes = setup.root + '/notes';
    await setup.once('made/.done', 'state', async () => {
      appendFileSync(notes, 'begun ');
      await new Promise((done) => setTimeout(done, 300));
      appendFileSync(notes, 'done');
    });
    console.log(readFileSync(notes, 'utf8'));`;
  const starts = await Promise.all([1, 2, 3].map(() => runScript(code)));
  for (const { stdout } of starts) expect(stdout).toMatch(/(^|\n)begun done\n$/);
});

test('packages are installed whatever the user’s npm is set to, and those of a project above stay', async () => {
  write('package.json', { workspaces: ['*'] });
  write('node_modules/kept/package.json', { name: 'kept', version: '1.0.0' });
  const manifest = { name: 'dolva', version: '1.0.0', dependencies: { part: 'file:part' } };
  write('dolva/package.json', manifest);
  write('dolva/part/package.json', { name: 'part', version: '1.0.0' });
  const packages = {
    '': manifest,
    'node_modules/part': { resolved: 'part', link: true },
    part: { version: '1.0.0' },
  };
  write('dolva/package-lock.json', { name: 'dolva', version: '1.0.0', lockfileVersion: 3, packages });
  const env = { npm_config_global: 'true', npm_config_dry_run: 'true', npm_config_location: 'global' };
  await runScript("if (!(await setup.npm(['ci']))) process.exit(1);", env);
  expect(existsSync(join(checkout, 'node_modules/part/package.json'))).toBe(true);
  expect(existsSync(join(above, 'node_modules/kept/package.json'))).toBe(true);
});
