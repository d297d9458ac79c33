import { Group, Loader, LoadingManager, type Mesh, Object3D, Texture } from 'three';
import { FBXLoader } from 'three/addons/loaders/FBXLoader.js';
import { ReadProblem } from '../../../app/files/readAs';
import { extensionOf, fileNameOf } from '../../../kit/text/text';
import { throwIfAborted } from '../../aborted';
import { setElementTag } from '../../elementTags';
import type { ModelLoader } from '../../preparedModel';
import { buildPreparedModel } from '../buildPreparedModel';
import { facelessWarning } from '../facelessWarning';
import { readBesideModel } from '../filesBeside';
import { isMesh } from '../isMesh';
import { meshTags } from '../meshTags';
import { placeModel } from '../placeModel';
import { poseMeshes, replaceObject } from '../poseMeshes';
import { isTooOld } from '../tooOld';
import { FbxFacts } from './FbxFacts';
import { isBinaryFbx } from './readFbxRecords';

const NEW_LINE = 10;
/** Number of letters at the beginning of a text file among which the library looks for a binary file's name. */
const CHECKED_LETTERS = 256;

export const loadFbx: ModelLoader['load'] = async (bytes, { path, signal } = {}) => {
  const facts = new FbxFacts(bytes);
  const manager = new LoadingManager();
  const pictures = new FbxPictures(path, signal);
  manager.addHandler(/./, pictures);
  const scene = readScene(bytes, manager, facts);
  const lost = await pictures.read();
  throwIfAborted(signal);
  if (lost.size > 0) dropTextures(scene, lost);
  // The library overwrites the rotation of the topmost group if z is up, but not its matrix.
  scene.matrix.decompose(scene.position, scene.quaternion, scene.scale);
  correctMeshes(scene, facts);
  await poseMeshes(scene, signal);

  const tagOf = meshTags();
  scene.traverse((object) => {
    if (isMesh(object)) setElementTag(object, tagOf(object.name));
  });
  const frame = new Group().add(scene);
  frame.quaternion.copy(facts.rotation());
  const { unitScaleFactor } = scene.userData;
  // A file can state its unit in centimetres. The reader ignores it.
  if (Number.isFinite(unitScaleFactor) && unitScaleFactor > 0) frame.scale.setScalar(unitScaleFactor);
  const root = new Group().add(frame);
  placeModel(root, 'cm');
  const model = await buildPreparedModel(root, {
    describe: ({ name }, id) => ({ id, name: name || undefined, type: 'Mesh' }),
    signal,
  });
  model.warnings.push(...facelessWarning(facts.facelessShapes));
  return model;
};

function readScene(bytes: Uint8Array<ArrayBuffer>, manager: LoadingManager, facts: FbxFacts): Group {
  try {
    const scene = new FBXLoader(manager).parse(bufferFor(bytes), '');
    const isEmpty = scene.getObjectsByProperty('isMesh', true).length === 0;
    if (isEmpty && facts.hasMeshes) throw new Error('The library found none of the meshes');
    return scene;
  } catch (error) {
    if (!facts.isWhole || isTooOld(error)) throw error;
    const advice = 'Export it as a binary FBX or as glTF instead.';
    throw new ReadProblem(`This FBX file isn’t damaged, but it can’t be read here. ${advice}`, {
      cause: error,
    });
  }
}

/**
 * Returns a buffer that the library accepts. It refuses text files that have certain letters at certain
 * positions of their beginning, so empty lines are put in front.
 */
function bufferFor(bytes: Uint8Array<ArrayBuffer>): ArrayBuffer {
  if (isBinaryFbx(bytes)) return bytes.buffer;
  const text = new Uint8Array(CHECKED_LETTERS + bytes.length).fill(NEW_LINE, 0, CHECKED_LETTERS);
  text.set(bytes, CHECKED_LETTERS);
  return text.buffer;
}

/** Moves copies of a shape to their places, and removes hidden meshes. */
function correctMeshes(scene: Object3D, facts: FbxFacts): void {
  const meshes: (Mesh & { readonly ID?: number })[] = [];
  scene.traverse((object) => {
    if (isMesh(object)) meshes.push(object);
  });
  for (const mesh of meshes) {
    const id = mesh.ID ?? Number.NaN;
    if (facts.isHidden(id)) {
      // Parts below a hidden one can be visible.
      replaceObject(mesh, new Object3D().copy(mesh, false));
      continue;
    }
    const correction = facts.correctionOf(id);
    if (correction) mesh.geometry = mesh.geometry.clone().applyMatrix4(correction);
  }
}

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
        // FBX states the size and position of the image on the surface, but the library takes them for the
        // number of repetitions and their offset.
        const { repeat, offset } = texture;
        if (repeat.x !== 0 && repeat.y !== 0) {
          offset.divide(repeat).negate();
          repeat.set(1 / repeat.x, 1 / repeat.y);
        }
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
