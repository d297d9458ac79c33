import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { pipeline } from 'node:stream/promises';
import type { RhinoPackage } from '../../../shared/cad/rhino/document';
import type { DocVersion, IndexChangeList, IndexIdsResult, IndexRevision } from '../../modelIndex/session';
import type { RhinoBridge } from '../bridge';
import type { RhinoModels } from '../models/models';
import { RhinoIndexSession } from './RhinoIndexSession';

/**
 * Reads a document from the saved file. The session ends when the file is saved again or the document is
 * opened in Rhino.
 */
export class RhinoFileIndexSession extends RhinoIndexSession {
  #digest: Promise<string> | null = null;
  #state: string | null = null;

  constructor(
    file: string,
    models: Pick<RhinoModels, 'readRhinoPackage'>,
    private readonly bridge: Pick<RhinoBridge, 'documents'>,
  ) {
    super(file, models);
  }

  async revision(isNow = false): Promise<IndexRevision> {
    await this.#check(isNow);
    this.#digest ??= digestOf(this.file);
    const revision = await this.#digest;
    // The file may have been saved while it was being read.
    await this.#check();
    return { revision, counter: null, session: null, serial: null };
  }

  async version(): Promise<IndexRevision & { readonly doc_version: DocVersion }> {
    const revision = await this.revision();
    return { ...revision, doc_version: { guid: revision.revision, saves: null, modified: false } };
  }

  async busy(): Promise<boolean> {
    return false;
  }

  async ids(ids: readonly string[]): Promise<IndexIdsResult> {
    const { catalog, objects } = await this.package();
    const requested = new Set(ids);
    const found = objects.filter(({ id }) => requested.has(id));
    return { ...(await this.revision()), batches: this.batchesFor(ids, catalog, found) };
  }

  /** A file has no history, so a sync compares everything. */
  async changes(): Promise<IndexChangeList> {
    return { ...(await this.revision()), complete: false, sets: [] };
  }

  protected override async package(isNew = false): Promise<RhinoPackage> {
    const document = await super.package(isNew);
    await this.#check();
    return document;
  }

  /** Throws if the file is outdated. With `isNow`, also throws if Rhino doesn't report whether it is. */
  async #check(isNow = false): Promise<void> {
    const { size, mtimeMs } = await stat(this.file);
    const state = `${size} ${mtimeMs}`;
    this.#state ??= state;
    if (state !== this.#state) throw new Error('The file has been saved again since.');
    const held = await this.bridge.documents.find(this.file);
    if (held.status === 'open' && !held.holder.instance.outdated)
      throw new Error('The model is now open in Rhino.');
    if (isNow && (held.status === 'waiting' || held.status === 'unreachable')) throw new Error(held.message);
  }
}

async function digestOf(file: string): Promise<string> {
  const hash = createHash('sha1');
  await pipeline(createReadStream(file), hash);
  return hash.digest('hex').slice(0, 16);
}
