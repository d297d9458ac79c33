import { existsSync } from 'node:fs';
import { mkdir, readFile, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { ModelPatch } from '../../../shared/cad/live';
import type { RhinoPoint } from '../../../shared/cad/rhino/document';
import { isRecord } from '../../../shared/isRecord';
import { replaceFile } from '../../files/replaceFile';
import { rhinoCacheDirFor } from '../cache';

/** Describes the model that Rhino has exported of a document, and the patches since. */
export interface ExportedModel {
  /** Session of the document when it was exported. */
  readonly session: string | null;
  /** Counter of the latest change that the model and its patches include. */
  readonly counter: number;
  readonly revision: string;
  /** Origin of the model in the document's coordinates. Patches must use the same one. */
  readonly origin: RhinoPoint;
  readonly patches: readonly ModelPatch[];
  /**
   * Whether layers or materials have changed since. Patches don't recolour objects that were exported
   * earlier.
   */
  readonly isFaded?: boolean;
  /**
   * Whether a patch had objects so far from the origin that they look coarse. The model is then exported again,
   * but only once: the other objects may keep its origin where it is.
   */
  readonly isSpread?: boolean;
}

/** Files of the exported 3D model of one document. Rhino itself writes the geometry. */
export class RhinoModelFiles {
  readonly folder: string;
  readonly glb: string;
  readonly patchFolder: string;
  readonly #meta: string;

  constructor(path: string, home: string) {
    this.folder = rhinoCacheDirFor(path, home);
    this.glb = join(this.folder, 'model.glb');
    this.patchFolder = join(this.folder, 'patches');
    this.#meta = join(this.folder, 'model.meta.json');
  }

  /** Returns null unless the model and all its patches exist. */
  async read(): Promise<ExportedModel | null> {
    try {
      const model: unknown = JSON.parse(await readFile(this.#meta, 'utf8'));
      if (!isRecord(model) || !Array.isArray(model.patches) || !existsSync(this.glb)) return null;
      // The cast is safe, because only this class writes the file.
      const exported = model as unknown as ExportedModel;
      return exported.patches.every(({ ids, path }) => ids.length === 0 || existsSync(path))
        ? exported
        : null;
    } catch {
      return null;
    }
  }

  write(model: ExportedModel): Promise<void> {
    return replaceFile(this.#meta, Buffer.from(JSON.stringify(model)));
  }

  /**
   * Deletes the record and patches of the last export, so that they can't be combined with a new or failed
   * one.
   */
  async beginExport(): Promise<void> {
    await rm(this.#meta, { force: true });
    await rm(this.patchFolder, { recursive: true, force: true });
    await mkdir(this.folder, { recursive: true });
  }

  /** Returns a text that differs each time the model is written, or null if there is no model. */
  async glbState(): Promise<string | null> {
    const file = await stat(this.glb).catch(() => null);
    return file && `${file.mtimeMs} ${file.size}`;
  }
}
