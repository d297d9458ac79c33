import { Box3, LineSegments, type Object3D, Vector3 } from 'three';
import type { SceneElement } from '../../models/elements/SceneElement';
import { elementOfObject } from '../../models/elementTags';
import { isMesh } from '../../models/loading/isMesh';
import type { ElementDescriptor } from '../../models/preparedModel';

/** Returns the elements that have lines but no faces, such as the curves of a Rhino model. */
export function readCurves(root: Object3D, elements: readonly ElementDescriptor[]): readonly SceneElement[] {
  root.updateWorldMatrix(true, true);
  const lines = new Map<string, LineSegments[]>();
  const hasFaces = new Set<string>();
  root.traverse((object) => {
    const id = elementOfObject(object);
    if (id === null) return;
    if (isMesh(object)) hasFaces.add(id);
    if (!(object instanceof LineSegments)) return;
    const sameElement = lines.get(id);
    if (sameElement) sameElement.push(object);
    else lines.set(id, [object]);
  });
  return elements.flatMap((ref): SceneElement[] => {
    const curves: number[] = [];
    for (const part of hasFaces.has(ref.id) ? [] : (lines.get(ref.id) ?? [])) addPoints(part, curves);
    if (curves.length === 0) return [];
    const box = new Box3().setFromArray(curves);
    return [{ id: ref.id, ref, box, parts: [], curves, edgeStart: 0, edgeCount: 0, visible: true }];
  });
}

const point = new Vector3();

/** Appends all points to one array, because drawings may contain millions of lines. */
function addPoints({ geometry, matrixWorld }: LineSegments, into: number[]): void {
  const { index } = geometry;
  const positions = geometry.getAttribute('position');
  const count = index?.count ?? positions.count;
  for (let at = 0; at < count - (count % 2); at += 1) {
    const { x, y, z } = point
      .fromBufferAttribute(positions, index ? index.getX(at) : at)
      .applyMatrix4(matrixWorld);
    into.push(x, y, z);
  }
}
