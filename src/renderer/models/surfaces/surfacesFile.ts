import {
  type ArchicadSurface,
  type ObjectTexture,
  SURFACES_FILE,
  type SurfaceFaces,
  type SurfaceTexture,
} from '../../../shared/cad/archicad/surfaces';
import { isRecord } from '../../../shared/isRecord';
import { itemsOf } from '../../../shared/read';
import { readFileBytes } from '../../app/files/fileBytes';
import { fileBesideModel } from '../loading/filesBeside';

export interface ModelSurfaces {
  /** Faces name them by their places; one that can't be understood keeps its place. */
  readonly surfaces: readonly (ArchicadSurface | undefined)[];
  readonly objects: readonly ObjectTexture[];
  readonly faces: readonly SurfaceFaces[];
}

/** Empty lists for a model that has no such file. */
export async function readSurfacesFile(model: string, signal?: AbortSignal): Promise<ModelSurfaces> {
  let file: unknown;
  try {
    const bytes = await readFileBytes(fileBesideModel(model, SURFACES_FILE), signal);
    file = JSON.parse(new TextDecoder().decode(bytes));
  } catch {
    // Exported without, or by a program that knows of none.
  }
  const { surfaces, objects, faces } = isRecord(file) ? file : {};
  return {
    surfaces: itemsOf(surfaces).map((surface) => (isSurface(surface) ? surface : undefined)),
    objects: itemsOf(objects).filter(isObjectTexture),
    faces: itemsOf(faces).filter(isSurfaceFaces),
  };
}

const areNumbers = (value: unknown, count: number): boolean =>
  itemsOf(value).length === count && itemsOf(value).every((part) => typeof part === 'number');

function isTexture(value: unknown): value is SurfaceTexture {
  return isRecord(value) && areNumbers([value.xSize, value.ySize, value.rotation], 3);
}

function isSurface(value: unknown): value is ArchicadSurface {
  if (!isRecord(value) || typeof value.name !== 'string' || !areNumbers(value.color, 3)) return false;
  return value.texture === undefined || isTexture(value.texture);
}

const isObjectTexture = (value: unknown): value is ObjectTexture =>
  isRecord(value) &&
  typeof value.guid === 'string' &&
  typeof value.material === 'string' &&
  isTexture(value.texture);

const isSurfaceFaces = (value: unknown): value is SurfaceFaces =>
  isRecord(value) &&
  typeof value.guid === 'string' &&
  areNumbers(value.box, 6) &&
  itemsOf(value.planes).every((plane) => areNumbers(plane, 5));
