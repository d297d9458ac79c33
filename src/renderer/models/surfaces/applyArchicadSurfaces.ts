import { type Material, type Mesh, MeshStandardMaterial, SRGBColorSpace, type Texture } from 'three';
import type { ArchicadSurface, SurfaceTexture } from '../../../shared/cad/archicad/surfaces';
import { uuidToIfcGuid } from '../../../shared/cad/ifcGuid';
import { isAbort, throwIfAborted } from '../aborted';
import { eachInSlices } from '../eachInSlices';
import { elementOfObject } from '../elementTags';
import { isMesh } from '../loading/isMesh';
import type { PreparedModel } from '../preparedModel';
import { assignPaintedFaces } from './paintedFaces';
import { splitMeshByMaterial } from './splitMeshByMaterial';
import { type ModelSurfaces, readSurfacesFile } from './surfacesFile';
import {
  applySurfaceTexture,
  disposeSurfaceTexture,
  loadSurfaceTexture,
  materialForSurface,
  type SurfaceColour,
} from './surfaceTextures';

const BLACK: SurfaceColour = [0, 0, 0];

/**
 * Applies the surfaces stored beside an Archicad export to the loaded model: colours, textures and
 * individually painted faces. Must run before the model is merged. Returns early when aborted.
 */
export async function applyArchicadSurfaces(
  model: PreparedModel,
  modelPath: string,
  signal?: AbortSignal,
): Promise<void> {
  const file = await readSurfacesFile(modelPath, signal);
  const surfaces = new AppliedSurfaces(model, modelPath, file, signal);
  try {
    throwIfAborted(signal);
    await surfaces.colourMaterials();
    await surfaces.textureObjects();
    await surfaces.paintFaces();
    throwIfAborted(signal);
  } catch (error) {
    surfaces.dispose();
    if (!isAbort(error)) throw error;
    return;
  }
  const { dispose } = model;
  model.dispose = () => {
    dispose();
    surfaces.dispose();
  };
}

class AppliedSurfaces {
  readonly #meshes: readonly Mesh[];
  readonly #materials: ReadonlySet<MeshStandardMaterial>;
  readonly #byName: ReadonlyMap<string, ArchicadSurface>;
  /** Textures keyed by image and options, so that materials share them. */
  readonly #textures = new Map<string, Promise<Texture | null>>();
  readonly #loaded: Texture[] = [];
  readonly #made: Material[] = [];

  constructor(
    private readonly model: PreparedModel,
    private readonly path: string,
    private readonly file: ModelSurfaces,
    private readonly signal: AbortSignal | undefined,
  ) {
    const meshes: Mesh[] = [];
    model.root.traverse((object) => {
      if (isMesh(object)) meshes.push(object);
    });
    this.#meshes = meshes;
    this.#materials = new Set(meshes.flatMap(({ material }) => [material].flat().filter(isStandard)));
    this.#byName = new Map(file.surfaces.flatMap((surface) => (surface ? [[surface.name, surface]] : [])));
  }

  /**
   * Sets the colours of all materials, and their textures if they have any. The exported colours are sRGB but
   * were loaded as linear ones.
   */
  async colourMaterials(): Promise<void> {
    await Promise.all(
      [...this.#materials].map(async (material) => {
        const surface = this.#byName.get(material.name);
        const { r, g, b } = material.color;
        material.color.setRGB(...(surface?.color ?? ([r, g, b] as const)), SRGBColorSpace);
        if (surface) await this.#cover(material, surface);
      }),
    );
  }

  /**
   * Adds the textures of library parts. These define their own materials, which can differ between objects
   * with the same material name.
   */
  async textureObjects(): Promise<void> {
    const byElement = new Map<string | null, Map<string, SurfaceTexture>>();
    for (const { guid, material, texture } of this.file.objects) {
      const tag = uuidToIfcGuid(guid);
      const textures = byElement.get(tag) ?? new Map<string, SurfaceTexture>();
      byElement.set(tag, textures.set(material.toLowerCase(), texture));
    }
    if (byElement.size === 0) return;

    const clones = new Map<string, MeshStandardMaterial>();
    for (const mesh of this.#meshes) {
      const { material } = mesh;
      if (Array.isArray(material) || !isStandard(material) || material.name === '') continue;
      const texture = byElement.get(elementOfObject(mesh))?.get(material.name.toLowerCase());
      if (!texture?.file) continue;
      const { file, xSize, ySize, rotation } = texture;
      const key = [material.uuid, file, xSize, ySize, rotation].join('|');
      const picture = await this.#load(texture, BLACK);
      if (!picture) continue;
      let clone = clones.get(key);
      if (!clone) {
        clone = material.clone();
        applySurfaceTexture(clone, picture, texture);
        clones.set(key, clone);
        this.#made.push(clone);
      }
      mesh.material = clone;
    }
  }

  async paintFaces(): Promise<void> {
    if (this.file.faces.length === 0) return;
    const painted = await assignPaintedFaces(this.model, this.file.faces, this.signal);
    const materials = new Map<number, MeshStandardMaterial>();
    const known = new Map<string, MeshStandardMaterial>();
    for (const material of this.#materials) {
      if (!known.has(material.name)) known.set(material.name, material);
    }
    for (const place of new Set([...painted.values()].flatMap((surfaces) => [...new Set(surfaces)]))) {
      const surface = this.file.surfaces[place];
      if (surface) materials.set(place, known.get(surface.name) ?? (await this.#make(surface)));
    }
    await eachInSlices(
      [...painted],
      ([mesh, surfaces]) => splitMeshByMaterial(mesh, surfaces, (place) => materials.get(place)),
      this.signal ? { signal: this.signal } : {},
    );
  }

  dispose(): void {
    for (const material of this.#made) material.dispose();
    for (const texture of this.#loaded) disposeSurfaceTexture(texture);
  }

  async #make(surface: ArchicadSurface): Promise<MeshStandardMaterial> {
    const material = materialForSurface(surface);
    this.#made.push(material);
    await this.#cover(material, surface);
    return material;
  }

  async #cover(material: MeshStandardMaterial, { texture, color }: ArchicadSurface): Promise<void> {
    const picture = texture && (await this.#load(texture, color));
    if (picture) applySurfaceTexture(material, picture, texture);
  }

  /** Loads a texture once. Also returns null when aborted. */
  async #load(texture: SurfaceTexture, backdrop: SurfaceColour): Promise<Texture | null> {
    const { file, alpha, mirrorX, mirrorY } = texture;
    const key = [file, alpha, mirrorX, mirrorY, ...backdrop].join();
    const load = this.#textures.get(key) ?? loadSurfaceTexture(this.path, texture, backdrop, this.signal);
    if (!this.#textures.has(key)) {
      this.#textures.set(key, load);
      const picture = await load;
      if (picture) this.#loaded.push(picture);
    }
    return this.signal?.aborted ? null : load;
  }
}

const isStandard = (material: Material): material is MeshStandardMaterial =>
  material instanceof MeshStandardMaterial;
