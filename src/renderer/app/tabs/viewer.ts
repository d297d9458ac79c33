import type { LucideIcon } from 'lucide-react';
import { type ComponentType, createContext, useContext } from 'react';
import type { DocumentTab } from './EditorTabsStore';

/** Whatever shows documents in tabs. Its record lies in a file of its own, which loads nothing heavy. */
export interface Viewer {
  readonly opens: (tab: DocumentTab) => boolean;
  /** Brings the viewer's module, and the library behind it, with the first tab that needs them. */
  readonly load: () => Promise<ComponentType<ViewerProps>>;
  /** Of tabs that have no local file, whose own icon would stand for them. */
  readonly icon: LucideIcon;
  /** Lives on behind other tabs. All others go when another tab shows; what they keep is in a `TabState`. */
  readonly keepsMounted?: boolean;
  /** Sees by itself when its file changes. All others start anew with each version of it. */
  readonly followsFile?: boolean;
  /** Whoever has worked with such viewers for a while is asked what does not work. */
  readonly asksForFeedback?: boolean;
}

export interface ViewerProps {
  readonly tab: DocumentTab;
}

/** The tab that the surrounding viewer shows. */
export const ViewerContext = createContext<DocumentTab | null>(null);

/** Null outside a viewer. */
export function useViewerContext(): DocumentTab | null {
  return useContext(ViewerContext);
}
