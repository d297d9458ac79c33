import type { RhinoLayer, RhinoObject } from '../../../../../shared/cad/rhino/document';
import { foldedText } from '../../../../../shared/foldedText';

export interface LayerRow {
  readonly layer: RhinoLayer;
  /** Nesting level, starting at 0. */
  readonly depth: number;
  readonly children: number;
}

/**
 * Returns the layer tree as rows, with each layer before its sublayers. A layer without a known parent is
 * placed at the top level.
 */
export function flattenRhinoLayers(layers: readonly RhinoLayer[]): readonly LayerRow[] {
  const known = new Set(layers.map(({ id }) => id));
  const below = new Map<string | null, RhinoLayer[]>();
  for (const layer of layers) {
    const parent = layer.parent !== null && known.has(layer.parent) ? layer.parent : null;
    const others = below.get(parent);
    if (others) others.push(layer);
    else below.set(parent, [layer]);
  }
  const rows: LayerRow[] = [];
  const add = (parent: string | null, depth: number): void => {
    for (const layer of below.get(parent) ?? []) {
      rows.push({ layer, depth, children: below.get(layer.id)?.length ?? 0 });
      add(layer.id, depth + 1);
    }
  };
  add(null, 0);
  return rows;
}

/** Returns the given layers and all their sublayers. */
export function withSublayers(rows: readonly LayerRow[], ids: ReadonlySet<string>): ReadonlySet<string> {
  const found = new Set(ids);
  for (const { layer } of rows) if (layer.parent !== null && found.has(layer.parent)) found.add(layer.id);
  return found;
}

/** Layers that contain objects, and layers that contain selected objects. Used by the filters. */
export interface LayerContents {
  readonly used: ReadonlySet<string>;
  readonly selected: ReadonlySet<string>;
}

export function layerContents(
  objects: ReadonlyMap<string, RhinoObject>,
  selected: ReadonlySet<string>,
): LayerContents {
  const layersOf = (ids: Iterable<string>) =>
    new Set(Array.from(ids, (id) => objects.get(id)?.layer).filter((layer) => layer != null));
  return { used: layersOf(objects.keys()), selected: layersOf(selected) };
}

export interface LayerFilter {
  readonly id: string;
  readonly label: string;
  accepts(layer: RhinoLayer, contents: LayerContents): boolean;
}

export const rhinoLayerFilters: readonly LayerFilter[] = [
  { id: 'on', label: 'On Layers', accepts: ({ visible }) => visible },
  { id: 'off', label: 'Off Layers', accepts: ({ visible }) => !visible },
  { id: 'locked', label: 'Locked Layers', accepts: ({ locked }) => locked },
  { id: 'unlocked', label: 'Unlocked Layers', accepts: ({ locked }) => !locked },
  { id: 'objects', label: 'Layers with Objects', accepts: ({ id }, { used }) => used.has(id) },
  { id: 'empty', label: 'Empty Layers', accepts: ({ id }, { used }) => !used.has(id) },
  { id: 'selected', label: 'Selected Layers', accepts: ({ id }, { selected }) => selected.has(id) },
];

export interface LayerView {
  readonly collapsed: ReadonlySet<string>;
  readonly search: string;
  /** Ids of the active filters. A layer is shown if at least one of them accepts it. */
  readonly filters: ReadonlySet<string>;
  /** Sort direction by name, or 0 to show the tree. */
  readonly sort: -1 | 0 | 1;
}

export function visibleLayers(
  rows: readonly LayerRow[],
  { collapsed, search, filters, sort }: LayerView,
  contents: LayerContents,
): readonly LayerRow[] {
  const hidden = new Set<string>();
  const wanted = foldedText(search.trim());
  const chosen = rhinoLayerFilters.filter(({ id }) => filters.has(id));
  const shown = rows.filter(({ layer }) => {
    const isFolded = layer.parent !== null && (collapsed.has(layer.parent) || hidden.has(layer.parent));
    // A search also finds the sublayers of collapsed layers.
    if (isFolded && wanted === '') {
      hidden.add(layer.id);
      return false;
    }
    const isFound = foldedText(layer.path).includes(wanted);
    return isFound && (chosen.length === 0 || chosen.some(({ accepts }) => accepts(layer, contents)));
  });
  return sort === 0 ? shown : shown.sort((a, b) => a.layer.name.localeCompare(b.layer.name) * sort);
}

/** Returns all layers between two rows, including both. */
export function layersBetween(rows: readonly LayerRow[], from: string, to: string): readonly string[] {
  const ids = rows.map(({ layer }) => layer.id);
  const a = ids.indexOf(from);
  const b = ids.indexOf(to);
  return a < 0 ? [to] : ids.slice(Math.min(a, b), Math.max(a, b) + 1);
}

export function newLayerName(layers: readonly Pick<RhinoLayer, 'name'>[]): string {
  const taken = new Set(layers.map(({ name }) => name));
  let number = 1;
  while (taken.has(`New Layer ${number}`)) number += 1;
  return `New Layer ${number}`;
}
