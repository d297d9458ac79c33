import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { expect, test } from 'vitest';
import type { GuestClick } from '../../shared/guestWire';
import { Notice, Question } from '../../shared/lifecycle';
import type { BrowserDownload, KeyPress, ShellBrowser, WebView } from '../../shell/browser';
import { ScriptedShell } from '../../shell/scripted/ScriptedShell';
import type { MenuEntry } from '../../shell/shell';
import { createBrowserGuards } from './guards';

const NO_CLICK: GuestClick = {
  link: '',
  media: 'none',
  source: '',
  selection: '',
  isEditable: false,
  edits: [],
};

/** Opens a scripted web view with all guards, and records what happens to it. */
function open() {
  const shell = new ScriptedShell();
  const { page } = shell.windows.createMain();
  const browser: ShellBrowser = {
    permissions: [],
    onDownload: new Notice(),
    downloads: [],
    onEmbed: new Notice(),
    onViewCreated: new Notice(),
  };
  const done: string[] = [];
  const note = (what: string) => () => void done.push(what);
  let menu: readonly MenuEntry[] = [];
  const view: WebView = {
    contentsId: 7,
    host: page,
    canGoBack: true,
    canGoForward: false,
    zoomLevel: 0,
    onNewWindowRefused: new Notice(),
    onNavigate: new Notice(),
    onKeyDown: new Notice(),
    onContextMenu: new Notice(),
    goBack: note('back'),
    goForward: note('forward'),
    reload: note('reload'),
    copyImage: note('copy image'),
    inspect: note('inspect'),
    copyText: (text) => void done.push(`copy ${text}`),
    showMenu: (entries) => {
      menu = entries;
    },
  };
  const guards = createBrowserGuards({
    shell: { browser, system: shell.system },
    platform: 'linux',
    webSearch: 'https://find.example/search',
  });
  guards.start();
  guards.start();
  browser.onViewCreated.emit(view);

  const ask = <Asked>(notice: Notice<[Asked, Question]>, asked: Asked): boolean => {
    const question = new Question();
    notice.emit(asked, question);
    return !question.refused;
  };
  return {
    shell,
    browser,
    view,
    done,
    ask,
    tabs: () => page.pushed.map(([, tab]) => tab),
    press: (key: string) =>
      ask<KeyPress>(view.onKeyDown, { key, keyCode: 0, alt: false, control: true, meta: false }),
    /** Returns the labels of the menu, with disabled entries in brackets. */
    menuOn: (click: Partial<GuestClick>) => {
      view.onContextMenu.emit({ ...NO_CLICK, ...click });
      return menu.map((entry) => {
        if (entry.kind === 'edit') return entry.enabled ? entry.role : `(${entry.role})`;
        if (entry.kind === 'item') return entry.enabled ? entry.label : `(${entry.label})`;
        return '-';
      });
    },
    choose: (label: string) => {
      for (const entry of menu) if (entry.kind === 'item' && entry.label === label) entry.run();
    },
  };
}

test('only web pages and local files can be embedded or opened', () => {
  const { browser, view, ask } = open();
  const embedded = ['https://a.b', 'FILE:///c', 'about:blank'].map((to) => ask(browser.onEmbed, to));
  const left = ['', 'about:config', 'chrome://x', 'data:,x'].map((to) => ask(browser.onEmbed, to));
  expect([embedded, left]).toEqual([Array(3).fill(true), Array(4).fill(false)]);
  expect(ask(view.onNavigate, 'blob:https://a.b/1')).toBe(true);
  expect(ask(view.onNavigate, 'ssh://host')).toBe(false);
  expect(ask(view.onNavigate, 'chrome://settings')).toBe(false);
});

test('a new window opens as a tab, but web sites can’t open local or network files', () => {
  const { view, tabs } = open();
  for (const to of ['https://a.b/', 'mailto:a@b.c', 'file://server/share', 'file:///etc/passwd']) {
    for (const askedBy of ['https://site.example/', '']) view.onNewWindowRefused.emit(to, askedBy);
  }
  expect(tabs()).toEqual(['https://a.b/', 'https://a.b/']);
  view.onNewWindowRefused.emit('file:///work/plan.html', 'file:///work/report.html');
  expect(tabs().at(-1)).toBe('file:///work/plan.html');
});

test('browser shortcuts aren’t passed to the page, and zoom steps add up', () => {
  const { view, press, done, tabs } = open();
  expect(['=', '=', '+', 'r', 'f', 'b'].map(press)).toEqual([false, false, false, false, false, true]);
  expect(view.zoomLevel).toBe(1.5);
  press('0');
  expect(view.zoomLevel).toBe(0);
  expect(done).toEqual(['reload']);
  expect(tabs()).toEqual([{ viewContentsId: 7, action: 'find' }]);
});

test('the menu matches the clicked item', () => {
  const { menuOn, choose, tabs, shell, done } = open();
  expect(menuOn({})).toEqual(['Back', '(Forward)', 'Reload', '-', 'Inspect']);
  expect(menuOn({ media: 'other' })).toEqual(['Inspect']);
  expect(menuOn({ isEditable: true, selection: 'x', edits: ['undo', 'paste'] })).toEqual([
    'undo',
    '(redo)',
    '-',
    '(cut)',
    '(copy)',
    'paste',
    '(select-all)',
    '-',
    'Inspect',
  ]);

  const selection = ' thirty letters and no more: ok ';
  const search = 'Search the Web for “thirty letters and no mo…”';
  expect(menuOn({ selection })).toEqual(['copy', search, '-', 'Inspect']);
  choose(search);
  expect(tabs()).toEqual(['https://find.example/search?q=thirty%20letters%20and%20no%20more%3A%20ok']);

  expect(menuOn({ link: 'mailto:a@b.c', media: 'image', source: 'https://a.b/c.png' })).toEqual([
    '(Open Link in New Tab)',
    '(Open Link in System Browser)',
    'Copy Link Address',
    '-',
    'Open Image in New Tab',
    'Copy Image',
    'Copy Image Address',
    '-',
    'Inspect',
  ]);
  menuOn({ link: 'https://a.b' });
  choose('Open Link in System Browser');
  choose('Copy Link Address');
  expect([shell.openedAddresses, done]).toEqual([['https://a.b'], ['copy https://a.b']]);
});

test('decisions of a local report page are saved next to it, other downloads aren’t', () => {
  const { browser } = open();
  const saved: string[] = [];
  const download = (suggestedName: string, startedBy: string): BrowserDownload => ({
    suggestedName,
    startedBy,
    saveAs: (path) => void saved.push(path),
  });
  const folder = resolve('/work/My audit');
  const report = pathToFileURL(join(folder, 'report.html')).href;
  browser.onDownload.emit(download('audit-decisions.json', report));
  browser.onDownload.emit(download('audit-decisions.json', 'https://site.example/report.html'));
  browser.onDownload.emit(download('audit-decisions.json', 'file:///%ZZ'));
  browser.onDownload.emit(download('other.json', report));
  expect(saved).toEqual([join(folder, 'audit-decisions.json')]);
});
