import { useStore } from 'zustand';
import { createStore, type StoreApi } from 'zustand/vanilla';
import { useArchicad } from '../editorContext';
import type { ArchicadEditorStore } from '../editorTypes';

/** Progress that the core reports while it reads a project. */
interface ReadingProgress {
  readonly message?: string | undefined;
  readonly hint?: string | undefined;
}

const progressOfTabs = new WeakMap<ArchicadEditorStore, StoreApi<ReadingProgress>>();

export function readingProgressOf(store: ArchicadEditorStore): StoreApi<ReadingProgress> {
  const known = progressOfTabs.get(store);
  if (known) return known;
  const progress = createStore<ReadingProgress>(() => ({}));
  progressOfTabs.set(store, progress);
  return progress;
}

export const useReadingProgress = (): ReadingProgress => useStore(readingProgressOf(useArchicad().store));
