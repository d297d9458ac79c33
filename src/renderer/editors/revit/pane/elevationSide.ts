import { createContext, useContext, useState } from 'react';
import type { SideView } from '../../../models/scene/ViewMode';
import { useRevit } from '../editorContext';
import { activeRevitView } from '../store/views';

export interface ElevationSide {
  /** Null while no heights are picked. */
  readonly side: SideView | null;
  setSide(side: SideView): void;
}

export const ElevationSideContext = createContext<ElevationSide>({ side: null, setSide: () => {} });

/** The side of the model on which the Level tool picks heights. */
export const useElevationSide = (): ElevationSide => useContext(ElevationSideContext);

/** Each time that the tool comes to the model it begins in the south. */
export function useNewElevationSide(): ElevationSide {
  const isPicking = useRevit((state) => state.tool === 'level' && activeRevitView(state)?.kind === '3d');
  const [chosen, setSide] = useState<SideView | null>(null);
  if (!isPicking && chosen) setSide(null);
  return { side: isPicking ? (chosen ?? 'south') : null, setSide };
}
