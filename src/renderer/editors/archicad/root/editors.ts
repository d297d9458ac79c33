import { Notice, Owner, type Stop } from '../../../../shared/lifecycle';
import type { PlanCanvasHandle } from '../../../plans/canvas/planCanvasTypes';
import type { PlanView } from '../../../plans/planTypes';
import { mountedHandle, tabEditors } from '../../kit/tabEditors';
import type { ArchicadEditor, ShownModel } from '../editorTypes';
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
  const project = followDocument(store);
  owner.own(project.end);
  void ArchicadUiPrefs.getState().hydrate();
  const canvas = mountedHandle<PlanCanvasHandle>();
  const model = mountedHandle<ShownModel>();
  const shownModel = () => (activeView(store.getState())?.kind === '3d' ? model.now() : null);
  owner.own(followModel3d(store, shownModel));
  const navigator = followNavigator(store, edits, () => canvas.now() !== null);
  owner.own(navigator.end);
  const areas = createAreaSelection(store, canvas.now);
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
      else model.now()?.reload();
    },
    retry: project.retry,
    canvas: canvas.now,
    bindCanvas: canvas.bind,
    model: shownModel,
    bindModel: model.bind,
    drawn: new Notice(),
    planViews: new Map(),
    end: owner.end,
  };
}

export const archicadEditors = tabEditors(createArchicadEditor);
