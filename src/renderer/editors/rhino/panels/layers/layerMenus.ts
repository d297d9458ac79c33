import type { RhinoLayer } from '../../../../../shared/cad/rhino/document';
import type { RhinoMenuItem } from '../../sidebar/kit/RhinoContextMenu';
import { toggledIn } from '../../sidebar/kit/values';
import type { Sidebar } from '../../sidebar/sidebarContext';
import { rhinoLayerFilters } from './layerRows';
import type { LayersModel } from './useLayers';

function objectItems(model: LayersModel, layers: readonly RhinoLayer[]): readonly RhinoMenuItem[] {
  const [only] = layers;
  const canTake = model.isLive && layers.length === 1 && model.hasSelectedObjects;
  const isEmpty = layers.length === 0;
  return [
    { label: 'Select Objects', disabled: isEmpty, onClick: () => model.selectObjects(layers) },
    { label: 'Select Sublayer Objects', disabled: isEmpty, onClick: () => model.selectObjects(layers, true) },
    '-',
    { label: 'Change Object Layer', disabled: !canTake, onClick: () => only && model.moveObjects(only) },
    { label: 'Copy Objects to Layer', disabled: !canTake, onClick: () => only && model.copyObjects(only) },
  ];
}

/** Returns the context menu for the clicked layer and the layers selected with it. */
export function rowMenu(
  model: LayersModel,
  clicked: RhinoLayer,
  layers: readonly RhinoLayer[],
): readonly RhinoMenuItem[] {
  const { id } = clicked;
  const ids = layers.map((layer) => layer.id);
  const live = (label: string, onClick: () => unknown, isPossible = true): RhinoMenuItem => ({
    label,
    disabled: !(model.isLive && isPossible),
    onClick: () => void onClick(),
  });
  return [
    ...objectItems(model, layers),
    '-',
    live('New Layer', () => model.beginNew()),
    live('New Sublayer', () => model.beginNew(clicked)),
    '-',
    live('Duplicate Layer', () => model.send('Duplicate layer', [{ op: 'rh.layer.duplicate', id }])),
    live('Duplicate Layer and Objects', () =>
      model.send('Duplicate layer and objects', [{ op: 'rh.layer.duplicate', id, objects: true }]),
    ),
    '-',
    live('One Layer On', () => model.send('One layer on', [{ op: 'rh.layer.one_on', id }])),
    live('Match Properties…', () => model.setMatching(true)),
    '-',
    live('Delete', () => model.remove(layers), !clicked.current),
    live('Rename', () => model.rename(id)),
    '-',
    { label: 'Expand Sublayers', onClick: () => model.setCollapsed(ids, false) },
    { label: 'Collapse Sublayers', onClick: () => model.setCollapsed(ids, true) },
  ];
}

export function layerMenu(model: LayersModel, openPanel: Sidebar['openPanel']): readonly RhinoMenuItem[] {
  const { shown, chosen, contents, view, rows } = model;
  const shownIds = shown.map(({ layer }) => layer.id);
  return [
    { label: 'Layer States', onClick: () => openPanel('layer_states') },
    '-',
    { label: 'Select All', onClick: () => model.choose(new Set(shownIds)) },
    {
      label: 'Select Object Layers',
      disabled: contents.selected.size === 0,
      onClick: () => model.choose(contents.selected),
    },
    {
      label: 'Invert Selection',
      onClick: () => model.choose(new Set(shownIds.filter((id) => !chosen.has(id)))),
    },
    '-',
    ...objectItems(model, model.selected),
    '-',
    {
      label: 'All Layers On',
      disabled: !model.isLive,
      onClick: () => void model.send('All layers on', [{ op: 'rh.layer.all_on' }]),
    },
    '-',
    { label: 'Expand All', onClick: () => model.changeView({ collapsed: new Set() }) },
    {
      label: 'Collapse All',
      onClick: () =>
        model.setCollapsed(
          rows.filter(({ children }) => children > 0).map(({ layer }) => layer.id),
          true,
        ),
    },
    '-',
    {
      label: 'Column Sort',
      checked: view.sort !== 0,
      onClick: () => model.changeView({ sort: view.sort === 0 ? 1 : 0 }),
    },
  ];
}

export const filterMenu = ({ view: { filters }, changeView }: LayersModel): readonly RhinoMenuItem[] => [
  {
    label: 'All Layers',
    checked: filters.size === 0,
    onClick: () => changeView({ filters: new Set() }),
  },
  '-',
  ...rhinoLayerFilters.map(({ id, label }) => ({
    label,
    checked: filters.has(id),
    onClick: () => changeView({ filters: toggledIn(filters, id) }),
  })),
];
