import type { Progress } from '../parts';

/** What a project's surfaces look like, for the 3D view of its exported model. */
export interface ArchicadSurfaces {
  /** Call it under the port's lock. */
  readSurfaceSource(port: number, ifcPath: string): Promise<unknown>;
  writeSurfaces(folder: string, source: unknown, progress: Progress): Promise<void>;
}

const refuse = () => Promise.reject(new Error('Surfaces are not read from Archicad yet.'));

export function createArchicadSurfaces(): ArchicadSurfaces {
  return { readSurfaceSource: refuse, writeSurfaces: refuse };
}
