import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { PrepareResult } from '../../../shared/records/models';
import type { ArchicadExports } from '../../archicad/archicad';
import { ARCHICAD_RUN_BUSY } from '../../archicad/waitTexts';
import { preparedModelDir, readPreparedCache, writePreparedMeta } from '../preparedCache';
import { cancelledResult, type PrepareRequest } from '../prepareRequest';
import { exportArchicadIfc } from './exportArchicadIfc';

const ARCHICAD_IFC_REUSE_MS = 120_000;

/** What came of a request, with the surfaces that an export told of. */
interface Outcome {
  readonly result: PrepareResult;
  readonly surfaces?: unknown;
}

/** The IFC files of Archicad projects, exported by the Archicad that has the project open. */
export class ArchicadModels {
  readonly #stale = new Set<string>();

  constructor(
    private readonly home: string,
    private readonly link: ArchicadExports,
  ) {}

  /** The project was changed in Archicad; its file does not tell before it is saved. */
  markStale(path: string): void {
    this.#stale.add(path);
  }

  async prepare(request: PrepareRequest): Promise<PrepareResult> {
    const { path, progress, signal, force } = request;
    const folder = await preparedModelDir(path, this.home);
    const cached = await readPreparedCache(folder, 'model.ifc');
    if (cached && !force && !this.#stale.has(path) && (await isFresh(cached.path))) return cached;

    const { result, surfaces } = await this.#export(request, folder, cached);
    if (result.status === 'ready' && surfaces !== undefined && !signal.aborted) {
      progress('Collecting the Archicad textures…');
      await this.link
        .writeSurfaces(folder, surfaces, progress)
        .catch((error: unknown) => console.warn('[archicad] textures not collected', error));
    }
    return result;
  }

  async #export(request: PrepareRequest, folder: string, cached: PrepareResult | null): Promise<Outcome> {
    const { path, progress, signal } = request;
    const cancelled = { result: cancelledResult(path, 'archicad') };
    if (signal.aborted) return cancelled;
    const { link } = this;
    const opened = await link.ensureArchicadDocument(path, progress, signal);
    if (!opened.ok) {
      if (!cached) return { result: opened.result };
      const warning = `Showing the last 3D export from Archicad. ${opened.result.message ?? ''}`;
      return { result: { ...cached, app: 'archicad', warning } };
    }
    if (!(await link.waitForArchicadRun(path, progress, signal))) {
      if (signal.aborted) return cancelled;
      return { result: { status: 'busy', app: 'archicad', message: ARCHICAD_RUN_BUSY, path } };
    }
    progress('Waiting for Archicad…');
    const { port } = opened.instance;
    return link.withArchicadLock(port, () => this.#exportFrom(port, request, folder));
  }

  async #exportFrom(port: number, { path, progress }: PrepareRequest, folder: string): Promise<Outcome> {
    const { link } = this;
    const target = join(folder, 'model.ifc');
    const failure = await exportArchicadIfc({ port, folder, target }, progress, link);
    if (failure) return { result: { ...failure, app: 'archicad', path } };
    const surfaces = await link.readSurfaceSource(port, target).catch((error: unknown) => {
      console.warn('[archicad] surfaces not read', error);
    });
    await writePreparedMeta(folder, { source: path, app: 'archicad' });
    this.#stale.delete(path);
    return { result: { status: 'ready', path: target, source: 'converted', app: 'archicad' }, surfaces };
  }
}

async function isFresh(path: string): Promise<boolean> {
  const { mtimeMs } = await stat(path).catch(() => ({ mtimeMs: 0 }));
  return Date.now() - mtimeMs < ARCHICAD_IFC_REUSE_MS;
}
