import { useEffect, useEffectEvent, useState } from 'react';
import type { DocumentTab } from '../../app/tabs/EditorTabsStore';
import { TabState } from '../../app/tabs/TabState';
import type { ElementScene } from '../elements/ElementScene';
import type { Storey } from '../preparedModel';
import type { CameraPlace } from '../scene/ModelViewport';
import type { LoadedModel } from './LoadedModel';

/** How a model is looked at. */
export interface ModelView {
  readonly mode: '3d' | 'plan';
  /** The storey's index; its plan is cut a little above the floor. */
  readonly storey: number;
  /** Metres; chosen by hand in place of the storey's. */
  readonly cutHeight: number | null;
  readonly wireframe: boolean;
  /** Ids of elements. */
  readonly selection: readonly string[];
}

interface KeptModelView {
  view: ModelView;
  /** Null while the view is as it was fitted. */
  readonly places: Partial<Record<ModelView['mode'], CameraPlace | null>>;
  /** The tab's data with the last selection that was asked for. */
  asked: DocumentTab['data'];
}

const kept = new TabState<KeptModelView>(() => ({
  view: { mode: '3d', storey: 0, cutHeight: null, wireframe: false, selection: [] },
  places: {},
  asked: undefined,
}));

export const keptModelView = (tab: DocumentTab): KeptModelView => kept.of(tab.id);

export type ChangeModelView = (change: Partial<ModelView>) => void;

/** Outlasts the viewer: another tab may show in between. */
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
    if (tab.data === state.asked) return;
    state.asked = tab.data;
    const ids = tab.data?.select;
    if (Array.isArray(ids)) change({ selection: ids.filter((id) => scene.byId.has(id)) });
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the tab may be asked again to show certain elements.
  useEffect(() => {
    if (loaded) showAsked(loaded.scene);
  }, [loaded, tab.data]);
  return [view, change];
}

const PLAN_CUT_ABOVE_STOREY_M = 1.2;

/** Metres above which a plan hides the model; null when there are no storeys to tell. */
export function planCutHeight({ cutHeight, storey }: ModelView, storeys: readonly Storey[]): number | null {
  // A new version of the file may have fewer.
  const elevation = (storeys[storey] ?? storeys[0])?.elevation;
  return cutHeight ?? (elevation === undefined ? null : elevation + PLAN_CUT_ABOVE_STOREY_M);
}
