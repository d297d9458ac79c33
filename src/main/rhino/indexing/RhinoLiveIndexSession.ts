import type { RhinoCatalog, RhinoObject } from '../../../shared/cad/rhino/document';
import { fieldsOf, numberOr, recordsOf, textOr, textsOf } from '../../../shared/read';
import type { DocVersion, IndexChangeList, IndexIdsResult, IndexRevision } from '../../modelIndex/session';
import { type RhinoDocument, rhinoCatalogOf, rhinoObjectsOf } from '../answers/document';
import { type RhinoBridge, type RhinoHolder, rhinoRequest } from '../bridge';
import { rhinoChangesOf } from '../changes';
import type { RhinoModels } from '../models/models';
import { blockId, DOCUMENT_ID } from './batches';
import { RhinoIndexSession } from './RhinoIndexSession';

const MAX_RECORDS = 2000;

const revisionOf = ({ revision, counter, session, serial }: RhinoDocument): IndexRevision => ({
  revision: revision ?? '',
  counter,
  session,
  serial: serial === null ? null : String(serial),
});

type Fields = Readonly<Record<string, unknown>>;

/**
 * Whether blocks may have been edited. Rhino then reports a changed table, but not the instances of the blocks. The
 * names of its tables aren't fixed, so every table except layers and materials, which change most often, may be the
 * table of blocks.
 */
const mayChangeBlocks = ({ tables }: Fields): boolean =>
  textsOf(tables).some((name) => !/layer|material/i.test(name));

/** Reads a document from the Rhino that has it open. */
export class RhinoLiveIndexSession extends RhinoIndexSession {
  constructor(
    file: string,
    models: Pick<RhinoModels, 'readRhinoPackage'>,
    private readonly bridge: Pick<RhinoBridge, 'documents' | 'inRhino' | 'rhinoAgentBusy'>,
  ) {
    super(file, models);
  }

  async revision(): Promise<IndexRevision> {
    return revisionOf((await this.#holder()).document);
  }

  async version(): Promise<IndexRevision & { readonly doc_version: DocVersion }> {
    const { document } = await this.#holder();
    const { session, saves, modified } = document;
    return { ...revisionOf(document), doc_version: { guid: `${session}:${saves}`, saves, modified } };
  }

  busy(): Promise<boolean> {
    return this.bridge.rhinoAgentBusy(this.file);
  }

  async ids(ids: readonly string[]): Promise<IndexIdsResult> {
    const { document } = await this.#holder();
    const catalog = await this.#catalog();
    const objects: RhinoObject[] = [];
    const objectIds = ids.filter((id) => id !== DOCUMENT_ID);
    let { revision, counter } = revisionOf(document);
    for (let from = 0; from < objectIds.length; from += MAX_RECORDS) {
      const reply = await this.#read('records', { ids: objectIds.slice(from, from + MAX_RECORDS) });
      objects.push(...rhinoObjectsOf(reply.objects));
      revision = textOr(reply.revision, revision);
      counter = numberOr(reply.counter, counter);
    }
    return { ...revisionOf(document), revision, counter, batches: this.batchesFor(ids, catalog, objects) };
  }

  async changes(since: number, session: string | null): Promise<IndexChangeList> {
    const { document } = await this.#holder();
    const query = { document: String(document.serial), since: String(since) };
    const reply = fieldsOf(await this.#ask(({ port }) => rhinoRequest(port, 'GET', 'changes', { query })));
    const replySession = textOr(reply.session, null);
    const sets = recordsOf(reply.sets);
    const blocks = sets.some(mayChangeBlocks) ? (await this.#catalog()).blocks : [];
    const blockIds = blocks.map(({ name }) => blockId(name));
    return {
      ...revisionOf(document),
      revision: textOr(reply.revision, ''),
      counter: numberOr(reply.counter, null),
      session: replySession,
      complete: reply.complete === true && (session === null || session === replySession),
      sets: sets.map((set) => ({
        counter: numberOr(set.counter, 0),
        revision: textOr(set.revision, ''),
        at: new Date(numberOr(set.at, 0) * 1000).toISOString(),
        source: textOr(set.source, null),
        added: textsOf(set.added),
        // Layers and similar tables are indexed with the document itself.
        modified: [
          ...textsOf(set.modified),
          ...(rhinoChangesOf(set).tables ? [DOCUMENT_ID] : []),
          ...(mayChangeBlocks(set) ? blockIds : []),
        ],
        deleted: textsOf(set.deleted),
      })),
    };
  }

  async #catalog(): Promise<RhinoCatalog> {
    return rhinoCatalogOf(await this.#read('catalog', {}));
  }

  async #read(route: string, body: object): Promise<Fields> {
    const options = { body: { document: this.file, ...body } };
    return fieldsOf(await this.#ask(({ port }) => rhinoRequest(port, 'POST', route, options)));
  }

  #ask(request: (holder: RhinoHolder) => Promise<unknown>): Promise<unknown> {
    return this.bridge.inRhino(this.file, request, 'normal', 'reading the model for its index');
  }

  async #holder(): Promise<RhinoHolder> {
    const held = await this.bridge.documents.find(this.file);
    if (held.status === 'open' && !held.holder.instance.outdated) return held.holder;
    throw new Error('The model is no longer open in Rhino.');
  }
}
