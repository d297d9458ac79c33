/** What the theme script and the page's own modules share: where the theme is kept, and what shows it. */

const STORAGE_KEY = 'dolva.theme';

/** Null on a page without storage, too; it then follows the system. */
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
    // Only the first moment of the next start is lost with it.
  }
}

/** Any theme but `dark` and `light` follows the system. */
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
