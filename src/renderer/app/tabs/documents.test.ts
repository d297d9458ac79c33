import { beforeEach, expect, test, vi } from 'vitest';
import { type FakeDolva, fakeDolva } from '../../dev/fakeDolva';
import { openFileTab, openLinkIfFile } from './documents';
import { cleanTarget, isOpenableTarget } from './targets';

const OUTPUTS = '/home/ada/Dolva/chats/c1/outputs';
const files = new Set(['/work/Plan (alt).pdf', `${OUTPUTS}/report.pdf`, '/work/clean.py']);
let core: FakeDolva;

beforeEach(() => {
  core = fakeDolva({
    fs: {
      // Only the one field is read.
      stat: async (path) => ({ kind: files.has(path) ? 'file' : null }) as never,
    },
    workspace: {
      ensure: async () => ({ root: '/c1', outputs: OUTPUTS, intermediate: '/c1/i', subagents: '/c1/s' }),
    },
    app: { openPath: async () => '', showInFolder: async () => {}, openExternal: async () => {} },
  });
  globalThis.dolva = core.api;
});

test.each([
  ['/work/Plan (alt).pdf', 'app.openPath', '/work/Plan (alt).pdf'],
  ['`report.pdf`,', 'app.openPath', `${OUTPUTS}/report.pdf`],
  ['https://example.org/a_(x)', 'app.openExternal', 'https://example.org/a_(x)'],
  // What the agent names must never run by a click.
  ['/work/clean.py', 'app.showInFolder', '/work/clean.py'],
])('%s goes to %s', async (target, method, path) => {
  openFileTab(target, { chatId: 'c1' });
  await vi.waitFor(() =>
    expect(core.calls.filter((call) => call.method.startsWith('app.'))).toEqual([{ method, args: [path] }]),
  );
});

test('only what names a file or an address is a link', () => {
  expect(['notes.md', '~/x', 'C:\\x', 'file:///a%20b'].every(isOpenableTarget)).toBe(true);
  expect(openLinkIfFile('mailto:ada@office.pdf')).toBe(false);
  expect(openLinkIfFile('an ordinary text')).toBe(false);
  expect(core.calls).toEqual([]);
});

test.each([
  ['(see plan.pdf).', 'see plan.pdf'],
  ['"Plan (alt)"', 'Plan (alt)'],
  ['file:///C:/My%20plans/a.pdf', 'C:/My plans/a.pdf'],
])('%s is cleaned to %s', (text, target) => {
  expect(cleanTarget(text)).toBe(target);
});
