import { useLayoutEffect } from 'react';
import type { DocumentTab } from '../../app/tabs/EditorTabsStore';
import type { ModelViewport } from '../scene/ModelViewport';
import type { LoadedModel } from './LoadedModel';
import { keptModelView, type ModelView, planCutHeight } from './modelView';

/** Shows a model in the viewport according to the user's view settings. */
export function useShownModel(
  viewport: ModelViewport | null,
  loaded: LoadedModel | null,
  tab: DocumentTab,
  view: ModelView,
): void {
  const { mode, wireframe, selection } = view;
  const cut = mode === 'plan' && loaded ? planCutHeight(view, loaded.model.storeys) : null;
  const isCut = cut !== null;

  useLayoutEffect(() => {
    if (!viewport || !loaded) return;
    const { scene } = loaded;
    viewport.container.add(scene.root);
    viewport.viewedModel = () => scene;
    return () => {
      viewport.container.remove(scene.root);
      viewport.viewedModel = () => null;
    };
  }, [viewport, loaded]);

  useLayoutEffect(() => {
    if (!viewport || !loaded) return;
    const { places } = keptModelView(tab);
    // A change of the mode also fits the view.
    if (viewport.mode === mode) viewport.fitMain();
    else viewport.setMode(mode);
    if (places[mode]) viewport.place = places[mode];
    return () => {
      places[mode] = viewport.showsMain ? null : viewport.place;
    };
  }, [viewport, loaded, tab, mode]);

  useLayoutEffect(() => {
    viewport?.setCut(cut);
  }, [viewport, cut]);

  useLayoutEffect(() => {
    loaded?.scene.setVisualStyle(wireframe ? 'wireframe' : 'shaded', mode === 'plan');
    loaded?.scene.showInsides(isCut && !wireframe);
    loaded?.scene.setHighlight(new Set(selection), null);
    viewport?.requestRender();
  }, [viewport, loaded, wireframe, mode, isCut, selection]);
}
