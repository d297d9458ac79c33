import type { RhinoLayer, RhinoObject } from '../../../../shared/cad/rhino/document';
import type { RhinoDocState } from '../editorTypes';
import { queuedObjectChanges } from '../scene/queuedLines';

type Layers = Pick<RhinoDocState, 'tier' | 'catalog' | 'localHiddenLayers'>;

/** Whether a layer itself is turned off, regardless of its parent layers. */
export function isRhinoLayerOff({ tier, catalog, localHiddenLayers }: Layers, id: string): boolean {
  const isHiddenHere = tier === 'live' ? undefined : localHiddenLayers.get(id);
  return isHiddenHere ?? catalog?.layers.find((layer) => layer.id === id)?.visible === false;
}

/** Returns a function that tells whether `matches` returns true for a layer or for one of its parent layers. */
function onLayer(
  { catalog }: Layers,
  matches: (id: string, layer: RhinoLayer | undefined) => boolean,
): (object: RhinoObject) => boolean {
  const layers = new Map(catalog?.layers.map((layer) => [layer.id, layer]));
  const results = new Map<string, boolean>();
  const check = (id: string | null): boolean => {
    if (id === null) return false;
    const known = results.get(id);
    if (known !== undefined) return known;
    // Ends the search if a layer is its own ancestor.
    results.set(id, false);
    const layer = layers.get(id);
    const result = matches(id, layer) || check(layer?.parent ?? null);
    results.set(id, result);
    return result;
  };
  return ({ layer }) => check(layer);
}

type Objects = Layers & Pick<RhinoDocState, 'objects'>;

/** Returns a function that tells whether Rhino shows an object, which depends on its layer as well. */
function isShownInRhino(state: Objects): (id: string) => boolean {
  const local = state.tier === 'live' ? null : state.localHiddenLayers;
  const isOnHiddenLayer = onLayer(state, (id, layer) => local?.get(id) ?? layer?.visible === false);
  return (id) => {
    const object = state.objects.get(id);
    return !object || !(object.hidden || isOnHiddenLayer(object));
  };
}

/**
 * Returns a function that tells whether Rhino lets its user select an object. Hidden and locked objects can't be
 * selected, which protects them from all commands.
 */
export function isSelectableInRhino(state: Objects): (id: string) => boolean {
  const isShown = isShownInRhino(state);
  const isOnLockedLayer = onLayer(state, (_id, layer) => layer?.locked === true);
  return (id) => {
    const object = state.objects.get(id);
    return isShown(id) && !(object && (object.locked || isOnLockedLayer(object)));
  };
}

type Visibility = Objects & Pick<RhinoDocState, 'optimisticHidden' | 'pending'>;

/**
 * Returns a function that tells whether an object is visible. Objects with a queued move are hidden, because
 * a preview is drawn at their new position.
 */
export function rhinoVisibilityFilter(state: Visibility): (id: string) => boolean {
  const { deleted, moved } = queuedObjectChanges(state.pending);
  const isShown = isShownInRhino(state);
  return (id) => !state.optimisticHidden.has(id) && !deleted.has(id) && !moved.has(id) && isShown(id);
}
