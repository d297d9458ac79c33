import { beforeEach, expect, test, vi } from 'vitest';
import { fakeDolva } from '../../dev/fakeDolva';
import { type ShownToasts, spyOnToasts } from '../../dev/spyOnToasts';
import { makeFileTab, openFileTab, openLinkIfFile } from './documents';
import { EditorTabsStore } from './EditorTabsStore';
import { isOnKnownComputer, provideChatFolders } from './fileSearch';
import { cleanTarget } from './targets';

const OUTPUTS = '/c1/outputs';
const files = new Set([
  '/work/Plan (alt).pdf',
  '/work/draft, ',
  `${OUTPUTS}/report.pdf`,
  '/c1/subagents/sub_a/wall.png',
  '/work/plan.txt',
  '/work/offer #2.pdf',
  '/more/2024/plan.txt',
]);
let hasWorkspace: boolean;
let toasts: ShownToasts;

beforeEach(() => {
  toasts = spyOnToasts();
  // The code under test reads only the field `kind`.
  globalThis.dolva = fakeDolva({
    fs: { stat: async (path) => ({ kind: files.has(path) ? 'file' : null }) as never },
  }).api;
  EditorTabsStore.getState().reset();
  hasWorkspace = false;
  provideChatFolders({
    contextOf: () => ({
      workspace: hasWorkspace
        ? { root: '/c1', outputs: OUTPUTS, intermediate: '/c1/i', subagents: '/c1/subagents' }
        : null,
      projectRoots: ['/work', '/more'],
      foreignRoots: ['/ada/work'],
      subagentIds: [],
      subagentFolders: {},
    }),
    async ensureWorkspace() {
      hasWorkspace = true;
      return true;
    },
  });
});

test.each([
  ['/work/Plan (alt).pdf', '/work/Plan (alt).pdf', 'Plan (alt).pdf'],
  ['/work/draft, ', '/work/draft, ', 'draft, '],
  ['Plan (alt).pdf', '/work/Plan (alt).pdf', 'Plan (alt).pdf'],
  ['`report.pdf`,', '/c1/outputs/report.pdf', 'report.pdf'],
  ['/sub_a/wall.png', '/c1/subagents/sub_a/wall.png', 'wall.png'],
  ['https://www.example.org/a_(x)', 'https://www.example.org/a_(x)', 'example.org/a_(x)'],
  ['2024/plan.txt', '/more/2024/plan.txt', 'plan.txt'],
  ['/ada/work/plan.txt', '/work/plan.txt', 'plan.txt'],
  // The tab opens nevertheless, and its viewer reports that the file is missing.
  ['/gone/notes.md.', '/gone/notes.md', 'notes.md'],
])('%s opens %s as “%s”', async (target, src, title) => {
  openFileTab(target, { chatId: 'c1' });
  await vi.waitFor(() => expect(EditorTabsStore.getState().tabs).toMatchObject([{ src, title }]));
  expect(toasts.texts).toEqual([]);
});

test('a file that is found only by the end of its path opens with a notice', async () => {
  openFileTab('2023/plan.txt');
  await vi.waitFor(() => expect(EditorTabsStore.getState().tabs).toMatchObject([{ src: '/work/plan.txt' }]));
  expect(toasts.texts).toEqual(['“2023/plan.txt” was not found']);
});

test.each([
  ['//evil.example/s/secret.png', undefined, false],
  ['\\\\evil.example\\s\\secret.png', undefined, false],
  ['/\\evil.example/s/secret.png', undefined, false],
  ['file://evil.example/s/secret.png', undefined, false],
  ['`//evil.example/s/secret.png`', undefined, false],
  ['\\\\?\\UNC\\evil.example\\s\\secret.png', undefined, false],
  ['\\\\server\\plans\\a.png', '//Server/plans', true],
  ['\\\\server\\plans\\a.png', 'C:\\plans', false],
  ['C:\\plans\\a.png', undefined, true],
  ['file:///work/a.png', undefined, true],
  ['a.png', undefined, true],
])(
  'whether the image %s in a text of the folder %s is read without a click: %s',
  (path, folder, expected) => {
    expect(isOnKnownComputer(path, folder)).toBe(expected);
  },
);

test('a file that is still being searched for when its folder closes doesn’t open in the next one', async () => {
  openFileTab('/work/Plan (alt).pdf');
  EditorTabsStore.getState().reset();
  openFileTab('report.pdf', { chatId: 'c1' });
  await vi.waitFor(() => expect(EditorTabsStore.getState().tabs).not.toEqual([]));
  expect(EditorTabsStore.getState().tabs).toMatchObject([{ title: 'report.pdf' }]);
});

test('only texts that name a file or URL are links', () => {
  expect(['notes.md', '~/x', 'C:\\x', 'file:///a%20b'].every(openLinkIfFile)).toBe(true);
  expect(['mailto:ada@office.pdf', 'version 1.2', ' '].some(openLinkIfFile)).toBe(false);
});

test.each([
  ['/work/Plan (alt).pdf#page=12', '/work/Plan (alt).pdf', { page: 12 }],
  ['plan.txt#costs', '/work/plan.txt', undefined],
  ['/work/offer #2.pdf', '/work/offer #2.pdf', undefined],
  ['https://example.org/a.pdf#page=2', 'https://example.org/a.pdf#page=2', undefined],
])('the link %s opens %s', async (link, src, data) => {
  expect(openLinkIfFile(link)).toBe(true);
  await vi.waitFor(() => expect(EditorTabsStore.getState().tabs).toHaveLength(1));
  const [tab] = EditorTabsStore.getState().tabs;
  expect([tab?.src, tab?.data]).toEqual([src, data]);
});

test('a link to a folder opens the file manager instead of a tab', async () => {
  const showInFolder = vi.fn(async () => {});
  globalThis.dolva = fakeDolva({
    app: { showInFolder },
    fs: { stat: async () => ({ kind: 'folder' }) as never },
  }).api;
  openLinkIfFile('/work/Photos');
  await vi.waitFor(() => expect(showInFolder).toHaveBeenCalledWith('/work/Photos'));
  expect(EditorTabsStore.getState().tabs).toEqual([]);
});

test.each([
  ['/a/Plan.PDF', 'pdf'],
  ['/a/logo.svg', 'image'],
  ['/a/index.html', 'url'],
  ['/a/Makefile', 'text'],
  ['/a/house.RVT', 'bim'],
  ['/a/house.ifc', 'model'],
  ['/a/photo.tif', 'file'],
  ['https://example.org/plan.pdf?page=2', 'pdf'],
  ['https://example.org/letter.docx', 'url'],
])('%s opens in a tab of the kind %s', (src, kind) => {
  expect(makeFileTab(src).kind).toBe(kind);
});

test.each([
  ['(see plan.pdf).', 'see plan.pdf'],
  ['"Plan (alt)"', 'Plan (alt)'],
  ['file:///C:/My%20plans/a.pdf', 'C:/My plans/a.pdf'],
])('%s refers to %s', (text, target) => {
  expect(cleanTarget(text)).toBe(target);
});
