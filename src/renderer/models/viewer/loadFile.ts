import type { PrepareResult } from '../../../shared/records/models';
import { coreErrorMessage } from '../../app/backend/coreErrorMessage';
import { readFileBytes } from '../../app/files/fileBytes';
import { pathExtension } from '../../app/tabs/tabKinds';
import { fileNameOf } from '../../kit/text/text';
import { type BuildOptions, ElementScene } from '../elements/ElementScene';
import { loaderForPath } from '../loading/loaderForPath';
import { prepareModel } from '../loading/prepareModel';
import type { PreparedModel } from '../preparedModel';
import type { ModelPreview } from './ModelPreview';
import { splitByMaterial } from './splitByMaterial';
import type { BuildingState, UnfinishedLoad, ViewerLoadState } from './ViewerLoadState';

const MIB = 1024 * 1024;
export const LARGE_MODEL_CONFIRM_BYTES = 150 * MIB;
export const MAX_VIEWER_MODEL_BYTES = 512 * MIB;

export interface LoadFileOptions {
  readonly signal: AbortSignal;
  readonly tell: (state: UnfinishedLoad) => void;
  /** Whether the core exports the file again. */
  readonly force?: boolean;
  /** Shows the parts of a large model while the rest is being read. */
  readonly preview?: Pick<ModelPreview, 'add' | 'isShown'>;
}

/** Steps that differ between views. */
export interface LoadFileSteps<Shown> {
  missingReader(extension: string): string;
  /** Returns the state to end in if the file is too large. Called again once the file has been read. */
  refusalOf(bytes: number, prepared: PrepareResult): UnfinishedLoad | null;
  /** Called once the core has prepared the file, which doesn't contain any later changes. */
  onPrepared?(): void;
  show(model: PreparedModel, prepared: PrepareResult, build: BuildOptions): Promise<Shown>;
}

/** Loads a file as a model that can be shown. Returns the final state, also if loading fails. */
export async function loadFile<Shown>(
  src: string,
  steps: LoadFileSteps<Shown>,
  { signal, tell, force, preview }: LoadFileOptions,
): Promise<ViewerLoadState<Shown>> {
  const reportBuilding = (state: BuildingState) => {
    tell({ ...state, hasPreview: preview?.isShown ?? false });
  };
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
      onProgress: (done, total) => reportBuilding({ phase: 'parsing', progress: { done, total } }),
      onPart: preview?.add,
    });
    try {
      reportBuilding({ phase: 'merging' });
      failure = 'Could not prepare the model';
      const shown = await steps.show(model, prepared, {
        signal,
        onProgress: (done, total, stage) =>
          reportBuilding({ phase: 'merging', progress: { done, total }, stage }),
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

/** Merges a model, including meshes with several materials. */
export function buildScene(model: PreparedModel, options: BuildOptions): Promise<ElementScene> {
  splitByMaterial(model.root);
  return ElementScene.build(model, options);
}
