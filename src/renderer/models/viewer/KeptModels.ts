import type { Object3D } from 'three';
import { EditorTabsStore } from '../../app/tabs/EditorTabsStore';
import { TabState } from '../../app/tabs/TabState';
import { releaseDrawing } from '../disposeObjectTree';

/** A model that can wait for its tab. */
export interface KeepableModel {
  readonly root: Object3D;
  /** About what it takes in memory. */
  readonly bytes: number;
  dispose(): void;
}

/** As much memory may models take while other tabs show; beyond it, the one that was left first goes. */
const KEPT_BYTES = 768 * 1024 * 1024;

interface Shelf {
  model: KeepableModel | null;
}

/** Those that hold a model, the oldest first, of all kinds. */
const full = new Set<Shelf>();

function takeFrom<Model extends KeepableModel>(shelf: { model: Model | null }): Model | null {
  const { model } = shelf;
  full.delete(shelf);
  shelf.model = null;
  return model;
}

/** Keeps the models of tabs that are left, so that they show at once when the user comes back. */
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
