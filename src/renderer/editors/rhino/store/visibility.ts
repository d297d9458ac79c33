import type { RhinoDocState } from '../editorTypes';
import { queuedObjectChanges } from '../scene/queuedLines';

type Layers = Pick<RhinoDocState, 'tier' | 'catalog' | 'localHiddenLayers'>;

/** Whether a layer itself is turned off, regardless of its parent layers. */
export function isRhinoLayerOff({ tier, catalog, localHiddenLayers }: Layers, id: string): boolean {
  const isHiddenHere = tier === 'live' ? undefined : localHiddenLayers.get(id);
  return isHiddenHere ?? catalog?.layers.find((layer) => layer.id === id)?.visible === false;
}

/** Returns all hidden layers, including the sublayers of layers that are turned off. */
function hiddenLayers({ tier, catalog, localHiddenLayers }: Layers): ReadonlySet<string> {
  const layers = new Map(catalog?.layers.map((layer) => [layer.id, layer]));
  const local = tier === 'live' ? new Map<string, boolean>() : localHiddenLayers;
  const isHidden = (id: string, passed: readonly string[] = []): boolean => {
    const { visible = true, parent = null } = layers.get(id) ?? {};
    if (local.get(id) ?? !visible) return true;
    return parent !== null && !passed.includes(parent) && isHidden(parent, [...passed, id]);
  };
  return new Set([...layers.keys(), ...local.keys()].filter((id) => isHidden(id)));
}

type Visibility = Layers & Pick<RhinoDocState, 'objects' | 'optimisticHidden' | 'pending'>;

/**
 * Returns a function that tells whether an object is visible. Objects with a queued move are hidden, because
 * a preview is drawn at their new position.
 */
export function rhinoVisibilityFilter(state: Visibility): (id: string) => boolean {
  const { objects, optimisticHidden } = state;
  const { deleted, moved } = queuedObjectChanges(state.pending);
  const hidden = hiddenLayers(state);
  return (id) => {
    if (optimisticHidden.has(id) || deleted.has(id) || moved.has(id)) return false;
    const object = objects.get(id);
    if (!object) return true;
    return !object.hidden && (object.layer === null || !hidden.has(object.layer));
  };
}
