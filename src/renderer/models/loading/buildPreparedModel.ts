import { Box3, DoubleSide, type Group, type Material, type Mesh, type Object3D, type Texture } from 'three';
import { disposeObjectTree } from '../disposeObjectTree';
import { eachInSlices } from '../eachInSlices';
import { elementOfObject, ownElementTag } from '../elementTags';
import type { ElementDescriptor, PreparedModel } from '../preparedModel';
import { isMesh } from './isMesh';
import { levelsOf, type NamedLevel } from './levels';

export interface ModelParts extends Pick<PreparedModel, 'frameOrigin'> {
  /** Returns the details of an element. Called with the first object that carries its tag. */
  readonly describe: (object: Object3D, tag: string) => ElementDescriptor;
  readonly levels?: readonly NamedLevel[];
  /** Whether the model has levels, which are guessed if none are given. True by default. */
  readonly hasLevels?: boolean;
  readonly signal?: AbortSignal | undefined;
}

/**
 * Completes a loaded model: collects its elements and storeys, and prepares meshes for display. Every loader
 * ends with this.
 */
export async function buildPreparedModel(
  root: Group,
  { describe, levels = [], hasLevels = true, frameOrigin, signal }: ModelParts,
): Promise<PreparedModel> {
  const elements: ElementDescriptor[] = [];
  const objectsByElement = new Map<string, Object3D[]>();
  const materials = new Set<Material>();
  const hasHeights = levels.length > 0 && levels.every(({ elevation }) => elevation !== undefined);
  const needsHeights = hasLevels && !hasHeights;
  const bottoms = { ofMeshes: [] as number[], ofElements: new Map<string, number>() };
  let meshCount = 0;

  const objects: Object3D[] = [];
  root.traverse((object) => objects.push(object));
  const take = (object: Object3D) => {
    if (isMesh(object)) {
      meshCount += 1;
      completeGeometry(object);
      for (const material of [object.material].flat()) materials.add(material);
      // Boxes take long to compute in a large model, so they are skipped if the file states all heights.
      const box = needsHeights ? new Box3().setFromObject(object) : null;
      if (box && !box.isEmpty()) {
        const element = elementOfObject(object) ?? '';
        bottoms.ofMeshes.push(box.min.y);
        bottoms.ofElements.set(element, Math.min(box.min.y, bottoms.ofElements.get(element) ?? Infinity));
      }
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
  // Collected now, because a scene may take the meshes and leave the tree empty.
  const textures = texturesOf(materials);
  return {
    root,
    elements,
    objectsByElement,
    meshCount,
    frameOrigin,
    storeys: hasLevels ? levelsOf(levels, elements, bottoms) : [],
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
  // Without this, a decoded image keeps its memory until the next garbage collection.
  const picture = texture.source.data as Partial<ImageBitmap> | null;
  picture?.close?.();
}
