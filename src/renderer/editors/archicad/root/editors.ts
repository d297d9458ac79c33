import { Notice, Owner, type Stop } from '../../../../shared/lifecycle';
import { EditorTabsStore } from '../../../app/tabs/EditorTabsStore';
import { TabState } from '../../../app/tabs/TabState';
import type { PlanCanvasHandle } from '../../../plans/canvas/planCanvasTypes';
import type { PlanView } from '../../../plans/planTypes';
import type { ArchicadEditor } from '../editorTypes';
import { createArchicadEdits } from '../edits/createArchicadEdits';
import { followNavigator } from '../palettes/navigator/followNavigator';
import { createAreaSelection } from '../picking/areaSelection';
import { createArchicadEditorStore } from '../store/createArchicadEditorStore';
import { activeView } from '../store/readers';
import { followDrawSettings } from '../tools/settings/followDrawSettings';
import { createToolSession, endUnavailableTools, noPlacedElements } from '../tools/toolSession';
import { ArchicadUiPrefs } from '../uiPrefs';
import { followDocument } from './followDocument';
import { followModel3d } from './followModel3d';
import { keepEntered } from './keepEntered';
import { mirrorSelection } from './mirrorSelection';

export interface ArchicadTabEditor extends ArchicadEditor {
  /** Last position and zoom of each drawing. All stories share one; every other view has its own. */
  readonly planViews: Map<string, PlanView | null>;
  bindCanvas(canvas: PlanCanvasHandle): Stop;
  readonly end: Stop;
}

function createArchicadEditor(src: string): ArchicadTabEditor {
  const owner = new Owner(`Archicad editor of ${src}`);
  const store = createArchicadEditorStore(src);
  const edits = createArchicadEdits(store);
  owner.own(edits.end);
  const placed = noPlacedElements();
  const tools = createToolSession(store, edits, placed);
  owner.own(() => tools.dispose());
  owner.own(endUnavailableTools(store, tools));
  owner.own(followDrawSettings(store, placed));
  owner.own(mirrorSelection(store));
  owner.own(keepEntered(store));
  const project = followDocument(store);
  owner.own(project.end);
  void ArchicadUiPrefs.getState().hydrate();
  let canvas: PlanCanvasHandle | null = null;
  let model: ReturnType<ArchicadEditor['model']> = null;
  const shownModel = () => (activeView(store.getState())?.kind === '3d' ? model : null);
  owner.own(followModel3d(store, shownModel));
  const navigator = followNavigator(store, edits, () => canvas !== null);
  owner.own(navigator.end);
  const areas = createAreaSelection(store, () => canvas);
  owner.own(areas.end);
  return {
    src,
    store,
    edits,
    tools,
    navigator,
    areas,
    async refresh() {
      await project.refresh();
      const { modelReady, setModelRevision } = store.getState();
      // The user may have noticed a change that was not reported, so the model is always exported again.
      if (modelReady) setModelRevision(null);
      else model?.reload();
    },
    retry: project.retry,
    canvas: () => canvas,
    model: shownModel,
    bindModel(shown) {
      model = shown;
      return () => {
        if (model === shown) model = null;
      };
    },
    drawn: new Notice(),
    planViews: new Map(),
    bindCanvas(handle) {
      canvas = handle;
      return () => {
        if (canvas === handle) canvas = null;
      };
    },
    end: owner.end,
  };
}

/**
 * Editors of all tabs. They stay alive while another tab is active, with their held edits and the user's
 * settings.
 */
export const archicadEditors = new TabState(
  (tabId) => {
    const tab = EditorTabsStore.getState().tabs.find(({ id }) => id === tabId);
    return createArchicadEditor(tab?.src ?? '');
  },
  (editor) => editor.end(),
  { endsWithName: true },
);
