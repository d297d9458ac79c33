import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, relative, sep } from 'node:path';
import { root } from './setup.mjs';

/**
 * Import rules for the folders of the pages: what each folder may import, and advice for when this isn't
 * enough. Only the entry of the page and `workbench/` may import everything. All folders may import `dev/`,
 * which contains helpers for tests and galleries.
 */
const PAGES = {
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

/** What the links to CAD programs may import. */
const BELOW_LINKS = ['handlers', 'workers', 'files', 'os', 'cad', 'modelIndex'];
const OF_LINKS = 'What two links need belongs into cad/. What other parts need of a link, start.ts hands in.';

/**
 * Import rules for the folders of the core, from the lowest to the highest. All folders may import the files
 * directly in `src/main/`, except those that know all parts. Tests may import everything.
 */
const CORE = {
  handlers: [[], 'All parts build on it. What a handler needs of its part comes in as an argument.'],
  workers: [[], 'What a thread does belongs to the part that uses it.'],
  files: [['handlers'], 'What knows projects, chats or CAD documents belongs to their parts.'],
  os: [['handlers', 'files'], 'It offers what the system can do; whoever uses it decides when.'],
  browser: [[], 'It only decides where web pages may go.'],
  terminals: [['handlers', 'os'], 'What the agent needs as well belongs into os/.'],
  explorer: [['handlers', 'files'], 'What other parts need as well belongs into files/.'],
  projectFolders: [['handlers', 'files'], 'What the explorer needs as well belongs into files/.'],
  cad: [['handlers', 'files', 'os'], 'What only one program has stays in its link, which hands it in.'],
  modelIndex: [
    ['handlers', 'workers', 'files', 'projectFolders', 'cad'],
    'What it needs of a program belongs into the IndexAdapter of the link.',
  ],
  archicad: [BELOW_LINKS, OF_LINKS],
  revit: [BELOW_LINKS, OF_LINKS],
  rhino: [BELOW_LINKS, OF_LINKS],
  models: [
    ['handlers', 'files', 'os', 'cad', 'archicad', 'revit', 'rhino'],
    'It chooses who prepares a model. What the links need as well belongs into cad/.',
  ],
  agent: [
    ['handlers', 'workers', 'files', 'os', 'projectFolders', 'modelIndex'],
    'Its tools get other parts handed in, as ToolServices.',
  ],
  updates: [['handlers', 'agent'], 'What an update has to wait for, start.ts hands in.'],
};

/** Returns the folder whose import rules apply to a file, or "" for files outside these folders. */
function areaOf(path) {
  const [first, second, third] = path.split('/');
  if (second === undefined) return '';
  return first === 'editors' && third !== undefined ? `editors/${second}` : first;
}

/**
 * Returns a complaint for each forbidden import between the folders of `src/<layer>/`. Files that match `free`
 * may import everything, and all files may import those that match `open`.
 */
function complaintsIn(layer, borders, free, open) {
  const folder = join(root, 'src', layer);
  const pathOf = (file) => relative(folder, file).replaceAll(sep, '/');
  return readdirSync(folder, { recursive: true }).flatMap((name) => {
    const file = join(folder, name);
    const path = pathOf(file);
    const area = areaOf(path);
    if (!/\.tsx?$/.test(path) || area === '' || free.test(path)) return [];
    const [allowed, advice] = borders[area] ?? (area.startsWith('editors/') ? borders['editors/*'] : []);
    if (!allowed) return `src/${layer}/${area}/ needs its line in scripts/borders.mjs.`;
    // Also finds lazy imports, workers and mocked modules.
    return [...readFileSync(file, 'utf8').matchAll(/'(\.\.\/[^'\n]+)'/g)].flatMap(([, target]) => {
      const imported = pathOf(join(dirname(file), target));
      const other = areaOf(imported);
      const isAllowed = other === area || allowed.includes(other) || open.test(imported);
      if (isAllowed || /^\.\.|\*/.test(imported)) return [];
      return `src/${layer}/${path} must not import ${imported}. ${advice}`;
    });
  });
}

/** Folders of `src/` whose code also runs in pages, where there is no Node. */
const IN_PAGES = ['shared', 'bridge', 'guest', 'renderer'];

/** Matches imports of `src/node/` and of Node's modules, and uses of globals that only Node has. */
const OF_NODE =
  /'(?:node:|(?:\.\.\/)+node\/)[^'\n]+'|\b(?:process|Buffer|global)\.\w+|\b(?:require|setImmediate)\(/g;

/** Returns a complaint for each use of Node in code that runs in pages. Tests may use it. */
function complaintsAboutNode(layer) {
  const folder = join(root, 'src', layer);
  return readdirSync(folder, { recursive: true }).flatMap((name) => {
    if (!/(?<!\.test)\.tsx?$/.test(name)) return [];
    const uses = readFileSync(join(folder, name), 'utf8').match(OF_NODE) ?? [];
    const path = `src/${layer}/${name.replaceAll(sep, '/')}`;
    return uses.map(
      (use) => `${path} must not use ${use}. What needs Node and is shared belongs into src/node/.`,
    );
  });
}

/**
 * Reports all forbidden imports between the folders of the pages and between those of the core, and all uses of
 * Node in code that runs in pages. Returns whether there are none.
 */
export function checkBorders() {
  const complaints = [
    ...IN_PAGES.flatMap(complaintsAboutNode),
    ...complaintsIn('renderer', PAGES, /^(?:workbench|dev)\//, /^(?:dev\/.*|[^/]*)$/),
    ...complaintsIn(
      'main',
      CORE,
      /\.test\.ts$|\/(?:testing|simulated)\//,
      /^(?!(?:core|index|start)$)[^/]*$/,
    ),
  ];
  for (const complaint of new Set(complaints)) console.error(complaint);
  return complaints.length === 0;
}
