import type { Stop } from '../../../shared/lifecycle';
import { isTheme, type Theme } from '../../../shared/records/app';
import { darkPreference, markPage, rememberedTheme, rememberTheme } from './pageMarks';

/** The theme with which the page began, before the stored settings were read. */
export function initialTheme(): Theme {
  const remembered = rememberedTheme();
  return isTheme(remembered) ? remembered : 'system';
}

export function applyPageTheme(theme: Theme): void {
  markPage(theme);
  rememberTheme(theme);
  // The core fixes the window's own preference too, and a page that follows the system would follow that.
  dolva.window.setTheme(theme);
}

export function onSystemColorSchemeChange(listener: () => void): Stop {
  const query = darkPreference();
  query.addEventListener('change', listener);
  return () => query.removeEventListener('change', listener);
}
