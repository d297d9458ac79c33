import { Notice, Owner, type Stop } from '../../../../shared/lifecycle';
import { mountedHandle, tabEditors } from '../../kit/tabEditors';
import { Alternates } from '../canvas/Alternates';
import type { RevitEditor } from '../editorTypes';
import { createRevitEdits } from '../edits/createRevitEdits';
import { createRevitDocStore } from '../store/createRevitDocStore';
import { createToolSession } from '../tools/toolSession';
import { RevitLayoutStore } from '../uiPrefs';
import { followDocument } from './followDocument';
import { followModel3d } from './followModel3d';
import { followRibbonTab } from './followRibbonTab';
import { followSelection } from './followSelection';
import { followViewPlans } from './followViewPlans';
import { followViews } from './followViews';

export interface RevitTabEditor extends RevitEditor {
  readonly end: Stop;
}

function createRevitEditor(src: string): RevitTabEditor {
  const owner = new Owner(`Revit editor of ${src}`);
  const store = createRevitDocStore(src);
  const model = mountedHandle<NonNullable<ReturnType<RevitEditor['model']>>>();
  const edits = createRevitEdits(store, model.now);
  owner.own(edits.end);
  const tools = createToolSession(store, edits, () => RevitLayoutStore.getState().snaps);
  owner.own(() => tools.dispose());
  const canvas = mountedHandle<NonNullable<ReturnType<RevitEditor['canvas']>>>();
  const picture = mountedHandle<NonNullable<ReturnType<RevitEditor['picture']>>>();
  owner.own(followRibbonTab(store));
  owner.own(followSelection(store));
  owner.own(followViews(store));
  owner.own(followViewPlans(store));
  owner.own(followModel3d(store, model.now));
  const document = followDocument(store, edits, model.now);
  owner.own(document.end);
  return {
    src,
    store,
    edits,
    tools,
    canvas: canvas.now,
    bindCanvas: canvas.bind,
    model: model.now,
    bindModel: model.bind,
    picture: picture.now,
    bindPicture: picture.bind,
    alternates: new Alternates(),
    planViews: new Map(),
    drawn: new Notice(),
    refresh: document.refresh,
    retry: document.retry,
    end: owner.end,
  };
}

export const revitEditors = tabEditors(createRevitEditor);
