import { mkdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { RhinoPackage } from '../../../shared/cad/rhino/document';
import type { PrepareResult } from '../../../shared/records/models';
import { replaceFile } from '../../files/replaceFile';
import { preparedModelDir, readPreparedCache, writePreparedMeta } from '../../models/preparedCache';
import type { PrepareProgressListener } from '../../models/prepareRequest';
import { runRhinoWorker } from '../reader/runRhinoWorker';

export type ReadRhinoFile = typeof runRhinoWorker;

const MODEL = 'model.v2.glb';
const DOCUMENT = 'document.json';

/** Documents as they were saved, without Rhino. */
export class FileModels {
  constructor(
    private readonly home: string,
    private readonly read: ReadRhinoFile = runRhinoWorker,
  ) {}

  async readPackage(path: string): Promise<RhinoPackage> {
    const kept = await readKeptDocument(await preparedModelDir(path, this.home));
    return kept ?? (await this.read(path, null, () => {})).package;
  }

  /** Makes the 3D model in the same reading, for whoever asks for it next. */
  async readPackageToView(path: string, progress: PrepareProgressListener): Promise<RhinoPackage> {
    const folder = await preparedModelDir(path, this.home);
    const kept = await readKeptDocument(folder);
    return kept ?? (await this.#convert(path, folder, progress)).package;
  }

  async prepare(
    path: string,
    progress: PrepareProgressListener,
    signal: AbortSignal,
  ): Promise<PrepareResult> {
    const folder = await preparedModelDir(path, this.home);
    const kept = await readPreparedCache(folder, MODEL);
    if (kept) return kept;
    const { warning } = await this.#convert(path, folder, progress, signal);
    return { status: 'ready', path: join(folder, MODEL), source: 'converted', app: 'rhino', ...warning };
  }

  async #convert(path: string, folder: string, progress: PrepareProgressListener, signal?: AbortSignal) {
    await mkdir(folder, { recursive: true });
    progress('Reading the Rhino file…');
    const result = await this.read(path, join(folder, MODEL), progress, signal);
    const warning = result.unmeshed > 0 ? { warning: unmeshedWarning(result.unmeshed) } : {};
    await replaceFile(join(folder, DOCUMENT), Buffer.from(JSON.stringify(result.package)));
    await writePreparedMeta(folder, { source: path, app: 'rhino', ...warning });
    return { package: result.package, warning };
  }
}

/** Null unless it was read before. */
async function readKeptDocument(folder: string): Promise<RhinoPackage | null> {
  try {
    // Nothing but `FileModels` writes the file.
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
