import type { Stop } from '../../../shared/lifecycle';
import { isTheme, type Theme } from '../../../shared/records/app';
import { darkPreference, markPage, rememberedTheme, rememberTheme } from './pageMarks';

/** Returns the theme with which the page started, before the settings were loaded. */
export function initialTheme(): Theme {
  const remembered = rememberedTheme();
  return isTheme(remembered) ? remembered : 'system';
}

export function applyPageTheme(theme: Theme): void {
  const { documentElement: page } = document;
  const { colorScheme } = page.style;
  markPage(theme);
  if (page.style.colorScheme !== colorScheme) {
    // Text whose colour fades can't be read while its background has already changed. Reading the layout
    // applies the new colours before the transitions are allowed again.
    page.dataset.themeChange = '';
    page.getBoundingClientRect();
    delete page.dataset.themeChange;
  }
  rememberTheme(theme);
  // The core also sets the theme of the native window. This changes the colour preference that a page with
  // the theme `system` follows.
  dolva.window.setTheme(theme);
}

export function onSystemColorSchemeChange(listener: () => void): Stop {
  const query = darkPreference();
  query.addEventListener('change', listener);
  return () => query.removeEventListener('change', listener);
}
