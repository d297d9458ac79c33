import { createContext, useContext, useState } from 'react';
import type { SideView } from '../../../models/scene/ViewMode';
import { useRevit } from '../editorContext';
import { activeRevitView } from '../store/readers';

export interface ElevationSide {
  /** Null while no elevation is being picked. */
  readonly side: SideView | null;
  setSide(side: SideView): void;
}

export const ElevationSideContext = createContext<ElevationSide>({ side: null, setSide: () => {} });

/** Returns the side of the model on which the Level tool picks elevations. */
export const useElevationSide = (): ElevationSide => useContext(ElevationSideContext);

/** Keeps the side of the model, which starts at south each time the Level tool is used in the 3D view. */
export function useNewElevationSide(): ElevationSide {
  const isPicking = useRevit((state) => state.tool === 'level' && activeRevitView(state)?.kind === '3d');
  const [chosen, setSide] = useState<SideView | null>(null);
  if (!isPicking && chosen) setSide(null);
  return { side: isPicking ? (chosen ?? 'south') : null, setSide };
}
