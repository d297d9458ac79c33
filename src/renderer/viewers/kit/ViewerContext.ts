import { createContext, useContext } from 'react';
import type { DocumentTab } from '../../app/tabs/EditorTabsStore';

/** The tab that the surrounding viewer shows. */
export const ViewerContext = createContext<DocumentTab | null>(null);

/** Null outside a viewer. */
export function useViewerContext(): DocumentTab | null {
  return useContext(ViewerContext);
}
