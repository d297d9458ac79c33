import type { PrepareResult } from '../../../shared/records/models';
import { openAppName } from '../../app/files/OpenInAppButton';
import { pathExtension } from '../../app/tabs/tabKinds';
import { formatBytes } from '../../kit/text/text';
import { LoadedModel } from './LoadedModel';
import {
  buildScene,
  LARGE_MODEL_CONFIRM_BYTES,
  type LoadFileOptions,
  loadFile,
  MAX_VIEWER_MODEL_BYTES,
} from './loadFile';
import type { UnfinishedLoad, ViewerLoadState } from './ViewerLoadState';

export const MAX_FBX_BYTES = 100 * 1024 * 1024;

export interface LoadModelOptions extends LoadFileOptions {
  /** Whether the user agreed to load a large file. */
  readonly loadAnyway: boolean;
}

/** Loads a file as the model of a tab. */
export function loadModel(src: string, options: LoadModelOptions): Promise<ViewerLoadState> {
  return loadFile(
    src,
    {
      missingReader: (extension) => `No viewer for .${extension} files.`,
      refusalOf: (bytes, prepared) => refusalOf(bytes, src, prepared, options.loadAnyway),
      async show(model, prepared, build) {
        if (prepared.approximate) model.approximate = true;
        if (prepared.warning) model.warnings.unshift(prepared.warning);
        return new LoadedModel(prepared, model, await buildScene(model, build));
      },
    },
    options,
  );
}

function refusalOf(
  bytes: number,
  src: string,
  prepared: PrepareResult,
  loadAnyway: boolean,
): UnfinishedLoad | null {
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
