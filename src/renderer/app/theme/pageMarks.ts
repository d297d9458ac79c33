/** This module is shared by the theme script and the page. It stores the theme and applies it to the page. */

const STORAGE_KEY = 'dolva.theme';

/** Returns the stored theme, or null if there is none or the page has no storage. */
export function rememberedTheme(): string | null {
  try {
    return localStorage.getItem(STORAGE_KEY);
  } catch {
    return null;
  }
}

export function rememberTheme(theme: string): void {
  try {
    localStorage.setItem(STORAGE_KEY, theme);
  } catch {
    // The next start may then briefly show the wrong theme.
  }
}

/** Applies a theme to the page. Any theme other than `dark` and `light` follows the system. */
export function markPage(theme: string): void {
  const dark = theme === 'dark' || (theme !== 'light' && darkPreference().matches);
  const page = document.documentElement;
  page.classList.toggle('dark', dark);
  page.dataset.theme = theme;
  page.style.colorScheme = dark ? 'dark' : 'light';
}

export function darkPreference(): MediaQueryList {
  return matchMedia('(prefers-color-scheme: dark)');
}
