import { useLayoutEffect, useState } from 'react';
import { flushSync } from 'react-dom';
import { type DocumentTab, EditorTabsStore, fileVersionOf } from '../../app/tabs/EditorTabsStore';
import type { ModelViewport } from '../scene/ModelViewport';
import { KeptModels } from './KeptModels';
import type { LoadedModel } from './LoadedModel';
import { ModelPreview } from './ModelPreview';
import { keptModelView } from './modelView';
import { loadForTab } from './TabLoad';
import type { ViewerLoadState } from './ViewerLoadState';

export const keptTabModels = new KeptModels<LoadedModel>();

/** Returns the kept model of a tab, or null if there is none or the file has changed. */
function takeKept(tabId: string, version: number): LoadedModel | null {
  const model = keptTabModels.take(tabId);
  if (model?.fileVersion === version) return model;
  model?.dispose();
  return null;
}

/** Loads the model of a tab once there is a viewport to show it in. */
export function useLoadedModel(tab: DocumentTab, viewport: ModelViewport | null) {
  const [state, setState] = useState<ViewerLoadState>({ phase: 'preparing' });
  /** Setting a new object loads the model again. */
  const [attempt, setAttempt] = useState({ loadAnyway: false });

  // A layout effect, so that a kept model is part of the first paint.
  // biome-ignore lint/correctness/useExhaustiveDependencies: a tab with another title keeps its model.
  useLayoutEffect(() => {
    if (!viewport || tab.src === undefined) return;
    const showing = new AbortController();
    const { signal } = showing;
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
    else {
      const preview = new ModelPreview(viewport);
      signal.addEventListener('abort', preview.dispose);
      loadForTab(tab, version, attempt, {
        preview,
        tell,
        finish(end) {
          // The user may have moved the view while it showed the preview.
          if (preview.isShown && !viewport.showsMain) keptModelView(tab).places['3d'] = viewport.place;
          // The view gets the model before the preview is removed, so that no frame is empty.
          flushSync(() => finish(end));
          preview.dispose();
        },
      });
    }
    return () => showing.abort();
  }, [tab.id, tab.src, viewport, attempt]);

  return {
    state,
    retry: () => setAttempt({ loadAnyway: false }),
    loadAnyway: () => setAttempt({ loadAnyway: true }),
  };
}
