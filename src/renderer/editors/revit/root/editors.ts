import { Notice, Owner, type Stop } from '../../../../shared/lifecycle';
import { EditorTabsStore } from '../../../app/tabs/EditorTabsStore';
import { TabState } from '../../../app/tabs/TabState';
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
import { keepNote } from './keepNote';

export interface RevitTabEditor extends RevitEditor {
  readonly end: Stop;
}

function createRevitEditor(src: string): RevitTabEditor {
  const owner = new Owner(`Revit editor of ${src}`);
  const store = createRevitDocStore(src);
  const edits = createRevitEdits(store);
  owner.own(edits.end);
  const tools = createToolSession(store, edits, () => RevitLayoutStore.getState().snaps);
  owner.own(() => tools.dispose());
  owner.own(keepNote(store));
  const canvas = shown<NonNullable<ReturnType<RevitEditor['canvas']>>>();
  const model = shown<NonNullable<ReturnType<RevitEditor['model']>>>();
  const picture = shown<NonNullable<ReturnType<RevitEditor['picture']>>>();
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

/** Holds the handle of a component that is mounted only from time to time. */
function shown<Handle>() {
  let current: Handle | null = null;
  return {
    now: () => current,
    bind(handle: Handle): Stop {
      current = handle;
      return () => {
        if (current === handle) current = null;
      };
    },
  };
}

/**
 * Editors of all Revit tabs. They stay in memory while another tab is active, together with waiting edits and
 * settings.
 */
export const revitEditors = new TabState(
  (tabId) => {
    const tab = EditorTabsStore.getState().tabs.find(({ id }) => id === tabId);
    return createRevitEditor(tab?.src ?? '');
  },
  (editor) => editor.end(),
  { endsWithName: true },
);
