import { existsSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { RhinoPackage } from '../../../shared/cad/rhino/document';
import type { PrepareResult } from '../../../shared/records/models';
import { preparedModelDir } from '../../models/preparedCache';
import type { PrepareProgressListener } from '../../models/prepareRequest';
import { runRhinoWorker } from '../reader/runRhinoWorker';

export type ReadRhinoFile = typeof runRhinoWorker;

/** Documents as they were saved, without Rhino. */
export class FileModels {
  /** What there is to say about each model that was made since the start, by its file. */
  readonly #warnings = new Map<string, string | null>();

  constructor(
    private readonly home: string,
    private readonly read: ReadRhinoFile = runRhinoWorker,
  ) {}

  async readPackage(path: string, progress: PrepareProgressListener = () => {}): Promise<RhinoPackage> {
    return (await this.read(path, null, progress)).package;
  }

  /** Makes the 3D model in the same reading, for whoever asks for it next. */
  async readPackageToView(path: string, progress: PrepareProgressListener): Promise<RhinoPackage> {
    const glb = await this.#glbOf(path);
    return existsSync(glb) ? this.readPackage(path, progress) : this.#convert(path, glb, progress);
  }

  async prepare(
    path: string,
    progress: PrepareProgressListener,
    signal: AbortSignal,
  ): Promise<PrepareResult> {
    const glb = await this.#glbOf(path);
    const ready = { status: 'ready', path: glb, app: 'rhino' } as const;
    const source = existsSync(glb) ? 'cache' : 'converted';
    if (source === 'converted') await this.#convert(path, glb, progress, signal);
    const warning = this.#warnings.get(glb);
    return { ...ready, source, ...(warning && { warning }) };
  }

  async #glbOf(path: string): Promise<string> {
    return join(await preparedModelDir(path, this.home), 'model.v2.glb');
  }

  async #convert(
    path: string,
    glb: string,
    progress: PrepareProgressListener,
    signal?: AbortSignal,
  ): Promise<RhinoPackage> {
    await mkdir(dirname(glb), { recursive: true });
    progress('Reading the Rhino file…');
    const { package: document, unmeshed } = await this.read(path, glb, progress, signal);
    this.#warnings.set(glb, unmeshed > 0 ? unmeshedWarning(unmeshed) : null);
    return document;
  }
}

function unmeshedWarning(count: number): string {
  const who = count === 1 ? '1 object has' : `${count.toLocaleString()} objects have`;
  const edges = count === 1 ? 'its edges show' : 'their edges show';
  return `${who} no render mesh in this file, so only ${edges}. Open it in Rhino to see them shaded.`;
}
