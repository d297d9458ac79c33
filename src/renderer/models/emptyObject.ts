import type { Object3D } from 'three';

/** Removes all children. The library's own `clear` looks up each of them, which takes minutes for thousands. */
export function emptyObject(object: Object3D): void {
  for (const child of object.children.splice(0)) child.parent = null;
}
