import type { PrepareResult } from '../../../shared/records/models';
import { coreErrorMessage } from '../../app/backend/coreErrorMessage';
import { readFileBytes } from '../../app/files/fileBytes';
import { openAppName } from '../../app/files/OpenInAppButton';
import { pathExtension } from '../../app/tabs/tabKinds';
import { fileNameOf, formatBytes } from '../../kit/text';
import { ElementScene } from '../elements/ElementScene';
import { loaderForPath } from '../loading/loaderForPath';
import { prepareModel } from '../loading/prepareModel';
import { LoadedModel } from './LoadedModel';
import { splitByMaterial } from './splitByMaterial';
import type { ViewerLoadState } from './ViewerLoadState';

const MIB = 1024 * 1024;
export const LARGE_MODEL_CONFIRM_BYTES = 150 * MIB;
export const MAX_VIEWER_MODEL_BYTES = 512 * MIB;
export const MAX_FBX_BYTES = 100 * MIB;

export interface LoadModelOptions {
  /** The user agreed to load a large file. */
  readonly loadAnyway: boolean;
  readonly signal: AbortSignal;
  readonly tell: (state: ViewerLoadState) => void;
}

/** Makes a file into a model that can be shown. Answers the state in which it ends, also when it fails. */
export async function loadModel(src: string, options: LoadModelOptions): Promise<ViewerLoadState> {
  const { signal, tell } = options;
  tell({ phase: 'preparing' });
  let prepared: PrepareResult | undefined;
  let failure = 'Could not prepare the model';
  try {
    prepared = await prepareModel(src);
    if (prepared.status !== 'ready') return { phase: 'blocked', prepared };
    const { path } = prepared;
    const extension = pathExtension(path);
    const loader = loaderForPath(extension);
    if (!loader) throw new Error(`No viewer for .${extension || '?'} files.`);

    const stat = await dolva.fs.stat(path).catch(() => null);
    const refusal = stat?.exists && refusalOf(stat.size, src, prepared, options);
    if (refusal) return refusal;
    tell({ phase: 'reading' });
    failure = 'Could not read the file';
    const bytes = await readFileBytes(path, signal);
    // The size may not have been known before.
    const late = refusalOf(bytes.length, src, prepared, options);
    if (late) return late;

    tell({ phase: 'parsing' });
    failure = 'Could not load the model';
    const model = await loader.load(bytes, {
      path,
      name: fileNameOf(path),
      signal,
      onProgress: (done, total) => tell({ phase: 'parsing', progress: { done, total } }),
    });
    if (prepared.approximate) model.approximate = true;
    if (prepared.warning) model.warnings.unshift(prepared.warning);
    try {
      tell({ phase: 'merging' });
      splitByMaterial(model.root);
      const scene = await ElementScene.build(model, {
        signal,
        onProgress: (done, total, stage) => tell({ phase: 'merging', progress: { done, total }, stage }),
      });
      return { phase: 'ready', model: new LoadedModel(prepared, model, scene) };
    } catch (error) {
      model.dispose();
      throw error;
    }
  } catch (error) {
    return { phase: 'error', error: coreErrorMessage(error) || failure, prepared };
  }
}

/** What a file's size stands in the way of, if anything. */
function refusalOf(
  bytes: number,
  src: string,
  prepared: PrepareResult,
  { loadAnyway }: LoadModelOptions,
): ViewerLoadState | null {
  const size = formatBytes(bytes);
  if (bytes > MAX_VIEWER_MODEL_BYTES) {
    const message = `This model is ${size}, more than the viewer can open (${formatBytes(MAX_VIEWER_MODEL_BYTES)}). Open it in ${openAppName(src, prepared.app)}, or export a lighter copy.`;
    return {
      phase: 'blocked',
      prepared: { status: 'failed', app: prepared.app || 'none', message, path: src },
    };
  }
  if (bytes > MAX_FBX_BYTES && pathExtension(prepared.path) === 'fbx') {
    const error = `This FBX is ${size}; files over ${formatBytes(MAX_FBX_BYTES)} would freeze the app. Export it as glTF instead.`;
    return { phase: 'error', error, prepared };
  }
  return bytes > LARGE_MODEL_CONFIRM_BYTES && !loadAnyway ? { phase: 'confirm', bytes } : null;
}
