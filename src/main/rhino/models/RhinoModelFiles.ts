import { existsSync } from 'node:fs';
import { mkdir, readFile, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { ModelPatch } from '../../../shared/cad/live';
import type { RhinoPoint } from '../../../shared/cad/rhino/document';
import { isRecord } from '../../../shared/isRecord';
import { replaceFile } from '../../files/replaceFile';
import { rhinoCacheDirFor } from '../cache';

/** What Rhino has exported of a document, and the patches since. */
export interface ExportedModel {
  /** Of the document, when it was exported. */
  readonly session: string | null;
  /** Every change up to this one is in the model or its patches. */
  readonly counter: number;
  readonly revision: string;
  /** Where the model's frame stands in the document; patches have to stand in the same. */
  readonly origin: RhinoPoint;
  readonly patches: readonly ModelPatch[];
  /** Layers or materials have changed since: patches don't recolour what was exported before. */
  readonly isFaded?: boolean;
}

/** The 3D model of one document, of which Rhino writes the shapes. */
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

  /** Null unless all of it is there. */
  async read(): Promise<ExportedModel | null> {
    try {
      const model: unknown = JSON.parse(await readFile(this.#meta, 'utf8'));
      if (!isRecord(model) || !Array.isArray(model.patches) || !existsSync(this.glb)) return null;
      // Nothing but this class writes the file.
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

  /** An export that fails must not pass for the one before, nor take its patches. */
  async beginExport(): Promise<void> {
    await rm(this.#meta, { force: true });
    await rm(this.patchFolder, { recursive: true, force: true });
    await mkdir(this.folder, { recursive: true });
  }

  /** Another text for every writing of the model; null without one. */
  async glbState(): Promise<string | null> {
    const file = await stat(this.glb).catch(() => null);
    return file && `${file.mtimeMs} ${file.size}`;
  }
}
