import { useEffect, useEffectEvent, useState } from 'react';
import type { DocumentTab } from '../../app/tabs/EditorTabsStore';
import { TabState } from '../../app/tabs/TabState';
import type { ElementScene } from '../elements/ElementScene';
import { groundStorey } from '../loading/levels';
import type { Storey } from '../preparedModel';
import type { CameraPlace } from '../scene/ModelViewport';
import type { LoadedModel } from './LoadedModel';

/** The user's settings for viewing a model. */
export interface ModelView {
  readonly mode: '3d' | 'plan';
  /** Storey whose plan is shown, cut a little above its floor. Null until the user chooses one. */
  readonly storey: Storey | null;
  /** Height in metres that the user chose for the cut, or null to use that of the storey. */
  readonly cutHeight: number | null;
  readonly wireframe: boolean;
  /** Ids of the selected elements. */
  readonly selection: readonly string[];
}

interface KeptModelView {
  view: ModelView;
  /** Camera position for each mode, or null if the view hasn't been moved since it was fitted. */
  readonly places: Partial<Record<ModelView['mode'], CameraPlace | null>>;
  /** Data of the tab when it last requested a selection. */
  handledData: DocumentTab['data'];
}

const kept = new TabState<KeptModelView>(() => ({
  view: { mode: '3d', storey: null, cutHeight: null, wireframe: false, selection: [] },
  places: {},
  handledData: undefined,
}));

export const keptModelView = (tab: DocumentTab): KeptModelView => kept.of(tab.id);

export type ChangeModelView = (change: Partial<ModelView>) => void;

/**
 * Returns the view settings of a tab, and a function that changes them. They are kept while other tabs are
 * shown.
 */
export function useModelView(
  tab: DocumentTab,
  loaded: LoadedModel | null,
): readonly [ModelView, ChangeModelView] {
  const [view, setView] = useState(() => keptModelView(tab).view);
  const change: ChangeModelView = (part) => {
    const state = keptModelView(tab);
    state.view = { ...state.view, ...part };
    setView(state.view);
  };
  const showAsked = useEffectEvent((scene: ElementScene) => {
    const state = keptModelView(tab);
    if (tab.data === state.handledData) return;
    state.handledData = tab.data;
    const ids = tab.data?.select;
    if (Array.isArray(ids)) change({ selection: ids.filter((id) => scene.byId.has(id)) });
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: new tab data can request another selection.
  useEffect(() => {
    if (loaded) showAsked(loaded.scene);
  }, [loaded, tab.data]);
  return [view, change];
}

const PLAN_CUT_ABOVE_STOREY_M = 1.2;

/** Returns the storey whose plan is shown. A new version of the file may have other storeys. */
export function planStorey({ storey }: ModelView, storeys: readonly Storey[]): Storey | undefined {
  const named = storeys.filter(({ name }) => name === storey?.name);
  return named.find(({ elevation }) => elevation === storey?.elevation) ?? named[0] ?? groundStorey(storeys);
}

/**
 * Returns the height in metres above which a plan hides the model, or null if it is unknown because there are
 * no storeys.
 */
export function planCutHeight(view: ModelView, storeys: readonly Storey[]): number | null {
  const elevation = planStorey(view, storeys)?.elevation;
  return view.cutHeight ?? (elevation === undefined ? null : elevation + PLAN_CUT_ABOVE_STOREY_M);
}
