import { readdirSync, readFileSync } from 'node:fs';
import { join, sep } from 'node:path';
import { root } from './setup.mjs';

/** With code in quotes, or as a folder or module anywhere. */
const NAMES = /`([\w.-]+)(?:\(\))?`|(?<![\w./-])([\w./-]+(?:\/|\.(?:tsx?|mjs)))(?![\w/])/g;

/** Tells every name in ARCHITECTURE.md that the code no longer has; answers whether there is none. */
export function checkGuide() {
  const paths = ['src', 'scripts', 'e2e'].flatMap((top) => [
    `/${top}`,
    ...readdirSync(join(root, top), { recursive: true }).map(
      (path) => `/${top}/${path.replaceAll(sep, '/')}`,
    ),
  ]);
  const isModule = (path) => /\.(?:tsx?|mjs)$/.test(path);
  const code = paths.filter(isModule).map((path) => readFileSync(join(root, path), 'utf8'));
  const isThere = (name) =>
    name.endsWith('/') || isModule(name)
      ? paths.some((path) => path.endsWith(`/${name.replace(/\/$/, '')}`))
      : code.some((text) => text.includes(name));

  const guide = readFileSync(join(root, 'ARCHITECTURE.md'), 'utf8');
  const names = new Set([...guide.matchAll(NAMES)].map(([, quoted, path]) => quoted ?? path));
  const gone = [...names].filter((name) => !isThere(name));
  for (const name of gone) console.error(`ARCHITECTURE.md speaks of ${name}, which is not there.`);
  return gone.length === 0;
}
