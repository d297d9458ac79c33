import { shortcutKey } from '../../shared/shortcutKey';
import type { KeyPress, WebView } from '../../shell/browser';

export type BrowserAction =
  'reload' | 'back' | 'forward' | 'focus-address' | 'find' | 'zoom-in' | 'zoom-out' | 'zoom-reset';

const WITH_MODIFIER: Readonly<Record<string, BrowserAction | undefined>> = {
  r: 'reload',
  '[': 'back',
  ']': 'forward',
  l: 'focus-address',
  f: 'find',
  '=': 'zoom-in',
  '+': 'zoom-in',
  '-': 'zoom-out',
  '0': 'zoom-reset',
};
/** Not used on macOS, where these keys move the text cursor by a word. */
const WITH_ALT: Readonly<Record<string, BrowserAction | undefined>> = {
  arrowleft: 'back',
  arrowright: 'forward',
};
const ZOOM_STEP = 0.5;

export function browserShortcutOf(press: KeyPress, platform: NodeJS.Platform): BrowserAction | null {
  const key = shortcutKey(press).toLowerCase();
  if (key === 'f5') return 'reload';
  if (platform === 'darwin') return (press.meta && WITH_MODIFIER[key]) || null;
  return (press.alt && WITH_ALT[key]) || (press.control && WITH_MODIFIER[key]) || null;
}

export function runBrowserShortcut(view: WebView, action: BrowserAction): void {
  switch (action) {
    case 'reload':
      view.reload();
      return;
    case 'back':
      if (view.canGoBack) view.goBack();
      return;
    case 'forward':
      if (view.canGoForward) view.goForward();
      return;
    case 'zoom-in':
      view.zoomLevel += ZOOM_STEP;
      return;
    case 'zoom-out':
      view.zoomLevel -= ZOOM_STEP;
      return;
    case 'zoom-reset':
      view.zoomLevel = 0;
      return;
    case 'focus-address':
    case 'find':
      // The address field and the find bar are part of the page.
      view.host.push('BROWSER_SHORTCUT', { viewContentsId: view.contentsId, action });
      return;
    default:
      action satisfies never;
  }
}
