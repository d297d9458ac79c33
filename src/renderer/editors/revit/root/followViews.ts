import { toast } from 'sonner';
import { Owner, type Stop } from '../../../../shared/lifecycle';
import type { RevitDocState, RevitDocStore, RevitOpenView } from '../editorTypes';
import { readRevitCatalog } from '../revitReads';
import { activeRevitView, isPlanKind, isStoryPlanView, storyOf } from '../store/readers';

/** Delay in ms that combines several changes into one request. */
const DELAY_MS = 1000;

/**
 * Returns the view that was active until it or its level was deleted in Revit. Returns null if it still exists,
 * also if the user has closed it.
 */
function deletedView(now: RevitDocState, before: RevitDocState): RevitOpenView | null {
  const view = activeRevitView(before);
  // Closing a view changes neither of them.
  const isRead = now.plan !== before.plan || now.views !== before.views;
  if (!view || !before.plan || !now.plan || !isRead) return null;
  const level = isPlanKind(view.kind) ? storyOf(before.plan, view.story)?.revitId : undefined;
  const isLevelLeft = level === undefined || now.plan.stories.some(({ revitId }) => revitId === level);
  // The id of a level's plan contains its number, which may change.
  const isOpen = isStoryPlanView(view) || now.openViews.some(({ id }) => id === view.id);
  return isLevelLeft && isOpen ? null : view;
}

/**
 * Reads the list of views again when a view has been added, renamed or deleted in Revit, and tells the user if
 * the active one was deleted.
 */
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

  owner.own(
    store.subscribe((now, before) => {
      const deleted = deletedView(now, before);
      if (deleted) toast.message(`“${deleted.title}” is no longer in the project.`);
    }),
  );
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
