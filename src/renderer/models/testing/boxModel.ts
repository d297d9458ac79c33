import { BoxGeometry, Group, type Material, Mesh, MeshStandardMaterial, type Object3D } from 'three';
import { disposeObjectTree } from '../disposeObjectTree';
import { setElementTag } from '../elementTags';
import type { ElementDescriptor, PreparedModel, Storey } from '../preparedModel';

/** A box-shaped element with its size in metres. */
export interface BoxElement extends ElementDescriptor {
  readonly size: readonly [x: number, y: number, z: number];
  /** Centre of the underside. */
  readonly at: readonly [x: number, y: number, z: number];
  readonly material?: Material;
}

const plaster = new MeshStandardMaterial({ color: '#d8d4cc', roughness: 1 });

/** Creates a model of boxes, as loaders return it. */
export function boxModel(boxes: readonly BoxElement[], storeys: readonly Storey[] = []): PreparedModel {
  const root = new Group();
  const objectsByElement = new Map<string, Object3D[]>();
  const elements: ElementDescriptor[] = [];
  for (const { size, at, material = plaster, ...element } of boxes) {
    const mesh = new Mesh(new BoxGeometry(...size), material);
    mesh.position.set(at[0], at[1] + size[1] / 2, at[2]);
    setElementTag(mesh, element.id);
    root.add(mesh);
    const known = objectsByElement.get(element.id);
    if (known) known.push(mesh);
    else {
      objectsByElement.set(element.id, [mesh]);
      elements.push(element);
    }
  }
  return {
    root,
    elements,
    objectsByElement,
    storeys,
    meshCount: boxes.length,
    warnings: [],
    dispose: () => disposeObjectTree(root),
  };
}
