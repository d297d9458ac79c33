import { Box3, Vector3 } from 'three';
import type { RhinoPoint } from '../../../../shared/cad/rhino/document';
import type { RhinoDocState } from '../editorTypes';

type Selection = Pick<RhinoDocState, 'gumball' | 'tier' | 'selected' | 'objects' | 'runner'>;

/** Returns the centre of the selected objects that can be moved, or null if the handles must be hidden. */
export function handlesAnchor({ gumball, tier, selected, objects, runner }: Selection): RhinoPoint | null {
  if (!gumball || tier !== 'live' || runner.name !== null) return null;
  const box = new Box3();
  for (const id of selected) {
    const object = objects.get(id);
    if (!object?.bounds || object.locked) continue;
    for (const corner of object.bounds) box.expandByPoint(new Vector3(...corner));
  }
  return box.isEmpty() ? null : box.getCenter(new Vector3()).toArray();
}
