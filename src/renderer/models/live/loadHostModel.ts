import type { ModelPatch } from '../../../shared/cad/live';
import type { PrepareResult } from '../../../shared/records/models';
import { readFileBytes } from '../../app/files/fileBytes';
import { pathExtension } from '../../app/tabs/tabKinds';
import { formatBytes } from '../../kit/text/text';
import { throwIfAborted } from '../aborted';
import { loaderForPath } from '../loading/loaderForPath';
import type { PreparedModel } from '../preparedModel';
import { applyArchicadSurfaces } from '../surfaces/applyArchicadSurfaces';
import {
  buildScene,
  LARGE_MODEL_CONFIRM_BYTES,
  type LoadFileOptions,
  loadFile,
  MAX_VIEWER_MODEL_BYTES,
} from '../viewer/loadFile';
import type { ViewerLoadState } from '../viewer/ViewerLoadState';
import { PatchedScene, type PatchedSceneStats } from './PatchedScene';

/** The exported model of a document, including the changes since its export. */
export class ShownHostModel {
  readonly #ended = new AbortController();

  constructor(
    readonly prepared: PrepareResult,
    readonly model: PreparedModel,
    readonly scene: PatchedScene,
  ) {}

  get isEmpty(): boolean {
    return this.scene.base.elements.length === 0 && this.scene.delta === null;
  }

  /**
   * Applies a change of the document. Callers apply one at a time. Returns null if the new shapes can't be
   * read. Rejects with an "AbortError" if the model has been disposed of.
   */
  async patch({ path, ids, empty, removed }: ModelPatch): Promise<PatchedSceneStats | null> {
    const { signal } = this.#ended;
    // The old shapes must be removed even if the file with the new ones can't be read.
    const model = ids.length > 0 ? await loadPatchModel(path, signal).catch(() => null) : null;
    throwIfAborted(signal);
    const stats = await this.scene.applyPatch(model, [...ids, ...empty], removed, signal);
    return model || ids.length === 0 ? stats : null;
  }

  dispose(): void {
    // Without a reason, `abort` creates an error. The stack of that error would keep the model that replaces this
    // one in memory.
    this.#ended.abort('disposed');
    this.scene.dispose();
    this.model.dispose();
  }
}

async function loadPatchModel(path: string, signal: AbortSignal): Promise<PreparedModel | null> {
  const loader = loaderForPath(pathExtension(path));
  return loader ? loader.load(await readFileBytes(path, signal), { path, signal }) : null;
}

export interface LoadHostModelOptions extends LoadFileOptions {
  readonly app: string;
  readonly onPrepared: () => void;
  /** Whether the user agreed to load a large file. */
  readonly loadAnyway: boolean;
  /** Whether the last model stays visible while this one loads. */
  readonly inBackground: boolean;
}

/** Makes a CAD program export its document, and loads the export as a model that can be patched. */
export function loadHostModel(
  src: string,
  options: LoadHostModelOptions,
): Promise<ViewerLoadState<ShownHostModel>> {
  const { app, inBackground, loadAnyway, signal, onPrepared } = options;
  return loadFile(
    src,
    {
      onPrepared,
      missingReader: (extension) => `No 3D reader for .${extension} files.`,
      refusalOf(bytes, prepared) {
        if (bytes > MAX_VIEWER_MODEL_BYTES) {
          const limit = inBackground ? '' : ` (${formatBytes(MAX_VIEWER_MODEL_BYTES)})`;
          const error = `The exported model is ${formatBytes(bytes)}, more than the viewer can open${limit}.`;
          return { phase: 'error', error, prepared };
        }
        const asks = bytes > LARGE_MODEL_CONFIRM_BYTES && !loadAnyway && !inBackground;
        return asks ? { phase: 'confirm', bytes } : null;
      },
      async show(model, prepared, build) {
        if (prepared.warning) model.warnings.unshift(prepared.warning);
        if (app === 'archicad') await applyArchicadSurfaces(model, prepared.path, signal);
        throwIfAborted(signal);
        const shown = new ShownHostModel(prepared, model, new PatchedScene(await buildScene(model, build)));
        try {
          for (const patch of prepared.patches ?? []) {
            throwIfAborted(signal);
            await shown.patch(patch);
          }
        } catch (error) {
          shown.dispose();
          throw error;
        }
        return shown;
      },
    },
    options,
  );
}
