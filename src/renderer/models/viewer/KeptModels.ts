import type { Object3D } from 'three';
import { EditorTabsStore } from '../../app/tabs/EditorTabsStore';
import { TabState } from '../../app/tabs/TabState';
import { releaseDrawing } from '../disposeObjectTree';

/** A model that can be kept for a hidden tab. */
export interface KeepableModel {
  readonly root: Object3D;
  /** Approximate memory use in bytes. */
  readonly bytes: number;
  dispose(): void;
}

/**
 * Maximum memory for models of hidden tabs, in bytes. Beyond it, the model that was hidden first is disposed
 * of.
 */
const KEPT_BYTES = 768 * 1024 * 1024;

interface Shelf {
  model: KeepableModel | null;
}

/** Shelves of all views that hold a model, oldest first. */
const full = new Set<Shelf>();

function takeFrom<Model extends KeepableModel>(shelf: { model: Model | null }): Model | null {
  const { model } = shelf;
  full.delete(shelf);
  shelf.model = null;
  return model;
}

/** Keeps the models of hidden tabs, so that they appear immediately when the user returns. */
export class KeptModels<Model extends KeepableModel> {
  readonly #shelves = new TabState<{ model: Model | null }>(
    () => ({ model: null }),
    (shelf) => takeFrom(shelf)?.dispose(),
  );

  keep(tabId: string, model: Model): void {
    if (!EditorTabsStore.getState().tabs.some(({ id }) => id === tabId)) {
      model.dispose();
      return;
    }
    releaseDrawing(model.root);
    const shelf = this.#shelves.of(tabId);
    takeFrom(shelf)?.dispose();
    shelf.model = model;
    full.add(shelf);
    let bytes = 0;
    for (const { model: kept } of full) bytes += kept?.bytes ?? 0;
    for (const oldest of full) {
      if (bytes <= KEPT_BYTES) break;
      bytes -= oldest.model?.bytes ?? 0;
      takeFrom(oldest)?.dispose();
    }
  }

  take(tabId: string): Model | null {
    return takeFrom(this.#shelves.of(tabId));
  }
}
