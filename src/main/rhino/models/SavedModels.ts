import { mkdir, readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { RhinoPackage } from '../../../shared/cad/rhino/document';
import type { PrepareResult } from '../../../shared/records/models';
import {
  fileVersion,
  PREPARED_META,
  preparedModelDir,
  readPreparedCache,
  writePreparedMeta,
} from '../../cad/files/preparedCache';
import type { PrepareProgressListener } from '../../cad/prepareRequest';
import { replaceFile } from '../../files/replaceFile';
import { createTaskQueue, type TaskQueue } from '../../taskQueue';
import { runRhinoWorker } from '../reader/runRhinoWorker';

export type ReadRhinoFile = typeof runRhinoWorker;

const MODEL = 'model.v2.glb';
const DOCUMENT = 'document.json';

/** Reads saved documents without Rhino. */
export class SavedModels {
  /** Queues keyed by folder, because all versions of a file share one. */
  readonly #queues = new Map<string, TaskQueue>();

  constructor(
    private readonly home: string,
    private readonly read: ReadRhinoFile = runRhinoWorker,
  ) {}

  async readPackage(path: string): Promise<RhinoPackage> {
    const kept = await readKeptDocument(preparedModelDir(path, this.home), await fileVersion(path));
    return kept ?? (await this.read(path, null, () => {})).package;
  }

  /**
   * Reads a document for a viewer. Also converts the 3D model, which the viewer requests next, so that the
   * file is read only once.
   */
  async readPackageToView(path: string, progress: PrepareProgressListener): Promise<RhinoPackage> {
    return this.#withQueue(path, async (folder, version) => {
      const kept = await readKeptDocument(folder, version);
      return kept ?? (await this.#convert({ path, folder, version }, progress)).package;
    });
  }

  async prepare(
    path: string,
    progress: PrepareProgressListener,
    signal: AbortSignal,
  ): Promise<PrepareResult> {
    return this.#withQueue(path, async (folder, version) => {
      const kept = await readPreparedCache(folder, MODEL, version);
      if (kept) return kept;
      const { warning } = await this.#convert({ path, folder, version }, progress, signal);
      return { status: 'ready', path: join(folder, MODEL), source: 'converted', app: 'rhino', ...warning };
    });
  }

  async #withQueue<Result>(
    path: string,
    task: (folder: string, version: string) => Promise<Result>,
  ): Promise<Result> {
    const folder = preparedModelDir(path, this.home);
    const queue = this.#queues.get(folder) ?? createTaskQueue();
    this.#queues.set(folder, queue);
    return queue(async () => task(folder, await fileVersion(path)));
  }

  async #convert(
    { path, folder, version }: { readonly path: string; readonly folder: string; readonly version: string },
    progress: PrepareProgressListener,
    signal?: AbortSignal,
  ) {
    await mkdir(folder, { recursive: true });
    // The record is deleted first, so that an interrupted read leaves no incomplete files that seem valid.
    await rm(join(folder, PREPARED_META), { force: true });
    progress('Reading the Rhino file…');
    const result = await this.read(path, join(folder, MODEL), progress, signal);
    const warnings = [
      ...(result.unmeshed > 0 ? [unmeshedWarning(result.unmeshed)] : []),
      ...(result.undrawn > 0 ? [undrawnWarning(result.undrawn)] : []),
    ];
    const warning = warnings.length > 0 ? { warning: warnings.join(' ') } : {};
    await replaceFile(join(folder, DOCUMENT), Buffer.from(JSON.stringify(result.package)));
    await writePreparedMeta(folder, { source: path, version, app: 'rhino', ...warning });
    return { package: result.package, warning };
  }
}

/** Returns null unless this version of the file was read before. */
async function readKeptDocument(folder: string, version: string): Promise<RhinoPackage | null> {
  try {
    if (!(await readPreparedCache(folder, DOCUMENT, version))) return null;
    // The cast is safe, because only `SavedModels` writes the file.
    return JSON.parse(await readFile(join(folder, DOCUMENT), 'utf8')) as RhinoPackage;
  } catch {
    return null;
  }
}

function unmeshedWarning(count: number): string {
  const who = count === 1 ? '1 object has' : `${count.toLocaleString()} objects have`;
  const edges = count === 1 ? 'its edges show' : 'their edges show';
  return `${who} no render mesh in this file, so only ${edges}. Open it in Rhino to see them shaded.`;
}

function undrawnWarning(count: number): string {
  const what =
    count === 1
      ? '1 object is a text, hatch, point cloud or light'
      : `${count.toLocaleString()} objects are texts, hatches, point clouds or lights`;
  return `${what}, which only Rhino can draw.`;
}
