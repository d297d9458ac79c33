import type { LucideIcon } from 'lucide-react';
import { type ComponentType, createContext, useContext } from 'react';
import type { DocumentTab } from './EditorTabsStore';

/**
 * Describes a viewer for documents. Each viewer has this record in a small module of its own, which imports
 * no heavy code.
 */
export interface Viewer {
  readonly opens: (tab: DocumentTab) => boolean;
  /** Loads the viewer and its libraries. Called when the first tab needs them. */
  readonly load: () => Promise<ComponentType<ViewerProps>>;
  /** Icon for tabs without a local file. Other tabs show the icon of their file. */
  readonly icon: LucideIcon;
  /**
   * Whether the viewer stays mounted while other tabs are visible. Other viewers are unmounted and keep their
   * state in a `TabState`.
   */
  readonly keepsMounted?: boolean;
  /**
   * Whether the viewer detects changes of its file itself. Other viewers are mounted again for each new
   * version.
   */
  readonly followsFile?: boolean;
  /** Whether to ask the user for feedback after some time in such viewers. */
  readonly asksForFeedback?: boolean;
}

export interface ViewerProps {
  readonly tab: DocumentTab;
}

/** Tab of the surrounding viewer. */
export const ViewerContext = createContext<DocumentTab | null>(null);

/** Returns the tab of the surrounding viewer, or null outside a viewer. */
export function useViewerContext(): DocumentTab | null {
  return useContext(ViewerContext);
}
