import type { RhinoObject } from '../../../shared/cad/rhino/document';
import { fieldsOf, numberOr, textOr } from '../../../shared/read';
import { BurstReader } from '../../cad/BurstReader';
import { BridgeError } from '../../cad/bridgeRequest';
import type { DocumentPages } from '../../cad/DocumentPages';
import { type DocumentChanges, type Unread, UnreadChanges, withHistory } from '../../cad/UnreadChanges';
import { isRhinoOccupied, rhinoRequest } from '../bridge';
import { type RhinoChanges, readRhinoChanges } from '../changes';
import type { RhinoBridge, RhinoFacts, RhinoHolder, RhinoModels } from '../parts';
import { rhinoCatalogOf, rhinoObjectsOf } from '../records';

const TIMES = { quietMs: 80, longestMs: 1000, retryMs: 2000 };
const MOST_RECORDS = 2000;

export interface FollowerParts {
  readonly bridge: Pick<RhinoBridge, 'inRhino'>;
  readonly pages: DocumentPages;
  readonly models: Pick<RhinoModels, 'noteRhino3DChanges' | 'noteRhino3DViewer'>;
}

/** What the follower knows of the document through the link that it works for. */
export interface FollowedState {
  /** Null while no Rhino can be asked. */
  readonly port: number | null;
  readonly serial: number | null;
  readonly session: string | null;
  readonly counter: number;
  readonly revision: string | null;
}

/** Brings the pages of one document after what changes in Rhino. */
export class ChangeFollower {
  readonly #unread = new UnreadChanges<string>();
  readonly #reader: BurstReader<Unread<string>>;

  constructor(
    private readonly file: string,
    facts: Pick<RhinoFacts, 'noteModelChanged'>,
    private readonly parts: FollowerParts,
    private readonly state: () => FollowedState,
    /** Told after each reading of changes: whether they wait until Rhino answers. */
    onTried: (isWaiting: boolean) => void,
  ) {
    this.#reader = new BurstReader(this.#unread, {
      ...TIMES,
      onNews({ changed, deleted }) {
        parts.models.noteRhino3DChanges(file, changed, deleted);
        facts.noteModelChanged(file, 'rhino');
      },
      isReady: () => state().port !== null,
      read: (unread) => this.#read(unread),
      isAway: (error) =>
        isRhinoOccupied(error) ||
        (error instanceof BridgeError && ['unreachable', 'offline', 'lost'].includes(error.code)),
      onTried,
      onGivenUp: () => this.reload(),
    });
  }

  note(changes: RhinoChanges): void {
    this.#unread.add(changes);
    this.#reader.noteNews();
  }

  /** More has happened since that moment than anybody told. */
  catchUp(since: number): void {
    this.#unread.addSince(since);
    this.#reader.noteNews();
  }

  /** The objects of another session are others, even under the same ids. */
  forget(): void {
    this.#unread.take();
  }

  /** The pages have to read everything again, and with it what waits here. */
  reload(): void {
    this.forget();
    const { revision, counter } = this.state();
    this.parts.pages.push(this.file, 'MODELS_RHINO_PATCH', {
      objects: [],
      removed: [],
      revision: revision ?? '',
      counter,
      has3d: false,
      reload: true,
    });
  }

  stop(): void {
    this.#reader.stop();
  }

  async #read(unread: Unread<string>): Promise<void> {
    const { port, session } = this.state();
    if (port === null) return;
    const known = await this.#withHistory(unread);
    if (!known) {
      this.reload();
      return;
    }
    const { changed, deleted, tables } = known;
    const read = async (route: string, body: object) => {
      const options = { body: { document: this.file, ...body } };
      const ask = ({ port: its }: RhinoHolder) => rhinoRequest(its, 'POST', route, options);
      return fieldsOf(await this.parts.bridge.inRhino(this.file, ask, 'normal', 'reading what has changed'));
    };
    const objects: RhinoObject[] = [];
    let { revision, counter } = this.state();
    for (let from = 0; from < changed.length; from += MOST_RECORDS) {
      const reply = await read('records', { ids: changed.slice(from, from + MOST_RECORDS) });
      objects.push(...rhinoObjectsOf(reply.objects));
      revision = textOr(reply.revision, revision);
      counter = numberOr(reply.counter, counter);
    }
    const catalog = tables ? rhinoCatalogOf(await read('catalog', {})) : null;
    // Opened anew meanwhile, and the pages were told to reload.
    if (this.state().session !== session) return;
    this.parts.pages.push(this.file, 'MODELS_RHINO_PATCH', {
      objects,
      removed: deleted,
      revision: revision ?? '',
      counter,
      ...(catalog && { catalog }),
      has3d: changed.length + deleted.length > 0,
    });
  }

  /** Null when nobody knows what has happened. */
  async #withHistory({ since, ...told }: Unread<string>): Promise<DocumentChanges<string> | null> {
    if (since === null) return told;
    const history = await this.parts.bridge.inRhino(this.file, (holder) => readRhinoChanges(holder, since));
    if (!history || history.session !== this.state().session) return null;
    this.parts.models.noteRhino3DChanges(this.file, history.changed, history.deleted);
    return withHistory(told, history);
  }
}
