import {
  DoubleSide,
  type Material,
  type Mesh,
  MeshBasicMaterial,
  MeshStandardMaterial,
  type Object3D,
} from 'three';
import { hoverMaterial, selectionMaterial } from '../../../models/elements/materials';
import { isMesh } from '../../../models/loading/isMesh';
import type { RhinoDisplaySettings } from '../editorTypes';

/** They take the place of whatever an object is made of. */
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

/** Of materials that look otherwise now, also to the views that come after these. */
const ownLooks = new WeakMap<Material, OwnLook>();

/** Flat shading and transparency of a model, which all views share and each may want otherwise. */
export class DisplayLook {
  #applied: Look | null = null;

  /** There are new materials. */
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
    // Every scene marks its selection with these.
    materials.delete(selectionMaterial);
    materials.delete(hoverMaterial);
    for (const material of materials) {
      const own = ownLooks.get(material) ?? { opacity: material.opacity, transparent: material.transparent };
      ownLooks.set(material, own);
      if ('flatShading' in material) material.flatShading = flat;
      material.opacity = own.opacity * (1 - transparency / 100);
      material.transparent = own.transparent || transparency > 0;
      material.needsUpdate = true;
    }
  }
}

const materialsOf = ({ material }: Mesh): readonly Material[] => [material].flat();
