import { readdir } from 'node:fs/promises';
import { extname, join } from 'node:path';
import type { ObjectTexture, SurfaceTexture } from '../../../../shared/cad/archicad/surfaces';
import { type GdlMaterialTexture, gdlEvaluate } from './gdl/gdlEvaluate';
import type { GdlValue } from './gdl/values';
import type { LibraryPart } from './libraries/LibraryParts';
import { pictureKey } from './libraries/libraries';
import type { ProjectLibraries } from './libraries/ProjectLibraries';
import type { ModelPictures } from './ModelPictures';

/** An element with materials that only the scripts of its library part define. */
export interface ObjectPart {
  readonly guid: string;
  /** Names of the materials in the IFC file. */
  readonly materials: readonly string[];
  readonly libPart: string;
  readonly parameters: Readonly<Record<string, GdlValue>>;
}

interface Wanted {
  readonly object: ObjectPart;
  readonly part: LibraryPart;
  readonly material: string;
  readonly texture: GdlMaterialTexture;
}

/** Finds the texture images of materials that only scripts define, and copies them next to the model. */
export async function collectObjectTextures(
  objects: readonly ObjectPart[],
  libraries: ProjectLibraries,
  pictures: ModelPictures,
): Promise<readonly ObjectTexture[]> {
  if (objects.length === 0) return [];
  const parts = await libraries.parts([...new Set(objects.map(({ libPart }) => libPart))]);
  const wanted = objects.flatMap((object) => {
    const part = parts.get(object.libPart);
    return part ? texturesOf(object, part) : [];
  });
  const files = await pictureFiles(wanted, libraries);

  const textures: ObjectTexture[] = [];
  for (const { object, part, material, texture } of wanted) {
    const file = files.get(part)?.get(texture.picture);
    if (file === undefined) continue;
    const name = `${object.libPart} ${texture.picture}`;
    const safeName = name.replace(/[^A-Za-z0-9 ._-]+/g, '_').slice(0, 80);
    const copy = await pictures.add(file, `${safeName}${extname(file).toLowerCase()}`);
    if (copy === null) continue;
    textures.push({ guid: object.guid, material, texture: { ...placementOf(texture), name, file: copy } });
  }
  return textures;
}

function texturesOf(object: ObjectPart, part: LibraryPart): readonly Wanted[] {
  try {
    const defined = gdlEvaluate(part.master, part.script3d, object.parameters);
    return object.materials.flatMap((material) => {
      const name = material.toLowerCase();
      const texture = defined.find((one) => one.material.toLowerCase() === name);
      return texture ? [{ object, part, material, texture }] : [];
    });
  } catch (error) {
    console.warn('[archicad] could not run the script of', object.libPart, error);
    return [];
  }
}

type PictureFiles = ReadonlyMap<LibraryPart, ReadonlyMap<string | number, string>>;

/**
 * Returns the paths of the images, keyed by library part and image. All images are searched together, because
 * a container may have to be unpacked for them.
 */
async function pictureFiles(wanted: readonly Wanted[], libraries: ProjectLibraries): Promise<PictureFiles> {
  const names = new Map<LibraryPart, Set<string | number>>();
  for (const { part, texture } of wanted) {
    names.set(part, (names.get(part) ?? new Set()).add(texture.picture));
  }
  const keysOf = (pictures: Iterable<string | number>) =>
    [...pictures].flatMap((picture) => (typeof picture === 'string' ? pictureKey(picture) : []));
  const found = await libraries.pictures([...new Set([...names.values()].flatMap(keysOf))]);

  const missing = new Map<string, Set<string>>();
  for (const [{ container }, pictures] of names) {
    if (container === null) continue;
    for (const key of keysOf(pictures)) {
      if (!found.has(key)) missing.set(container, (missing.get(container) ?? new Set()).add(key));
    }
  }
  const packed = new Map<string | null, ReadonlyMap<string, string>>();
  for (const [container, keys] of missing) {
    packed.set(container, await libraries.picturesIn(container, [...keys]));
  }

  const files = new Map<LibraryPart, ReadonlyMap<string | number, string>>();
  for (const [part, pictures] of names) {
    const own = await readdir(part.pictures).catch((): string[] => []);
    const fileOf = (picture: string | number): string | undefined => {
      if (typeof picture === 'string') {
        const key = pictureKey(picture);
        return found.get(key) ?? packed.get(part.container)?.get(key);
      }
      const name = own.find((file) => file.startsWith(`GDLPict_${picture}.`));
      return name && join(part.pictures, name);
    };
    const ofPart = [...pictures].flatMap((picture) => {
      const file = fileOf(picture);
      return file === undefined ? [] : [[picture, file] as const];
    });
    files.set(part, new Map(ofPart));
  }
  return files;
}

/** Bits of a texture's mask with which the alpha channel changes a colour. */
const COLOR_MASK = 2 | 4 | 8 | 16;

function placementOf({ xSize, ySize, mask, angle }: GdlMaterialTexture): Omit<SurfaceTexture, 'name'> {
  return {
    xSize: xSize > 0 ? xSize : 1,
    ySize: ySize > 0 ? ySize : 1,
    rotation: (angle * Math.PI) / 180,
    mirrorX: false,
    mirrorY: false,
    alpha: mask & 1 ? 'transparency' : mask & COLOR_MASK ? 'color' : 'none',
    fromCorner: true,
  };
}
