import { Box3, DoubleSide, type Group, type Material, type Mesh, type Object3D, type Texture } from 'three';
import { disposeObjectTree } from '../disposeObjectTree';
import { eachInSlices } from '../eachInSlices';
import { ownElementTag } from '../elementTags';
import type { ElementDescriptor, PreparedModel, Storey } from '../preparedModel';
import { detectLevels } from './detectLevels';
import { isMesh } from './isMesh';

export interface ModelParts {
  /** Gets the first object that carries the tag. */
  readonly describe: (object: Object3D, tag: string) => ElementDescriptor;
  /** Guessed from the geometry when there are none. */
  readonly storeys?: readonly Storey[];
  readonly signal?: AbortSignal | undefined;
}

/** The last step of every loader. */
export async function buildPreparedModel(
  root: Group,
  { describe, storeys = [], signal }: ModelParts,
): Promise<PreparedModel> {
  const elements: ElementDescriptor[] = [];
  const objectsByElement = new Map<string, Object3D[]>();
  const materials = new Set<Material>();
  const bottoms: number[] = [];
  let meshCount = 0;

  const objects: Object3D[] = [];
  root.traverse((object) => objects.push(object));
  const take = (object: Object3D) => {
    if (isMesh(object)) {
      meshCount += 1;
      completeGeometry(object);
      for (const material of [object.material].flat()) materials.add(material);
      const box = storeys.length === 0 ? new Box3().setFromObject(object) : null;
      if (box && !box.isEmpty()) bottoms.push(box.min.y);
    }
    const tag = ownElementTag(object);
    if (tag === null) return;
    const known = objectsByElement.get(tag);
    if (known) {
      known.push(object);
      return;
    }
    objectsByElement.set(tag, [object]);
    elements.push(describe(object, tag));
  };
  await eachInSlices(objects, take, signal ? { signal } : {});

  for (const material of materials) material.side = DoubleSide;
  // Noted now: a scene may take the meshes over and leave the tree empty.
  const textures = texturesOf(materials);
  return {
    root,
    elements,
    objectsByElement,
    meshCount,
    storeys: storeys.length > 0 ? storeys : detectLevels(bottoms),
    warnings: [],
    dispose: () => {
      disposeObjectTree(root);
      for (const material of materials) material.dispose();
      for (const texture of textures) disposeTexture(texture);
    },
  };
}

function completeGeometry({ geometry }: Mesh): void {
  if (!geometry.boundingSphere) geometry.computeBoundingSphere();
  if (!geometry.hasAttribute('normal')) geometry.computeVertexNormals();
}

function texturesOf(materials: Iterable<Material>): ReadonlySet<Texture> {
  const values = [...materials].flatMap((material) => Object.values(material));
  return new Set(values.filter((value): value is Texture => value?.isTexture === true));
}

function disposeTexture(texture: Texture): void {
  texture.dispose();
  // A decoded picture would keep its memory until the next collection.
  const picture = texture.source.data as Partial<ImageBitmap> | null;
  picture?.close?.();
}
