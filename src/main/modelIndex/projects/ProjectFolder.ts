import { createHash } from 'node:crypto';
import { appendFile, mkdir, readFile } from 'node:fs/promises';
import { basename, extname, join, relative, resolve } from 'node:path';
import { isRecord } from '../../../shared/isRecord';
import { numberOr, textOr, textsOf } from '../../../shared/read';
import { resolveDocuments } from '../../cad/documents';
import { isWithinPath } from '../../files/paths';
import { replaceFile } from '../../files/replaceFile';
import { createTaskQueue } from '../../taskQueue';
import { MODEL_INDEX_SCHEMA_VERSION } from '../schema';

/** Data about a model that is stored between two starts of the app. */
export interface ManifestModel {
  readonly path: string;
  readonly app: string;
  /** Path of the index, relative to the project's folder. */
  readonly file: string;
  readonly state: string;
  readonly revision: string | null;
  readonly indexedAt: string | null;
  /** Size of the model's file when it was last indexed. Null if it couldn't be read. */
  readonly size: number | null;
  readonly mtimeMs: number | null;
  readonly skipped?: true;
}

export interface ProjectManifest {
  readonly version: 1;
  readonly projectId: string;
  readonly name: string | null;
  readonly roots: readonly string[];
  readonly schemaVersion: number;
  /** Missing until the user has decided. */
  readonly indexing?: boolean;
  readonly models: readonly ManifestModel[];
}

/** Folder with the indexes of a project, its manifest, and a log of the indexing. */
export class ProjectFolder {
  readonly path: string;
  readonly #writes = createTaskQueue();
  readonly #lines = createTaskQueue();

  constructor(
    home: string,
    readonly projectId: string,
  ) {
    this.path = join(home, 'Dolva', 'projects', projectId.replace(/[^A-Za-z0-9_-]/g, '_'));
  }

  emptyManifest(roots: readonly string[]): ProjectManifest {
    const { projectId } = this;
    return {
      version: 1,
      projectId,
      name: null,
      roots,
      schemaVersion: MODEL_INDEX_SCHEMA_VERSION,
      models: [],
    };
  }

  /** Returns null if there is no usable manifest. */
  async readManifest(): Promise<ProjectManifest | null> {
    try {
      const read: unknown = JSON.parse(await readFile(this.#manifestPath, 'utf8'));
      if (!isRecord(read) || read.version !== 1 || !Array.isArray(read.models)) return null;
      const models = read.models.filter(isRecord).flatMap(manifestModelOf);
      await resolveDocuments(models.map(({ path }) => path));
      return {
        ...this.emptyManifest(textsOf(read.roots)),
        name: textOr(read.name, null),
        schemaVersion: numberOr(read.schemaVersion, 0),
        ...(typeof read.indexing === 'boolean' ? { indexing: read.indexing } : {}),
        models,
      };
    } catch {
      return null;
    }
  }

  writeManifest(manifest: ProjectManifest): Promise<void> {
    return this.#writes(async () => {
      await this.make();
      await replaceFile(this.#manifestPath, Buffer.from(JSON.stringify(manifest, null, 2)));
    });
  }

  async make(): Promise<void> {
    await mkdir(join(this.path, 'index', 'links'), { recursive: true });
    await mkdir(join(this.path, 'logs'), { recursive: true });
  }

  /**
   * Returns the path of a model's index. The manifest may have been edited, so paths outside the index folder
   * are ignored.
   */
  indexFile(model: string, known: Pick<ManifestModel, 'file'> | null): string {
    const folder = join(this.path, 'index');
    const named = known && resolve(this.path, known.file);
    if (named?.endsWith('.sqlite') && isWithinPath(named, folder)) return named;
    return join(folder, indexFileName(model));
  }

  nameOfIndexFile(file: string): string {
    return relative(this.path, file);
  }

  /** Appends a line to the log. Never throws. */
  log(text: string): void {
    const now = new Date().toISOString();
    const file = join(this.path, 'logs', `indexing-${now.slice(0, 10)}.log`);
    void this.#lines(() => appendFile(file, `${now} ${text}\n`)).catch(() => {});
  }

  get #manifestPath(): string {
    return join(this.path, 'project.json');
  }
}

/** Returns a file name with a hash of the model's path, so that models of the same name don't collide. */
function indexFileName(model: string): string {
  const name = basename(model, extname(model))
    .replace(/[^A-Za-z0-9 ._-]/g, '_')
    .slice(0, 60);
  const digest = createHash('sha1').update(resolve(model).toLowerCase()).digest('hex');
  return `${name || 'model'}-${digest.slice(0, 8)}.sqlite`;
}

function manifestModelOf(model: Readonly<Record<string, unknown>>): readonly ManifestModel[] {
  const { path, app, file, state } = model;
  if (typeof path !== 'string' || path === '') return [];
  return [
    {
      path,
      app: textOr(app, ''),
      file: textOr(file, ''),
      state: textOr(state, ''),
      revision: textOr(model.revision, null),
      indexedAt: textOr(model.indexedAt, null),
      size: numberOr(model.size, null),
      mtimeMs: numberOr(model.mtimeMs, null),
      ...(model.skipped === true ? { skipped: true } : {}),
    },
  ];
}
