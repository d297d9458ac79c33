import { type DocumentTab, EditorTabsStore, fileVersionOf } from '../../app/tabs/EditorTabsStore';
import { TabState } from '../../app/tabs/TabState';
import { releaseDrawing } from '../disposeObjectTree';
import type { LoadedModel } from './LoadedModel';

/** So many models stay in memory while other tabs show; of more, the one that was left first goes. */
const LIMIT = 3;

interface Shelf {
  model: LoadedModel | null;
  /** Of the file that the model was made of. */
  version: number;
}

/** Those that hold a model, the oldest first. */
const full: Shelf[] = [];
const shelves = new TabState<Shelf>(
  () => ({ model: null, version: 0 }),
  (shelf) => empty(shelf)?.dispose(),
);

function empty(shelf: Shelf): LoadedModel | null {
  const { model } = shelf;
  if (model) full.splice(full.indexOf(shelf), 1);
  shelf.model = null;
  return model;
}

const versionOf = (tab: DocumentTab) => fileVersionOf(tab, EditorTabsStore.getState());

/** Keeps the model of a tab that is left, so that it shows at once when the user comes back. */
export function keepModel(tab: DocumentTab, model: LoadedModel, version: number): void {
  const isOpen = EditorTabsStore.getState().tabs.some(({ id }) => id === tab.id);
  if (!isOpen || version !== versionOf(tab)) {
    model.dispose();
    return;
  }
  releaseDrawing(model.scene.root);
  const shelf = shelves.of(tab.id);
  empty(shelf)?.dispose();
  Object.assign(shelf, { model, version });
  full.push(shelf);
  if (full.length > LIMIT && full[0]) empty(full[0])?.dispose();
}

/** Hands over the model that was kept for a tab, unless its file has changed since. */
export function takeKeptModel(tab: DocumentTab): LoadedModel | null {
  const shelf = shelves.of(tab.id);
  const model = empty(shelf);
  if (shelf.version === versionOf(tab)) return model;
  model?.dispose();
  return null;
}
