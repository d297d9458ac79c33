import type { PrepareResult } from '../../../shared/records/models';
import { coreErrorMessage } from '../../app/backend/coreErrorMessage';
import { readFileBytes } from '../../app/files/fileBytes';
import { pathExtension } from '../../app/tabs/tabKinds';
import { fileNameOf } from '../../kit/text/text';
import { distanceToMove } from '../../models/loading/distanceToMove';
import { loaderForPath } from '../../models/loading/loaderForPath';
import { prepareModel } from '../../models/loading/prepareModel';
import type { PreparedModel } from '../../models/preparedModel';
import { MAX_VIEWER_MODEL_BYTES } from '../../models/viewer/loadFile';
import { MAX_FBX_BYTES } from '../../models/viewer/loadModel';
import { indexLookModel, type LookModel } from './LookModel';
import { withPatches } from './withPatches';

const MAX_KEPT = 2;
const MIB = 1024 * 1024;

/** Models ordered from least to most recently used. */
let cachedModels: readonly LookModel[] = [];

/**
 * Has a model exported by its program, which may take minutes. Errors contain a message for the agent, as do
 * those of `loadLookModel`.
 */
export async function prepareLookModel(path: string, refresh: boolean): Promise<PrepareResult> {
  const prepared = await prepareModel(path, { force: refresh, ofAgent: true }).catch((error) => {
    throw new Error(coreErrorMessage(error));
  });
  if (prepared.status !== 'ready') throw new Error(prepared.message || 'The model is not ready.');
  return prepared;
}

/** Loads a prepared model for drawing shots. */
export async function loadLookModel(path: string, prepared: PrepareResult): Promise<LookModel> {
  const extension = pathExtension(prepared.path);
  const loader = loaderForPath(extension);
  if (!loader) throw new Error(`No viewer for .${extension || '?'} files.`);

  const { size, mtimeMs } = await statOf(prepared.path);
  const patches = prepared.patches ?? [];
  const key = [path, prepared.path, size ?? '?', mtimeMs, patches.at(-1)?.seq ?? 0].join('|');
  const cached = cachedModels.find(({ source }) => source.key === key);
  if (cached) {
    cachedModels = [...cachedModels.filter((model) => model !== cached), cached];
    return cached;
  }
  if (size !== null && size > MAX_VIEWER_MODEL_BYTES) {
    const limit = MAX_VIEWER_MODEL_BYTES / MIB;
    throw new Error(`The model is ${Math.round(size / MIB)} MB, more than the viewer opens (${limit} MB).`);
  }
  const bytes = await readFileBytes(prepared.path).catch((error) => {
    throw new Error(coreErrorMessage(error) || 'Could not read the model');
  });
  if (extension === 'fbx' && bytes.length > MAX_FBX_BYTES) {
    throw new Error('This FBX is over 100 MB; export it as glTF instead.');
  }
  const exported = await loader.load(bytes, {
    path: prepared.path,
    name: fileNameOf(prepared.path),
    isForeign: prepared.source === 'original',
  });
  const model = atProjectHeight(await withPatches(exported, patches));
  if (prepared.approximate) model.approximate = true;
  if (prepared.warning) model.warnings.unshift(prepared.warning);
  const loaded = await indexLookModel({ key, path, prepared }, model);
  keepOnly([...cachedModels.filter(({ source }) => source.path !== path), loaded].slice(-MAX_KEPT));
  return loaded;
}

/**
 * Moves a model to its height in the project, so that the agent hears of the same heights as the user sees.
 * Rhino moves distant models to their middle, also in height.
 */
function atProjectHeight(model: PreparedModel): PreparedModel {
  const { root, storeys, frameOrigin } = model;
  if (!frameOrigin) return model;
  const [x, y, height] = frameOrigin;
  // Further up, the graphics card would draw coarse shapes.
  if (height === 0 || distanceToMove(height) !== 0) return model;
  root.position.y += height;
  root.updateMatrixWorld();
  return {
    ...model,
    frameOrigin: [x, y, 0],
    storeys: storeys.map((storey) => ({ ...storey, elevation: storey.elevation + height })),
  };
}

async function statOf(path: string): Promise<{ readonly size: number | null; readonly mtimeMs: number }> {
  const stat = await dolva.fs.stat(path).catch(() => null);
  return stat?.exists ? { size: stat.size, mtimeMs: stat.mtimeMs ?? 0 } : { size: null, mtimeMs: 0 };
}

function keepOnly(models: readonly LookModel[]): void {
  for (const model of cachedModels) if (!models.includes(model)) model.dispose();
  cachedModels = models;
}

export function releaseLookModels(): void {
  keepOnly([]);
}
