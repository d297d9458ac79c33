import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, relative, sep } from 'node:path';
import { root } from './setup.mjs';

/**
 * Import rules for the folders of the pages: what each folder may import, and advice for when this isn't
 * enough. Only the entry of the page and `workbench/` may import everything. All folders may import `dev/`,
 * which contains helpers for tests and galleries.
 */
const BORDERS = {
  kit: [[], 'What a piece needs of the app comes in as a property, or the piece belongs to the app.'],
  overlay: [[], 'The page over the desktop must load at once.'],
  app: [['kit'], 'Let whoever builds on the app hand in what it needs, as provideChatFolders() does.'],
  picker: [['kit', 'app'], 'File dialogs must work while the rest of the page has failed.'],
  chat: [['kit', 'app'], 'What documents show of a chat, or a chat of them, goes through app/tabs/.'],
  plans: [['kit'], 'Plans draw what they are given; whoever opens them brings files, settings and stores.'],
  models: [
    ['kit', 'app'],
    'Of the app, models use reading files, keeping something for a tab, and renders. All else comes from the viewer or editor that shows them.',
  ],
  viewers: [
    ['kit', 'app', 'chat', 'plans', 'models'],
    'What editors need as well belongs into kit/, app/tabs/ or models/.',
  ],
  look: [
    ['kit', 'app', 'plans', 'models', 'viewers'],
    'It draws pictures for the agent out of sight, whatever the page shows.',
  ],
  'editors/kit': [
    ['kit', 'app', 'chat', 'plans', 'models'],
    'What only one editor has stays in that editor, which hands it in.',
  ],
  'editors/*': [
    ['editors/kit', 'kit', 'app', 'chat', 'plans', 'models'],
    'What two editors need belongs into editors/kit/.',
  ],
};

const FREE = new Set(['', 'workbench']);
const pages = join(root, 'src', 'renderer');

/** Returns the folder whose import rules apply to a file, or "" for files outside these folders. */
function areaOf(path) {
  const [first, second, third] = path.split(sep);
  if (second === undefined) return '';
  return first === 'editors' && third !== undefined ? `editors/${second}` : first;
}

/** Reports all forbidden imports between the folders of the pages. Returns whether there are none. */
export function checkBorders() {
  const complaints = [];
  for (const path of readdirSync(pages, { recursive: true })) {
    const area = areaOf(path);
    if (!/\.tsx?$/.test(path) || FREE.has(area) || area === 'dev') continue;
    const [allowed, advice] = BORDERS[area] ?? (area.startsWith('editors/') ? BORDERS['editors/*'] : []);
    if (!allowed) {
      complaints.push(`src/renderer/${area}/ needs its line in scripts/borders.mjs.`);
      continue;
    }
    // Also finds lazy imports, workers and mocked modules.
    for (const [, target] of readFileSync(join(pages, path), 'utf8').matchAll(/'(\.\.\/[^'\n]+)'/g)) {
      const imported = relative(pages, join(pages, dirname(path), target));
      const other = areaOf(imported);
      if (imported.startsWith('..') || other === area || other === '' || other === 'dev') continue;
      if (allowed.includes(other) || imported.includes('*')) continue;
      complaints.push(`src/renderer/${path} must not import ${imported}. ${advice}`);
    }
  }
  for (const complaint of new Set(complaints)) console.error(complaint);
  return complaints.length === 0;
}
