import { useSyncExternalStore } from 'react';
import { useStore } from 'zustand';
import { onWindowResize } from '../../kit/window/onWindowResize';
import { LayoutStore, type PaneSide, shownPaneWidth } from './LayoutStore';

/** Returns the chosen width of a pane, limited by the width of the window. */
export function usePaneWidth(side: PaneSide): number {
  const windowWidth = useSyncExternalStore(onWindowResize, () => window.innerWidth);
  return useStore(LayoutStore, (panes) => shownPaneWidth(side, panes, windowWidth));
}
