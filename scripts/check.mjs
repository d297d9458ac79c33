import { spawn } from 'node:child_process';
import { resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { checkBorders } from './borders.mjs';
import { checkGuide } from './guide.mjs';
import { root, setUp } from './setup.mjs';

/** Types and lint side by side, the pages' borders and what ARCHITECTURE.md names; answers whether all are content. */
export async function check() {
  const run = (program, ...args) =>
    new Promise((done) => {
      spawn(process.execPath, [resolve(root, 'node_modules', program), ...args], {
        cwd: root,
        stdio: 'inherit',
      }).on('exit', (code) => done(code === 0));
    });
  const results = await Promise.all([
    checkBorders(),
    checkGuide(),
    run('typescript/bin/tsc', '-b'),
    run('@biomejs/biome/bin/biome', 'check', '--error-on-warnings'),
  ]);
  return results.every(Boolean);
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  setUp({ needsBrowser: false, needsBuild: false });
  process.exit((await check()) ? 0 : 1);
}
