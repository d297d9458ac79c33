import type { DocumentTab } from '../../app/tabs/EditorTabsStore';
import { TabState } from '../../app/tabs/TabState';
import type { PagePlace } from './pagePlace';

/** The last view of a document, restored when its tab is shown again or its file has changed. */
export interface KeptView {
  /** Zoom factor that the user chose last. It is kept while the pages fit the width. */
  zoom: number;
  fit: boolean;
  /** Position at the top left of the view. */
  place: PagePlace | null;
  /** The last input of the tab that was followed, such as the page of a link. */
  handledData?: DocumentTab['data'];
}

export const keptViews = new TabState<KeptView>(() => ({ zoom: 1, fit: true, place: null }));
