/**
 * Runs as a plain script before the page's styles paint, so a dark page never flashes white. It is built on
 * its own and therefore imports nothing; `pageTheme.ts` sets the same marks afterwards.
 */
function applyStoredTheme(): void {
  let theme = 'system';
  try {
    theme = localStorage.getItem('dolva.theme') || theme;
  } catch {
    // A page without storage follows the system.
  }
  const dark = theme === 'dark' || (theme !== 'light' && matchMedia('(prefers-color-scheme: dark)').matches);
  const page = document.documentElement;
  page.classList.toggle('dark', dark);
  page.dataset.theme = theme;
  page.style.colorScheme = dark ? 'dark' : 'light';
}

applyStoredTheme();

export {};
