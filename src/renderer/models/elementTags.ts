import type { Object3D } from 'three';

const tagKey = 'dolvaElement';

export function setElementTag(object: Object3D, tag: string): void {
  object.userData[tagKey] = tag;
}

export function ownElementTag(object: Object3D): string | null {
  const tag: unknown = object.userData[tagKey];
  return typeof tag === 'string' ? tag : null;
}

/**
 * Returns the element that a picked object belongs to: its own tag or that of the nearest tagged ancestor.
 */
export function elementOfObject(object: Object3D): string | null {
  for (let at: Object3D | null = object; at !== null; at = at.parent) {
    const tag = ownElementTag(at);
    if (tag !== null) return tag;
  }
  return null;
}
