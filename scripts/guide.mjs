import { existsSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path/posix';
import { root } from './setup.mjs';

/** Matches names in backticks, and paths of folders or modules. */
const NAMES = /`([\w.-]+)(?:\(\))?`|(?<![\w./-])([\w./-]+(?:\/|\.(?:tsx?|mjs)))(?![\w/])/g;
const IN_COMMENTS = /`([A-Za-z_]\w+)(?:\(\))?`|(?<![\w./-])([\w./-]+\.(?:tsx?|mjs))(?!\w)/g;
const LINKS = /\]\((?!https?:|#)([^)#]+)/g;
const COMMENT = /^\s*(?:\/\/|\/?\*).*$/gm;

const isModule = (path) => /\.(?:tsx?|mjs)$/.test(path);
const namesIn = (text, pattern) =>
  new Set([...text.matchAll(pattern)].map(([, quoted, path]) => quoted ?? path));

/**
 * Reports names in documents and comments that no longer exist in the code, and broken links between
 * documents. Returns whether there are none.
 */
export function checkGuide(files) {
  const places = [...new Set(files.flatMap(placesOf))];
  const texts = new Map(
    files
      .filter((path) => isModule(path) || path.endsWith('.md'))
      .map((path) => [path, readFileSync(join(root, path), 'utf8')]),
  );
  const code = files.filter(isModule).map((path) => texts.get(path).replace(COMMENT, ''));
  const words = new Set(code.flatMap((text) => text.match(/[\w.-]+/g)));
  const exists = (name) =>
    name.endsWith('/') || isModule(name)
      ? places.some((path) => path.endsWith(`/${name.replace(/\/$/, '')}`))
      : words.has(name) || code.some((text) => text.includes(name));

  const complaints = [];
  for (const [path, text] of texts) {
    const names = isModule(path)
      ? namesIn((text.match(COMMENT) ?? []).join('\n'), IN_COMMENTS)
      : [...namesIn(text, NAMES)].filter((name) => isAboutCode(path) || /^(?:src|scripts|e2e)\//.test(name));
    const links = isModule(path) ? [] : [...text.matchAll(LINKS)].map(([, target]) => target);
    const gone = [...names].filter((name) => !exists(name));
    const broken = links.filter((target) => !existsSync(join(root, dirname(path), target)));
    complaints.push(...[...gone, ...broken].map((name) => `${path} names ${name}, which doesn't exist.`));
  }
  for (const complaint of complaints) console.error(complaint);
  if (complaints.length > 0) {
    console.error('Correct these names, or omit the backticks of those that aren’t part of this project.');
  }
  return complaints.length === 0;
}

/** Documents for users and administrators may also mention files and programs outside this project. */
const isAboutCode = (path) => path !== 'README.md' && !path.startsWith('docs/');

/** Returns the path and all its parent folders, each with a leading slash. */
function placesOf(path) {
  const folder = dirname(path);
  return [`/${path}`, ...(folder === '.' ? [] : placesOf(folder))];
}
