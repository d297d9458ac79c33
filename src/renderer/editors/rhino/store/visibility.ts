import type { RhinoDocState } from '../editorTypes';

type Visibility = Pick<RhinoDocState, 'catalog' | 'objects' | 'localHiddenLayers' | 'optimisticHidden'>;

/** Tells of an object whether it is shown. */
export function rhinoVisibilityFilter(state: Visibility): (id: string) => boolean {
  const { catalog, objects, localHiddenLayers, optimisticHidden } = state;
  const hiddenLayers = new Set(localHiddenLayers);
  for (const { id, visible } of catalog?.layers ?? []) if (!visible) hiddenLayers.add(id);
  return (id) => {
    if (optimisticHidden.has(id)) return false;
    const object = objects.get(id);
    if (!object) return true;
    return !object.hidden && (object.layer === null || !hiddenLayers.has(object.layer));
  };
}
