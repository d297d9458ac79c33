import { Box3, type Object3D, Vector3 } from 'three';
import { mainElements } from '../elements/mainElements';
import { distanceToMove } from './distanceToMove';

/** The unit that a format prescribes, or "auto" to guess it from the size of the model. */
export type UnitHint = 'auto' | 'mm' | 'cm';

// Largest plausible extents of a model whose unit is metres or centimetres. Hardly any building is longer.
const MAX_EXTENT_M = 1500;
const MAX_EXTENT_CM = 5000;

/**
 * Scales a model from another program to metres, and moves it towards the origin if it is far away. Returns the
 * factor by which it was scaled.
 */
export function placeModel(root: Object3D, hint: UnitHint): number {
  root.updateMatrixWorld();
  const parts: { readonly box: Box3 }[] = [];
  root.traverse((object) => {
    if ('geometry' in object) parts.push({ box: new Box3().setFromObject(object) });
  });
  // A single part that was left far away says nothing about the unit.
  const { box } = mainElements(parts);
  if (box.isEmpty()) return 1;
  const factor = factorFor(hint, Math.max(...box.getSize(new Vector3())));
  root.scale.multiplyScalar(factor);
  const [x, y, z] = box.getCenter(new Vector3()).multiplyScalar(factor).toArray().map(distanceToMove);
  root.position.sub(new Vector3(x, y, z));
  root.updateMatrixWorld();
  return factor;
}

function factorFor(hint: UnitHint, extent: number): number {
  if (hint === 'mm' || (hint === 'auto' && extent > MAX_EXTENT_CM)) return 0.001;
  if (hint === 'cm' || (hint === 'auto' && extent > MAX_EXTENT_M)) return 0.01;
  return 1;
}
