import { Box3, type Object3D, Vector3 } from 'three';
import { mainElements } from '../elements/mainElements';

/** The unit that a format prescribes, or "auto" to guess it from the size of the model. */
export type UnitHint = 'auto' | 'mm' | 'cm';

// Largest plausible extents of a model whose unit is metres or centimetres. Hardly any building is longer.
const MAX_EXTENT_M = 1500;
const MAX_EXTENT_CM = 5000;

/**
 * Distance in metres from the origin beyond which a model is moved. Graphics cards use 32-bit numbers, which
 * differ by half a millimetre there, and by half a metre in a national grid.
 */
const MAX_DISTANCE_M = 5000;
/**
 * The distance in metres by which a model is moved is a multiple of this, so that coordinates stay
 * recognisable.
 */
const MOVE_STEP_M = 1000;

/** Scales a model from another program to metres, and moves it towards the origin if it is far away. */
export function placeModel(root: Object3D, hint: UnitHint): void {
  const box = mainBoxOf(root);
  if (box.isEmpty()) return;
  root.scale.multiplyScalar(factorFor(hint, Math.max(...box.getSize(new Vector3()))));
  moveNearOrigin(root);
}

/** Moves a model towards the origin if it is far away. */
export function moveNearOrigin(root: Object3D): void {
  const [x, y, z] = mainBoxOf(root).getCenter(new Vector3()).toArray().map(moveFor);
  root.position.sub(new Vector3(x, y, z));
  root.updateMatrixWorld();
}

/** Returns the box around a model without parts that were left far away, which say nothing about its unit. */
function mainBoxOf(root: Object3D): Box3 {
  root.updateMatrixWorld();
  const parts: { readonly box: Box3 }[] = [];
  root.traverse((object) => {
    if ('geometry' in object) parts.push({ box: new Box3().setFromObject(object) });
  });
  return mainElements(parts).box;
}

function factorFor(hint: UnitHint, extent: number): number {
  if (hint === 'mm' || (hint === 'auto' && extent > MAX_EXTENT_CM)) return 0.001;
  if (hint === 'cm' || (hint === 'auto' && extent > MAX_EXTENT_M)) return 0.01;
  return 1;
}

const moveFor = (distance: number): number =>
  Math.abs(distance) > MAX_DISTANCE_M ? Math.round(distance / MOVE_STEP_M) * MOVE_STEP_M : 0;
