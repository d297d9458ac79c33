import type { RhinoDocState } from '../editorTypes';
import { waitingChanges } from '../scene/waitingLines';

type Visibility = Pick<
  RhinoDocState,
  'catalog' | 'objects' | 'localHiddenLayers' | 'optimisticHidden' | 'pending'
>;

/** Tells of an object whether it is shown. What waits to be moved is drawn in its new place instead. */
export function rhinoVisibilityFilter(state: Visibility): (id: string) => boolean {
  const { catalog, objects, localHiddenLayers, optimisticHidden } = state;
  const { deleted, moved } = waitingChanges(state.pending);
  const hiddenLayers = new Set(localHiddenLayers);
  for (const { id, visible } of catalog?.layers ?? []) if (!visible) hiddenLayers.add(id);
  return (id) => {
    if (optimisticHidden.has(id) || deleted.has(id) || moved.has(id)) return false;
    const object = objects.get(id);
    if (!object) return true;
    return !object.hidden && (object.layer === null || !hiddenLayers.has(object.layer));
  };
}
