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

/** Returns a function that tells whether Rhino shows an object, which depends on its layer as well. */
export function isShownInRhino({
  objects,
  ...layers
}: Layers & Pick<RhinoDocState, 'objects'>): (id: string) => boolean {
  const hidden = hiddenLayers(layers);
  return (id) => {
    const object = objects.get(id);
    return !object || (!object.hidden && (object.layer === null || !hidden.has(object.layer)));
  };
}

type Visibility = Layers & Pick<RhinoDocState, 'objects' | 'optimisticHidden' | 'pending'>;

/**
 * Returns a function that tells whether an object is visible. Objects with a queued move are hidden, because
 * a preview is drawn at their new position.
 */
export function rhinoVisibilityFilter(state: Visibility): (id: string) => boolean {
  const { deleted, moved } = queuedObjectChanges(state.pending);
  const isShown = isShownInRhino(state);
  return (id) => !state.optimisticHidden.has(id) && !deleted.has(id) && !moved.has(id) && isShown(id);
}
