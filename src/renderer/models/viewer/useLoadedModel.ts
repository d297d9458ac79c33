import { useLayoutEffect, useState } from 'react';
import { type DocumentTab, EditorTabsStore, fileVersionOf } from '../../app/tabs/EditorTabsStore';
import { KeptModels } from './KeptModels';
import type { LoadedModel } from './LoadedModel';
import { loadModel } from './loadModel';
import type { ViewerLoadState } from './ViewerLoadState';

export const keptTabModels = new KeptModels<LoadedModel>();

/** Null also when the file has changed since. */
function takeKept(tabId: string, version: number): LoadedModel | null {
  const model = keptTabModels.take(tabId);
  if (model?.fileVersion === version) return model;
  model?.dispose();
  return null;
}

/** Loads the model of a tab once there is something to show it in. */
export function useLoadedModel(tab: DocumentTab, enabled: boolean) {
  const [state, setState] = useState<ViewerLoadState>({ phase: 'preparing' });
  /** A new one starts over. */
  const [attempt, setAttempt] = useState({ loadAnyway: false });

  // Before the page is painted, so that a model that was kept shows at once.
  // biome-ignore lint/correctness/useExhaustiveDependencies: a tab that is only called otherwise keeps its model.
  useLayoutEffect(() => {
    if (!enabled || tab.src === undefined) return;
    const loading = new AbortController();
    const { signal } = loading;
    const version = fileVersionOf(tab, EditorTabsStore.getState());
    const tell = (next: ViewerLoadState) => {
      if (!signal.aborted) setState(next);
    };
    const finish = (end: ViewerLoadState) => {
      tell(end);
      if (end.phase !== 'ready') return;
      end.model.fileVersion = version;
      const keep = () => keptTabModels.keep(tab.id, end.model);
      if (signal.aborted) keep();
      else signal.addEventListener('abort', keep);
    };
    const kept = takeKept(tab.id, version);
    if (kept) finish({ phase: 'ready', model: kept });
    else void loadModel(tab.src, { ...attempt, signal, tell }).then(finish);
    return () => loading.abort();
  }, [tab.id, tab.src, enabled, attempt]);

  return {
    state,
    retry: () => setAttempt({ loadAnyway: false }),
    loadAnyway: () => setAttempt({ loadAnyway: true }),
  };
}
