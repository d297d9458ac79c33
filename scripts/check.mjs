import { spawn } from 'node:child_process';
import { resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { checkBorders } from './borders.mjs';
import { checkFileNames, projectFiles } from './fileNames.mjs';
import { checkGuide } from './guide.mjs';
import { root, setUp } from './setup.mjs';

/**
 * Runs the compiler, the lint rules and the project's own checks at the same time; returns whether all pass.
 */
export async function check() {
  const run = (program, ...args) =>
    new Promise((done) => {
      spawn(process.execPath, [resolve(root, 'node_modules', program), ...args], {
        cwd: root,
        stdio: 'inherit',
      }).on('exit', (code) => done(code === 0));
    });
  const files = projectFiles();
  if (!files) {
    console.warn('Git can’t list the files here, so file names and the names in documents aren’t checked.');
  }
  const results = await Promise.all([
    checkBorders(),
    ...(files ? [checkGuide(files), checkFileNames(files)] : []),
    run('typescript/bin/tsc', '-b'),
    run('@biomejs/biome/bin/biome', 'check', '--error-on-warnings'),
  ]);
  return results.every(Boolean);
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  await setUp({ needsBrowser: false, needsBuild: false });
  process.exit((await check()) ? 0 : 1);
}
