import { isTheme } from '../../shared/records/app';
import type { Core } from '../core';
import type { HandlerGroup } from './handler';

export function windowHandlers(core: Core) {
  return {
    WIN_MINIMIZE: ({ window }) => window.minimize(),
    WIN_MAXIMIZE: ({ window }) => (window.state === 'maximized' ? window.restore() : window.maximize()),
    WIN_CLOSE: ({ window }) => window.close(),
    WIN_IS_MAXIMIZED: ({ window }) => window.state === 'maximized',
    WIN_IS_FULLSCREEN: ({ window }) => window.state === 'fullscreen',
    WIN_SET_THEME: (_caller, theme) => {
      if (isTheme(theme)) core.windows.applyTheme(theme);
    },
  } satisfies HandlerGroup;
}
