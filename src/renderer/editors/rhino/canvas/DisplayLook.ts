import {
  DoubleSide,
  type Material,
  type Mesh,
  MeshBasicMaterial,
  MeshStandardMaterial,
  type Object3D,
} from 'three';
import { hoverMaterials, selectionMaterials } from '../../../models/elements/materials';
import { isMesh } from '../../../models/loading/isMesh';
import type { RhinoDisplaySettings } from '../editorTypes';

/** Returns the materials for display modes that ignore the materials of the objects. */
export const modeMaterials = () => ({
  ghosted: new MeshBasicMaterial({
    color: '#b8c0cc',
    transparent: true,
    opacity: 0.18,
    depthWrite: false,
    side: DoubleSide,
  }),
  xray: new MeshBasicMaterial({
    color: '#7f8c9b',
    transparent: true,
    opacity: 0.1,
    depthTest: false,
    depthWrite: false,
    side: DoubleSide,
  }),
  arctic: new MeshStandardMaterial({ color: '#ffffff', roughness: 1, metalness: 0, side: DoubleSide }),
});

type Look = Pick<RhinoDisplaySettings, 'flat' | 'transparency'>;

interface OwnLook {
  readonly opacity: number;
  readonly transparent: boolean;
}

/**
 * Original opacity of changed materials. Shared by all instances, because later views draw the same
 * materials.
 */
const ownLooks = new WeakMap<Material, OwnLook>();

/**
 * Applies flat shading and transparency to the model. All views share its materials but can have different
 * settings.
 */
export class DisplayLook {
  #applied: Look | null = null;

  /** Must be called after the model has received new materials. */
  forget(): void {
    this.#applied = null;
  }

  apply(models: Object3D, { flat, transparency }: Look): void {
    if (this.#applied?.flat === flat && this.#applied.transparency === transparency) return;
    this.#applied = { flat, transparency };
    const materials = new Set<Material>();
    models.traverse((object) => {
      if (isMesh(object)) for (const material of materialsOf(object)) materials.add(material);
    });
    // All scenes share these materials for highlighting.
    for (const material of [...selectionMaterials, ...hoverMaterials]) materials.delete(material);
    for (const material of materials) {
      const ownLook = ownLooks.get(material) ?? {
        opacity: material.opacity,
        transparent: material.transparent,
      };
      ownLooks.set(material, ownLook);
      if ('flatShading' in material) material.flatShading = flat;
      material.opacity = ownLook.opacity * (1 - transparency / 100);
      material.transparent = ownLook.transparent || transparency > 0;
      material.needsUpdate = true;
    }
  }
}

const materialsOf = ({ material }: Mesh): readonly Material[] => [material].flat();
