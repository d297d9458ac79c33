import { type DocumentTab, EditorTabsStore } from '../../app/tabs/EditorTabsStore';
import { type LoadModelOptions, loadModel } from './loadModel';
import type { ViewerLoadState } from './ViewerLoadState';

/** The view that a model is loaded for. It may be hidden meanwhile. */
interface LoadingView extends Required<Pick<LoadModelOptions, 'preview'>> {
  tell(state: ViewerLoadState): void;
  finish(end: ViewerLoadState): void;
}

interface TabLoad {
  readonly tabId: string;
  readonly version: number;
  readonly stopping: AbortController;
  state: ViewerLoadState;
  view: LoadingView;
}

let running: TabLoad | null = null;

/**
 * Loads the model of a tab. This continues while another tab is visible, because large models take long. It
 * stops when the tab is closed or another model is loaded, so that only one model takes up processor time.
 */
export function loadForTab(
  { id: tabId, src = '' }: DocumentTab,
  version: number,
  { loadAnyway }: Pick<LoadModelOptions, 'loadAnyway'>,
  view: LoadingView,
): void {
  if (running?.tabId === tabId && running.version === version && !running.stopping.signal.aborted) {
    running.view = view;
    view.tell(running.state);
    return;
  }
  running?.stopping.abort();
  const stopping = new AbortController();
  const load: TabLoad = { tabId, version, stopping, state: { phase: 'preparing' }, view };
  running = load;
  const unsubscribe = EditorTabsStore.subscribe(({ tabs }) => {
    if (!tabs.some(({ id }) => id === tabId)) stopping.abort();
  });
  const tell = (state: ViewerLoadState) => {
    load.state = state;
    load.view.tell(state);
  };
  void loadModel(src, { loadAnyway, signal: stopping.signal, tell, preview: view.preview }).then((end) => {
    unsubscribe();
    if (running === load) running = null;
    load.view.finish(end);
  });
}
