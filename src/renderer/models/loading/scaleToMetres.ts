import { Box3, type Object3D, Vector3 } from 'three';

/** The unit that a format prescribes, or "auto" to guess it from the size of the model. */
export type UnitHint = 'auto' | 'mm' | 'cm';

// Largest plausible extents of a model whose unit is metres or centimetres. Hardly any building is longer.
const MAX_EXTENT_M = 1500;
const MAX_EXTENT_CM = 5000;

export function scaleToMetres(root: Object3D, hint: UnitHint): void {
  root.updateMatrixWorld();
  const box = new Box3().setFromObject(root);
  if (box.isEmpty()) return;
  const factor = factorFor(hint, Math.max(...box.getSize(new Vector3())));
  if (factor === 1) return;
  root.scale.multiplyScalar(factor);
  root.updateMatrixWorld();
}

function factorFor(hint: UnitHint, extent: number): number {
  if (hint === 'mm' || (hint === 'auto' && extent > MAX_EXTENT_CM)) return 0.001;
  if (hint === 'cm' || (hint === 'auto' && extent > MAX_EXTENT_M)) return 0.01;
  return 1;
}
