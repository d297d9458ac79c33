import type { Surroundings } from '../shared/pageWire';
import type { Connection } from './Connection';
import { screenScale } from './screenScale';
import { followMenuKeys, hideBrowserFeatures } from './windowKeys';

/**
 * Reports changes that only the page can detect to the shell, and prevents navigation to other pages. In a
 * window of the app, it also disables browser features that desktop apps don't have. A tab in the user's own
 * browser keeps them.
 */
export function followWindow(connection: Connection, isOwnWindow: boolean): void {
  const dark = matchMedia('(prefers-color-scheme: dark)');
  const tellSurroundings = () => connection.post(['surroundings', surroundings(dark.matches)]);
  tellSurroundings();
  dark.addEventListener('change', tellSurroundings);

  addEventListener('load', () => connection.post(['window', 'ready']));
  addEventListener('focus', () => connection.post(['window', 'focus']));
  const tellBounds = () => connection.post(['window', 'bounds']);
  addEventListener('resize', () => {
    tellBounds();
    tellSurroundings();
  });
  // Pages get no direct event when their window is minimized or moved.
  document.addEventListener('visibilitychange', tellBounds);
  document.documentElement.addEventListener('mouseenter', tellBounds);
  followMenuKeys(connection);
  if (isOwnWindow) {
    // This makes the browser ask before it closes the page. The shell answers for the user, because running
    // agents may have to be stopped first.
    addEventListener('beforeunload', (event) => event.preventDefault());
    hideBrowserFeatures();
  }

  stayHere(connection);
}

function surroundings(prefersDark: boolean): Surroundings {
  // Only Chromium provides the origin of the work area.
  const { availLeft = 0, availTop = 0 } = screen as Screen & { availLeft?: number; availTop?: number };
  return {
    screen: {
      width: screen.width,
      height: screen.height,
      workX: availLeft,
      workY: availTop,
      workWidth: screen.availWidth,
      workHeight: screen.availHeight,
      scale: screenScale(devicePixelRatio, outerWidth, innerWidth),
    },
    prefersDark,
  };
}

/** The properties of the Navigation API's event that are used here. */
interface LeavingEvent extends Event {
  readonly destination: { readonly url: string };
  readonly hashChange: boolean;
  readonly navigationType: string;
}

function stayHere(connection: Connection): void {
  const { navigation } = globalThis as { navigation?: EventTarget };
  navigation?.addEventListener('navigate', (event) => {
    const { destination, hashChange, navigationType } = event as LeavingEvent;
    const current = new URL(location.href);
    const target = new URL(destination.url);
    const isSamePage = target.origin === current.origin && target.pathname === current.pathname;
    if (hashChange || navigationType === 'reload' || isSamePage) return;
    event.preventDefault();
    connection.post(['leave-refused', destination.url]);
  });

  const refuseWindow = (address: string) => connection.post(['new-window-refused', address]);
  window.open = (address) => {
    if (address) refuseWindow(new URL(address, location.href).href);
    return null;
  };
  for (const type of ['click', 'auxclick'] as const) {
    addEventListener(type, (event) => {
      const link = event.target instanceof Element ? event.target.closest('a[href]') : null;
      if (!(link instanceof HTMLAnchorElement) || event.defaultPrevented) return;
      const opensWindow =
        (link.target !== '' && link.target !== '_self') ||
        event.button === 1 ||
        event.ctrlKey ||
        event.metaKey ||
        event.shiftKey;
      if (!opensWindow) return;
      event.preventDefault();
      refuseWindow(link.href);
    });
  }
}
