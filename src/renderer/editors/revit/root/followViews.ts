import { Owner, type Stop } from '../../../../shared/lifecycle';
import type { RevitDocStore } from '../editorTypes';
import { readRevitCatalog } from '../revitReads';

/** Delay in ms that combines several changes into one request. */
const DELAY_MS = 1000;

/** Reads the list of views again when a view has been added, renamed or deleted in Revit. */
export function followViews(store: RevitDocStore): Stop {
  const state = () => store.getState();
  const { src } = state();
  const owner = new Owner(`views of ${src}`);
  let waiting: ReturnType<typeof setTimeout> | undefined;
  owner.own(() => clearTimeout(waiting));

  async function read(): Promise<void> {
    const catalog = await readRevitCatalog(src, ['views']);
    if (!owner.ended) state().setCatalog(catalog);
  }

  function readSoon(): void {
    clearTimeout(waiting);
    waiting = setTimeout(() => void read(), DELAY_MS);
  }

  const isListed = (id: number) => state().views.some((view) => view.id === id);
  owner.own(
    dolva.models.onRevitEvent(({ path, kind, ids, truncated }) => {
      if (path !== src) return;
      // An undone deletion restores a view that is no longer listed.
      const mayRestore = kind === 'undo' || kind === 'redo';
      if (truncated || mayRestore || ids.some(isListed)) readSoon();
    }),
  );
  owner.own(
    store.subscribe(({ live, catalogLoaded }, before) => {
      const active = live?.activeView?.id;
      // Revit activates each new view.
      if (
        active !== undefined &&
        active !== before.live?.activeView?.id &&
        catalogLoaded &&
        !isListed(active)
      )
        readSoon();
    }),
  );
  return owner.end;
}
