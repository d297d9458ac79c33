import { Vector3 } from 'three';
import type { ModelPatch } from '../../../../shared/cad/live';
import type { RhinoPoint } from '../../../../shared/cad/rhino/document';
import { readFileBytes } from '../../../app/files/fileBytes';
import { throwIfAborted } from '../../../models/aborted';
import type { BuildOptions } from '../../../models/elements/ElementScene';
import { PatchedScene } from '../../../models/live/PatchedScene';
import { loaderForPath } from '../../../models/loading/loaderForPath';
import type { PreparedModel } from '../../../models/preparedModel';
import { buildScene } from '../../../models/viewer/loadFile';
import type { RhinoFrame, RhinoSceneRefs } from '../editorTypes';
import { isSameOrigin, isSameUnit, rhinoFrameOf, rhinoOriginOf, rhinoUnitOf, viewerToRhino } from './frame';
import { RhinoWireOverlay } from './RhinoWireOverlay';
import { readWires } from './wireRecords';

/** Loads a GLB file that the core has written, with a whole document or with changed objects. */
async function loadRhinoGlb(path: string, signal: AbortSignal): Promise<PreparedModel> {
  const loader = loaderForPath('glb');
  if (!loader) throw new Error('No reader for .glb files');
  return loader.load(await readFileBytes(path, signal), { path, name: path, signal });
}

/** The drawn document: its faces and lines, with all patches applied. */
export class DrawnModel implements RhinoSceneRefs {
  readonly #ended = new AbortController();

  private constructor(
    private readonly model: PreparedModel,
    readonly wires: RhinoWireOverlay,
    readonly layered: PatchedScene,
    readonly frame: RhinoFrame,
  ) {}

  /**
   * Builds the scene and takes ownership of the model. If this fails, the caller must dispose of the model.
   */
  static async build(
    model: PreparedModel,
    patches: readonly ModelPatch[],
    options: BuildOptions & { readonly signal: AbortSignal },
  ): Promise<DrawnModel> {
    // Lines are read first, because building the scene of the faces consumes the loaded tree.
    const wires = new RhinoWireOverlay(await readWires(model.root, options.signal));
    const frame = rhinoFrameOf(model);
    let drawn: DrawnModel | undefined;
    try {
      const layered = new PatchedScene(await buildScene(model, { ...options, hasEdges: false }));
      layered.setVisualStyle('shaded', false);
      drawn = new DrawnModel(model, wires, layered, frame);
      for (const patch of patches) {
        throwIfAborted(options.signal);
        await drawn.patch(patch);
      }
      return drawn;
    } catch (error) {
      drawn?.layered.dispose();
      wires.dispose();
      throw error;
    }
  }

  /**
   * Applies a patch. Call this again only after the previous patch is done. Returns whether the model must then
   * be loaded again, or even exported again because its unit has changed.
   */
  async patch({ path, ids, empty, removed }: ModelPatch): Promise<'applied' | 'needs load' | 'needs export'> {
    const { signal } = this.#ended;
    // If the file can't be read, the old shapes must still be removed.
    const model = ids.length > 0 ? await loadRhinoGlb(path, signal).catch(() => null) : null;
    throwIfAborted(signal);
    const unit = model && rhinoUnitOf(model);
    if (unit && !isSameUnit(unit, this.frame.scale)) {
      model.dispose();
      return 'needs export';
    }
    const origin = model && rhinoOriginOf(model);
    if (origin && !isSameOrigin(this.frame, origin)) {
      // Another window has had the model exported again.
      model?.dispose();
      return 'needs load';
    }
    const changed = [...ids, ...empty];
    const wires = model ? await readWires(model.root, signal) : new Map();
    this.wires.applyPatch(wires, [...changed, ...removed]);
    await this.layered.applyPatch(model, changed, removed, signal);
    return model || ids.length === 0 ? 'applied' : 'needs load';
  }

  /** Returns the line segments of objects in model coordinates. */
  linesOf(ids: readonly string[]): readonly (readonly RhinoPoint[])[] {
    return ids.flatMap((id) => {
      const { positions = new Float32Array() } = this.wires.wires.get(id) ?? {};
      const pointAt = (at: number) => viewerToRhino(this.frame, new Vector3().fromArray(positions, at));
      return Array.from({ length: positions.length / 6 }, (_, line) => [
        pointAt(line * 6),
        pointAt(line * 6 + 3),
      ]);
    });
  }

  dispose(): void {
    this.#ended.abort();
    this.layered.dispose();
    this.wires.dispose();
    this.model.dispose();
  }
}
