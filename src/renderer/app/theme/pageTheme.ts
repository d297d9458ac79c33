import type { Stop } from '../../../shared/lifecycle';
import { isTheme, type Theme } from '../../../shared/records/app';

/** Read by the theme script at the next start of the page. */
const STORAGE_KEY = 'dolva.theme';

/** The theme with which the page began, before the stored settings were read. */
export function initialTheme(): Theme {
  try {
    const stored = localStorage.getItem(STORAGE_KEY);
    return isTheme(stored) ? stored : 'system';
  } catch {
    return 'system';
  }
}

export function applyPageTheme(theme: Theme): void {
  const dark = theme === 'dark' || (theme === 'system' && systemPrefersDark());
  const page = document.documentElement;
  page.classList.toggle('dark', dark);
  page.dataset.theme = theme;
  page.style.colorScheme = dark ? 'dark' : 'light';
  try {
    localStorage.setItem(STORAGE_KEY, theme);
  } catch {
    // Only the first moment of the next start is lost with it.
  }
  // The core fixes the window's own preference too, and a page that follows the system would follow that.
  dolva.window.setTheme(theme);
}

export function systemPrefersDark(): boolean {
  return preference().matches;
}

export function onSystemColorSchemeChange(listener: () => void): Stop {
  const query = preference();
  query.addEventListener('change', listener);
  return () => query.removeEventListener('change', listener);
}

function preference(): MediaQueryList {
  return matchMedia('(prefers-color-scheme: dark)');
}
