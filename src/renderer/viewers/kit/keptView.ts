import { type DocumentTab, EditorTabsStore, fileVersionOf } from '../../app/tabs/EditorTabsStore';
import { TabState } from '../../app/tabs/TabState';
import type { PagePlace } from './pagePlace';

/** How a document was last looked at, for when its tab shows again. */
export interface KeptView {
  /** As the user chose it last, also while the pages follow the width. */
  zoom: number;
  fit: boolean;
  /** At the top left of the view. */
  place: PagePlace | null;
}

const fresh = (): KeptView => ({ zoom: 1, fit: true, place: null });

const views = new TabState(() => ({ version: 0, view: fresh() }));

/** A new version of the file starts over. */
export function keptViewOf(tab: DocumentTab): KeptView {
  const version = fileVersionOf(tab, EditorTabsStore.getState());
  const kept = views.of(tab.id);
  if (kept.version !== version) Object.assign(kept, { version, view: fresh() });
  return kept.view;
}
