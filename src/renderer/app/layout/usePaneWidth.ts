import { useSyncExternalStore } from 'react';
import { useStore } from 'zustand';
import { LayoutStore, type PaneSide, shownPaneWidth } from './LayoutStore';

function onResize(listener: () => void) {
  window.addEventListener('resize', listener);
  return () => window.removeEventListener('resize', listener);
}

/** As wide as the window allows, up to what was chosen. */
export function usePaneWidth(side: PaneSide): number {
  const windowWidth = useSyncExternalStore(onResize, () => window.innerWidth);
  return useStore(LayoutStore, (panes) => shownPaneWidth(side, panes, windowWidth));
}
