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
  /** Surfaces that faces refer to by index. Invalid ones are undefined, so that the indices stay correct. */
  readonly surfaces: readonly (ArchicadSurface | undefined)[];
  readonly objects: readonly ObjectTexture[];
  readonly faces: readonly SurfaceFaces[];
}

/** Reads the surfaces stored beside a model. The lists are empty if there is no such file. */
export async function readSurfacesFile(model: string, signal?: AbortSignal): Promise<ModelSurfaces> {
  let file: unknown;
  try {
    const bytes = await readFileBytes(fileBesideModel(model, SURFACES_FILE), signal);
    file = JSON.parse(new TextDecoder().decode(bytes));
  } catch {
    // The model was exported without surfaces, or by another program.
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
