import { mkdir } from 'node:fs/promises';
import { basename, join } from 'node:path';
import {
  type ArchicadSurface,
  SURFACES_FILE,
  type SurfaceFaces,
  type SurfacePlane,
  type SurfacesFile,
} from '../../../../shared/cad/archicad/surfaces';
import type { PrepareProgressListener } from '../../../cad/prepareRequest';
import { replaceFile } from '../../../files/replaceFile';
import { createTaskQueue } from '../../../taskQueue';
import type { ArchicadFacts } from '../../facts';
import { LibraryConverter } from './libraries/LibraryConverter';
import { pictureKey } from './libraries/libraries';
import { ProjectLibraries } from './libraries/ProjectLibraries';
import { ModelPictures } from './ModelPictures';
import { collectObjectTextures } from './objectTextures';
import type { PaintedFace } from './paintedFaces';
import { readSurfaceSource, type SurfaceSource } from './surfaceSource';

export type { SurfaceSource } from './surfaceSource';

/** Determines what a project's surfaces look like in the 3D view of its exported model. */
export interface ArchicadSurfaces {
  /** Reads the surfaces from Archicad. The caller must hold the port's lock. */
  readSurfaceSource(port: number, ifcPath: string): Promise<SurfaceSource>;
  /**
   * Writes the list of surfaces and their images next to the model. Archicad is no longer needed for this.
   */
  writeSurfaces(folder: string, source: SurfaceSource, progress: PrepareProgressListener): Promise<void>;
}

export function createArchicadSurfaces({
  platform,
  home,
  runProcess,
}: Pick<ArchicadFacts, 'platform' | 'home' | 'runProcess'>): ArchicadSurfaces {
  const cache = join(home, 'Dolva', 'models', '.archicad-textures');
  const inTurn = createTaskQueue();
  return {
    readSurfaceSource: (port, ifcPath) => readSurfaceSource(port, ifcPath, platform),

    async writeSurfaces(folder, source, tell) {
      const converter = source.converter ? new LibraryConverter(source.converter, runProcess) : null;
      const libraries = new ProjectLibraries(source.libraries, { cache, inTurn, converter, tell });
      const pictures = new ModelPictures(folder);
      const surfaces = await withPictures(source, libraries, pictures);
      const objects = await collectObjectTextures(source.objects, libraries, pictures).catch(
        (error: unknown) => {
          console.warn('[archicad] object pictures not collected', error);
          return [];
        },
      );
      const faces = facesBySurface(source.faces, surfaces);
      const file: SurfacesFile = {
        version: 1,
        surfaces,
        ...(objects.length > 0 && { objects }),
        ...(faces.length > 0 && { faces }),
      };
      await mkdir(folder, { recursive: true });
      await replaceFile(join(folder, SURFACES_FILE), Buffer.from(JSON.stringify(file)));
    },
  };
}

async function withPictures(
  { surfaces, used }: SurfaceSource,
  libraries: ProjectLibraries,
  pictures: ModelPictures,
): Promise<readonly ArchicadSurface[]> {
  const keyOf = ({ name, texture }: ArchicadSurface) =>
    texture && (!used || used.has(name)) ? pictureKey(texture.name) : null;
  const found = await libraries.pictures([...new Set(surfaces.flatMap((surface) => keyOf(surface) ?? []))]);
  const files = new Map<string, string>();
  for (const [key, picture] of found) {
    const file = await pictures.add(picture, basename(picture));
    if (file !== null) files.set(key, file);
  }
  return surfaces.map((surface) => {
    const file = files.get(keyOf(surface) ?? '');
    return surface.texture && file !== undefined
      ? { ...surface, texture: { ...surface.texture, file } }
      : surface;
  });
}

function facesBySurface(
  faces: readonly PaintedFace[],
  surfaces: readonly ArchicadSurface[],
): readonly SurfaceFaces[] {
  const indexes = new Map(surfaces.map(({ name }, index) => [name, index] as const));
  return faces.flatMap(({ guid, box, planes }) => {
    const known = planes.flatMap(({ surface, normal, offset }): SurfacePlane[] => {
      const index = indexes.get(surface);
      return index === undefined ? [] : [[index, ...normal, offset]];
    });
    return known.length > 0 ? [{ guid, box, planes: known }] : [];
  });
}
