import { useSyncExternalStore } from 'react';
import { useStore } from 'zustand';
import { onWindowResize } from '../../kit/onWindowResize';
import { LayoutStore, type PaneSide, shownPaneWidth } from './LayoutStore';

/** As wide as the window allows, up to what was chosen. */
export function usePaneWidth(side: PaneSide): number {
  const windowWidth = useSyncExternalStore(onWindowResize, () => window.innerWidth);
  return useStore(LayoutStore, (panes) => shownPaneWidth(side, panes, windowWidth));
}
