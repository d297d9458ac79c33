import type { Object3D } from 'three';

/**
 * Removes all children. The library's `clear` searches for each child, which takes minutes for thousands of
 * them.
 */
export function emptyObject(object: Object3D): void {
  for (const child of object.children.splice(0)) child.parent = null;
}
