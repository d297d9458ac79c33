import type { Surroundings } from '../shared/pageWire';
import type { Connection } from './Connection';
import { screenScale } from './screenScale';
import { followMenuKeys, hideBrowserFeatures } from './windowKeys';

/**
 * Tells the shell what only the page can notice, and keeps the page where it is. A window of the app's own
 * also behaves like one; a tab in the user's browser stays a tab.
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
  // Nothing else tells a page that it was minimised, or that a pointer has moved its window.
  document.addEventListener('visibilitychange', tellBounds);
  document.documentElement.addEventListener('mouseenter', tellBounds);
  followMenuKeys(connection);
  if (isOwnWindow) {
    // The browser then asks, and the shell answers for the user: agent runs may have to stop first.
    addEventListener('beforeunload', (event) => event.preventDefault());
    hideBrowserFeatures();
  }

  stayHere(connection);
}

function surroundings(prefersDark: boolean): Surroundings {
  // The origin of the work area is known to Chromium alone.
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

/** Part of the browser's Navigation API, as far as it is used here. */
interface LeavingEvent extends Event {
  readonly destination: { readonly url: string };
  readonly hashChange: boolean;
  readonly navigationType: string;
}

function stayHere(connection: Connection): void {
  const { navigation } = globalThis as { navigation?: EventTarget };
  navigation?.addEventListener('navigate', (event) => {
    const { destination, hashChange, navigationType } = event as LeavingEvent;
    const here = new URL(location.href);
    const there = new URL(destination.url);
    const stays = there.origin === here.origin && there.pathname === here.pathname;
    if (hashChange || navigationType === 'reload' || stays) return;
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
