import { use } from 'react';
import { type DocumentTab, EditorTabsStore } from '../../app/tabs/EditorTabsStore';
import { ElementScene } from '../../models/elements/ElementScene';
import { sampleHouse } from '../../models/testing/sampleHouse';
import { LoadedModel } from '../../models/viewer/LoadedModel';
import { keptTabModels } from '../../models/viewer/useLoadedModel';
import { BimMockViewer } from '../bim/BimMockViewer';
import { ModelViewer } from './ModelViewer';

const tab: DocumentTab = { id: 'house', title: 'house.ifc', kind: 'model', src: '/Projects/house.ifc' };

/** Prepares a model that has already loaded, as when the user returns to its tab. */
async function keepHouse(): Promise<void> {
  const model = sampleHouse();
  const scene = await ElementScene.build(model);
  EditorTabsStore.getState().openTab(tab);
  const prepared = { status: 'ready', app: 'none', path: '/Projects/house.ifc' };
  keptTabModels.keep(tab.id, new LoadedModel(prepared, model, scene));
}

let house: Promise<void> | undefined;

function House() {
  house ??= keepHouse();
  use(house);
  return <ModelViewer tab={tab} />;
}

export default {
  'A model': () => (
    <div className="h-140 overflow-hidden rounded-lg border">
      <House />
    </div>
  ),
  'A file without a viewer of its own': () => (
    <div className="h-110 overflow-hidden rounded-lg border bg-surface">
      <BimMockViewer tab={{ id: 'nwd', title: 'site.nwd', kind: 'bim', src: '/Projects/Harbour/site.nwd' }} />
    </div>
  ),
};
