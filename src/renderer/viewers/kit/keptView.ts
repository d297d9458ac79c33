import { perVersion } from '../../app/tabs/perVersion';
import type { PagePlace } from './pagePlace';

/** How a document was last looked at, for when its tab shows again. */
export interface KeptView {
  /** As the user chose it last, also while the pages follow the width. */
  zoom: number;
  fit: boolean;
  /** At the top left of the view. */
  place: PagePlace | null;
}

export const keptViewOf = perVersion<KeptView>(() => ({ zoom: 1, fit: true, place: null }));
