import { Group, Loader, LoadingManager, type Object3D, Texture } from 'three';
import { FBXLoader } from 'three/addons/loaders/FBXLoader.js';
import { extensionOf, fileNameOf } from '../../kit/text';
import { throwIfAborted } from '../aborted';
import { setElementTag } from '../elementTags';
import type { ModelLoader } from '../preparedModel';
import { buildPreparedModel } from './buildPreparedModel';
import { readBesideModel } from './filesBeside';
import { isMesh } from './isMesh';
import { meshTags } from './meshTags';
import { placeModel } from './placeModel';

export const loadFbx: ModelLoader['load'] = async (bytes, { path, signal } = {}) => {
  const manager = new LoadingManager();
  const pictures = new FbxPictures(path, signal);
  manager.addHandler(/./, pictures);
  const scene = new FBXLoader(manager).parse(bytes.buffer, '');
  const lost = await pictures.read();
  throwIfAborted(signal);
  if (lost.size > 0) dropTextures(scene, lost);

  const tagOf = meshTags();
  scene.traverse((object) => {
    if (isMesh(object)) setElementTag(object, tagOf(object.name));
  });
  const root = new Group().add(scene);
  const { unitScaleFactor } = scene.userData;
  // A file can state its unit in centimetres. The reader ignores it.
  if (Number.isFinite(unitScaleFactor) && unitScaleFactor > 0) scene.scale.multiplyScalar(unitScaleFactor);
  placeModel(root, 'cm');
  return buildPreparedModel(root, {
    describe: ({ name }, id) => ({ id, name: name || undefined, type: 'Mesh' }),
    signal,
  });
};

/** Creates textures immediately, as the FBX reader requires, and loads their images after it has finished. */
class FbxPictures extends Loader<Texture, string> {
  readonly #wanted = new Map<Texture, string>();

  constructor(
    private readonly model: string | undefined,
    private readonly signal: AbortSignal | undefined,
  ) {
    super();
  }

  override load(name: string): Texture {
    const texture = new Texture();
    this.#wanted.set(texture, name);
    return texture;
  }

  /** Loads all images, and returns the textures whose image is missing. */
  async read(): Promise<ReadonlySet<Texture>> {
    const lost = new Set<Texture>();
    await Promise.all(
      Array.from(this.#wanted, async ([texture, name]) => {
        try {
          texture.image = await createImageBitmap(await this.#file(name), { imageOrientation: 'flipY' });
          // The graphics library can't flip decoded images, so they are flipped while decoding.
          texture.flipY = false;
          texture.needsUpdate = true;
        } catch {
          lost.add(texture);
        }
      }),
    );
    return lost;
  }

  async #file(name: string): Promise<Blob> {
    // The image is embedded in the model.
    if (/^(?:blob|data):/.test(name)) {
      const file = await (await fetch(name)).blob();
      URL.revokeObjectURL(name);
      return file;
    }
    // Most exporters write the path that the image had on their own machine, so several places near the model
    // are tried.
    const picture = fileNameOf(name);
    const model = fileNameOf(this.model ?? '');
    const media = `${model.slice(0, -extensionOf(model).length - 1)}.fbm`;
    const places = [name, picture, `${media}/${picture}`, `textures/${picture}`];
    const file = await readBesideModel(this.model, places, this.signal);
    if (!file) throw new Error(`${picture} is missing`);
    return file;
  }
}

/** Removes textures without an image, which would make surfaces black. */
function dropTextures(scene: Object3D, lost: ReadonlySet<Texture>): void {
  scene.traverse((object) => {
    if (!isMesh(object)) return;
    for (const material of [object.material].flat()) {
      for (const [key, value] of Object.entries(material)) {
        if (lost.has(value)) material.setValues({ [key]: null });
      }
    }
  });
}
