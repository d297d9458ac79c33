import type { KeyChord } from './command';

/** Keyboard shortcuts of the app that also work while a web page in a tab has the focus, as in every browser. */
export const PAGE_KEYS = {
  closeTab: 'Mod+W',
  openSettings: 'Mod+,',
  nextPane: 'F6',
  previousPane: 'Shift+F6',
} as const satisfies Readonly<Record<string, KeyChord>>;

/** Works in web pages from local files only, since other pages have no file to rename. */
export const RENAME_KEY = 'F2' satisfies KeyChord;
