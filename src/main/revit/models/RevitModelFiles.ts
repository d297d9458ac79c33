import { existsSync } from 'node:fs';
import { mkdir, readFile, rm, stat } from 'node:fs/promises';
import { isAbsolute, join, resolve } from 'node:path';
import type { ModelPatch } from '../../../shared/cad/live';
import { fieldsOf, textOr } from '../../../shared/read';
import { type FileState, fileStateOf } from '../../files/fileVersion';
import { revitCacheDirFor, revitCacheFile, writeFileAtomic } from '../cache';

type Fields = Readonly<Record<string, unknown>>;

interface Export extends FileState {
  /**
   * Revision of the document when the export was made. Null if the export was interrupted before it was
   * recorded.
   */
  readonly revision: string | null;
  readonly patches: readonly ModelPatch[];
}

/** Files of the exported 3D model of one document and of its patches. Revit itself writes the geometry. */
export class RevitModelFiles {
  readonly folder: string;
  readonly glb: string;
  readonly patchFolder: string;
  readonly #meta: string;
  readonly #patches: string;

  constructor(
    private readonly document: string,
    home: string,
  ) {
    this.folder = revitCacheDirFor(document, home);
    this.glb = revitCacheFile(document, home, 'model.glb');
    this.patchFolder = join(this.folder, 'patches');
    this.#meta = join(this.folder, 'model.meta.json');
    this.#patches = join(this.folder, 'model.patches.json');
  }

  stat(): Promise<FileState | null> {
    return fileStateOf(this.glb);
  }

  /** Returns null if there is no export. */
  async readExport(): Promise<Export | null> {
    const file = await this.stat();
    if (!file) return null;
    const { mtimeMs, size } = file;
    const meta = await readRecord(this.#meta);
    // A model newer than its record means that the patches belong to an earlier export.
    const isNoted = mtimeMs <= Date.parse(String(meta.created_at)) + 1000;
    const revision = textOr(meta.revision, null);
    if (!isNoted) return { mtimeMs, size, revision: null, patches: [] };
    const list = await readRecord(this.#patches);
    const isOfIt = (list.base_revision ?? null) === revision && Array.isArray(list.patches);
    // The cast is safe, because only this class writes the file.
    const patches = isOfIt ? (list.patches as readonly ModelPatch[]) : [];
    return { mtimeMs, size, revision, patches };
  }

  async noteExport(revision: string | null): Promise<void> {
    const meta = { source: this.document, revision, created_at: new Date().toISOString() };
    await this.#write(this.#meta, meta);
    await this.writePatches(revision, []);
  }

  async writePatches(revision: string | null, patches: readonly ModelPatch[]): Promise<void> {
    await this.#write(this.#patches, { base_revision: revision, patches });
  }

  /** Returns the progress of an export, which older bridges report only in this file. */
  readProgress(): Promise<Fields> {
    return readRecord(join(this.folder, 'model.progress.json'));
  }

  /** Deletes any old file of a patch and returns the name under which Revit is to write the new one. */
  async beginPatch(seq: number): Promise<string> {
    const name = `patch-${seq}`;
    await mkdir(this.patchFolder, { recursive: true });
    await rm(join(this.patchFolder, `${name}.glb`), { force: true });
    return name;
  }

  patchFile(named: unknown, name: string): string {
    if (typeof named !== 'string' || named === '') return join(this.patchFolder, `${name}.glb`);
    return isAbsolute(named) ? named : resolve(this.patchFolder, named);
  }

  async sizeOf(patches: readonly ModelPatch[]): Promise<number> {
    const sizes = await Promise.all(
      patches.map(({ path }) =>
        stat(path).then(
          ({ size }) => size,
          () => 0,
        ),
      ),
    );
    return sizes.reduce((sum, size) => sum + size, 0);
  }

  #write(file: string, content: object): Promise<void> {
    return writeFileAtomic(file, JSON.stringify(content, null, 2));
  }
}

/** Returns the patches whose files still exist, and those that need none. */
export const loadablePatches = (patches: readonly ModelPatch[]): readonly ModelPatch[] =>
  patches.filter(({ ids, path }) => ids.length === 0 || existsSync(path));

async function readRecord(file: string): Promise<Fields> {
  try {
    const content: unknown = JSON.parse(await readFile(file, 'utf8'));
    return fieldsOf(content);
  } catch {
    return {};
  }
}
