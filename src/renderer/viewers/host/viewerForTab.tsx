import type { ComponentType, ReactNode } from 'react';
import type { DocumentTab } from '../../app/tabs/EditorTabsStore';
import type { TabKind } from '../../app/tabs/tabKinds';
import { UnsupportedFileCard } from './UnsupportedFileCard';

export interface ViewerProps {
  readonly tab: DocumentTab;
}

type Viewer = ComponentType<ViewerProps>;

/**
 * A viewer's module, and the library behind it, load with the first tab that needs them. Kinds that are not
 * listed show a card with what is known of the file.
 */
const VIEWERS: Partial<Record<TabKind, Viewer>> = {};

export function viewerForTab(tab: DocumentTab): ReactNode {
  const Viewer = VIEWERS[tab.kind] ?? UnsupportedFileCard;
  return <Viewer tab={tab} />;
}
