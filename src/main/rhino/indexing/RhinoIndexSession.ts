import type { RhinoCatalog, RhinoObject, RhinoPackage } from '../../../shared/cad/rhino/document';
import type { IndexBatch } from '../../modelIndex/batch';
import type { IndexDomain } from '../../modelIndex/schema';
import type {
  DocVersion,
  IndexChangeList,
  IndexFingerprint,
  IndexIdsResult,
  IndexPage,
  IndexRevision,
  IndexSession,
  IndexSessionInfo,
} from '../../modelIndex/session';
import type { RhinoModels } from '../models/models';
import {
  catalogVersion,
  DOCUMENT_ID,
  objectVersion,
  rhinoCatalogBatch,
  rhinoDocumentBatch,
  rhinoElementsBatch,
  rhinoTypesBatch,
  rhinoViewsBatch,
  titleOf,
} from './batches';

const ADAPTER_VERSION = 1;
const PAGE = 1000;
const KEPT_MS = 60_000;

/** Reads a whole document and returns it in pages. */
export abstract class RhinoIndexSession implements IndexSession {
  readonly app = 'rhino';
  readonly background = false;
  #package: Promise<RhinoPackage> | null = null;
  #timer: NodeJS.Timeout | undefined;

  constructor(
    readonly file: string,
    private readonly models: Pick<RhinoModels, 'readRhinoPackage'>,
  ) {}

  abstract revision(isNow?: boolean): Promise<IndexRevision>;
  abstract version(): Promise<IndexRevision & { readonly doc_version: DocVersion }>;
  abstract busy(): Promise<boolean>;
  abstract changes(counter: number, session: string | null): Promise<IndexChangeList>;
  abstract ids(ids: readonly string[]): Promise<IndexIdsResult>;

  async info(): Promise<IndexSessionInfo> {
    // The version is read before the package, so the package can only be newer. In the other order, changes
    // in between would never be read.
    const { doc_version, ...revision } = await this.version();
    const { catalog, objects } = await this.package(true);
    const { layers, materials, blocks, named_views: views } = catalog;
    return {
      ...revision,
      adapter_version: ADAPTER_VERSION,
      doc_version,
      domains: ['document', 'catalog', 'types', 'elements', 'views'],
      counts: {
        document: 1,
        catalog: layers.length + materials.length,
        types: blocks.length,
        elements: objects.length,
        views: views.length,
      },
      document: { serial: revision.serial ?? '', title: titleOf(catalog, this.file), path: this.file },
    };
  }

  async page(domain: IndexDomain, cursor: string | null): Promise<IndexPage> {
    const revision = await this.revision();
    const { catalog, objects } = await this.package();
    if (domain !== 'elements') {
      const batch = this.#catalogBatches(catalog).find((each) => each.domain === domain);
      const progress = { done: 1, total: 1 };
      return { ...revision, batch: batch ?? { domain, subjects: [] }, next_cursor: null, progress };
    }
    const from = Number(cursor ?? 0);
    const done = Math.min(from + PAGE, objects.length);
    return {
      ...revision,
      batch: rhinoElementsBatch(objects.slice(from, done), catalog.unit_scale_m),
      next_cursor: done < objects.length ? String(done) : null,
      progress: { done, total: objects.length },
    };
  }

  async fingerprint(): Promise<IndexFingerprint> {
    const { doc_version, ...revision } = await this.version();
    const { catalog, objects } = await this.package(true);
    const versions = objects.map((object) => [object.id, objectVersion(object)] as const);
    return {
      ...revision,
      doc_version,
      next_cursor: null,
      rows: [[DOCUMENT_ID, catalogVersion(catalog)], ...versions],
      progress: { done: objects.length, total: objects.length },
    };
  }

  async changedSince(): ReturnType<IndexSession['changedSince']> {
    return { supported: false };
  }

  async close(): Promise<void> {}

  /**
   * Returns the document, which is read once, or again with `isNew`. It is dropped after a minute without
   * use, because large documents take much memory.
   */
  protected async package(isNew = false): Promise<RhinoPackage> {
    if (isNew) this.#package = null;
    this.#package ??= this.models.readRhinoPackage(this.file).then((answer) => {
      if (answer.status === 'ready') return answer.package;
      throw new Error(answer.message);
    });
    const forget = () => {
      this.#package = null;
    };
    clearTimeout(this.#timer);
    this.#timer = setTimeout(forget, KEPT_MS).unref();
    return this.#package.catch((error: unknown) => {
      forget();
      throw error;
    });
  }

  /**
   * Returns the batches for these ids: found objects, deleted objects, and the document itself if its id is
   * among them.
   */
  protected batchesFor(
    ids: readonly string[],
    catalog: RhinoCatalog,
    found: readonly RhinoObject[],
  ): readonly IndexBatch[] {
    const known = new Set([DOCUMENT_ID, ...found.map(({ id }) => id)]);
    const deleted = ids.filter((id) => !known.has(id));
    return [
      ...(ids.includes(DOCUMENT_ID) ? this.#catalogBatches(catalog) : []),
      rhinoElementsBatch(found, catalog.unit_scale_m, deleted),
    ];
  }

  #catalogBatches(catalog: RhinoCatalog): readonly IndexBatch[] {
    return [
      rhinoDocumentBatch(catalog, this.file),
      rhinoCatalogBatch(catalog),
      rhinoTypesBatch(catalog),
      rhinoViewsBatch(catalog),
    ];
  }
}
