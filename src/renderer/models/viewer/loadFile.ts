import type { PrepareResult } from '../../../shared/records/models';
import { coreErrorMessage } from '../../app/backend/coreErrorMessage';
import { readFileBytes } from '../../app/files/fileBytes';
import { pathExtension } from '../../app/tabs/tabKinds';
import { fileNameOf } from '../../kit/text';
import { type BuildOptions, ElementScene } from '../elements/ElementScene';
import { loaderForPath } from '../loading/loaderForPath';
import { prepareModel } from '../loading/prepareModel';
import type { PreparedModel } from '../preparedModel';
import { splitByMaterial } from './splitByMaterial';
import type { UnfinishedLoad, ViewerLoadState } from './ViewerLoadState';

const MIB = 1024 * 1024;
export const LARGE_MODEL_CONFIRM_BYTES = 150 * MIB;
export const MAX_VIEWER_MODEL_BYTES = 512 * MIB;

export interface LoadFileOptions {
  readonly signal: AbortSignal;
  readonly tell: (state: UnfinishedLoad) => void;
  /** Asks the core for a new export. */
  readonly force?: boolean;
}

/** What a view does in its own way. */
export interface LoadFileSteps<Shown> {
  missingReader(extension: string): string;
  /** What a file's size stands in the way of, if anything. Asked again where the size wasn't known before. */
  refusalOf(bytes: number, prepared: PrepareResult): UnfinishedLoad | null;
  /** The core has answered: what changes from now on is not in the file. */
  onPrepared?(): void;
  show(model: PreparedModel, prepared: PrepareResult, build: BuildOptions): Promise<Shown>;
}

/** Makes a file into a model that can be shown. Answers the state in which it ends, also when it fails. */
export async function loadFile<Shown>(
  src: string,
  steps: LoadFileSteps<Shown>,
  { signal, tell, force }: LoadFileOptions,
): Promise<ViewerLoadState<Shown>> {
  tell({ phase: 'preparing' });
  let prepared: PrepareResult | undefined;
  let failure = 'Could not prepare the model';
  try {
    prepared = await prepareModel(src, force ? { force } : undefined);
    steps.onPrepared?.();
    if (prepared.status !== 'ready') return { phase: 'blocked', prepared };
    const { path } = prepared;
    const extension = pathExtension(path);
    const loader = loaderForPath(extension);
    if (!loader) throw new Error(steps.missingReader(extension || '?'));

    const stat = await dolva.fs.stat(path).catch(() => null);
    const refusal = stat?.exists && steps.refusalOf(stat.size, prepared);
    if (refusal) return refusal;
    tell({ phase: 'reading' });
    failure = 'Could not read the file';
    const bytes = await readFileBytes(path, signal);
    const late = steps.refusalOf(bytes.length, prepared);
    if (late) return late;

    tell({ phase: 'parsing' });
    failure = 'Could not load the model';
    const model = await loader.load(bytes, {
      path,
      name: fileNameOf(path),
      signal,
      isForeign: prepared.source === 'original',
      onProgress: (done, total) => tell({ phase: 'parsing', progress: { done, total } }),
    });
    try {
      tell({ phase: 'merging' });
      failure = 'Could not prepare the model';
      const shown = await steps.show(model, prepared, {
        signal,
        onProgress: (done, total, stage) => tell({ phase: 'merging', progress: { done, total }, stage }),
      });
      return { phase: 'ready', model: shown };
    } catch (error) {
      model.dispose();
      throw error;
    }
  } catch (error) {
    return { phase: 'error', error: coreErrorMessage(error) || failure, ...(prepared && { prepared }) };
  }
}

/** Merges a model, also where its meshes have several materials. */
export function buildScene(model: PreparedModel, options: BuildOptions): Promise<ElementScene> {
  splitByMaterial(model.root);
  return ElementScene.build(model, options);
}
