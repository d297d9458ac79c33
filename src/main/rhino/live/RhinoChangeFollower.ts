import { parseRevision } from '../../../shared/cad/revision';
import type { RhinoObject } from '../../../shared/cad/rhino/document';
import { fieldsOf } from '../../../shared/read';
import { BurstReader } from '../../cad/BurstReader';
import { BridgeError } from '../../cad/bridgeRequest';
import type { DocumentPages } from '../../cad/DocumentPages';
import {
  type DocumentChanges,
  type HistorySet,
  type Unread,
  UnreadChanges,
  withHistory,
} from '../../cad/UnreadChanges';
import { isRhinoOccupied, rhinoRequest } from '../bridge';
import { type RhinoChanges, readRhinoChanges, rhinoRevision } from '../changes';
import type { RhinoBridge, RhinoFacts, RhinoHolder, RhinoModels } from '../parts';
import { rhinoCatalogOf, rhinoObjectsOf } from '../records';

const TIMES = { quietMs: 80, longestMs: 1000, retryMs: 2000 };
const MAX_RECORDS = 2000;

export interface FollowerParts {
  readonly bridge: Pick<RhinoBridge, 'inRhino'>;
  readonly pages: DocumentPages;
  readonly models: Pick<RhinoModels, 'noteRhino3DChanges' | 'noteRhino3DViewer'>;
}

/** The follower's view of the link that owns it. */
interface Link {
  /** Returns the port of the Rhino that has the document open, or null if none can be asked. */
  readonly port: () => number | null;
  /** Called with each change that is in Rhino's history but for which no event arrived. */
  readonly onMissedChange: (change: HistorySet<string>) => void;
  /**
   * Called after each attempt to read changes, with the reason if they are still unread. `patchedTo` may have
   * changed.
   */
  readonly onTried: (problem: 'waiting' | 'unread' | null) => void;
}

/** Updates the pages that show a document when it changes in Rhino. */
export class RhinoChangeFollower {
  readonly #unread = new UnreadChanges<string>();
  readonly #reader: BurstReader<Unread<string>>;

  constructor(
    private readonly file: string,
    facts: Pick<RhinoFacts, 'noteModelChanged'>,
    private readonly parts: FollowerParts,
    private readonly link: Link,
  ) {
    this.#reader = new BurstReader(this.#unread, {
      ...TIMES,
      onChanges({ changed, deleted }) {
        parts.models.noteRhino3DChanges(file, changed, deleted);
        facts.noteModelChanged(file, 'rhino');
      },
      isReady: () => link.port() !== null,
      read: (unread) => this.#read(unread),
      isAway: (error) =>
        isRhinoOccupied(error) ||
        (error instanceof BridgeError && ['unreachable', 'offline', 'lost'].includes(error.code)),
      onFailed: (isWaiting) => link.onTried(isWaiting ? 'waiting' : 'unread'),
      onGivenUp: () => this.#leaveToPages(),
    });
  }

  get toldTo(): string | null {
    return this.#unread.toldTo;
  }

  get patchedTo(): string | null {
    return this.#unread.patchedTo;
  }

  /** Takes a change reported by Rhino. */
  note(changes: RhinoChanges, revision: string | null, isCut: boolean): void {
    this.#unread.add(changes, revision, isCut);
    this.#reader.scheduleRead();
  }

  /**
   * Takes the current revision of the document. If it is ahead of the reported changes, the missing ones are
   * read.
   */
  noteRevision(revision: string | null): void {
    this.#unread.noteRevision(revision);
    if (!this.#unread.isEmpty) this.#reader.scheduleRead();
  }

  stop(): void {
    this.#reader.stop();
  }

  #leaveToPages(): void {
    this.#unread.leaveToPages();
    this.link.onTried(null);
  }

  async #read(unread: Unread<string>): Promise<void> {
    const reach = { from: this.#unread.patchedTo, to: this.#unread.toldTo };
    const known = await this.#withHistory(unread, parseRevision(reach.to)?.session);
    if (!known) {
      this.#leaveToPages();
      return;
    }
    const { changed, deleted, tables } = known;
    const read = async (route: string, body: object) => {
      const options = { body: { document: this.file, ...body } };
      const ask = ({ port }: RhinoHolder) => rhinoRequest(port, 'POST', route, options);
      return fieldsOf(await this.parts.bridge.inRhino(this.file, ask, 'normal', 'reading what has changed'));
    };
    const objects: RhinoObject[] = [];
    for (let from = 0; from < changed.length; from += MAX_RECORDS) {
      const reply = await read('records', { ids: changed.slice(from, from + MAX_RECORDS) });
      objects.push(...rhinoObjectsOf(reply.objects));
    }
    const catalog = tables ? rhinoCatalogOf(await read('catalog', {})) : null;
    this.#unread.notePatched(reach);
    // After the document was reopened, the same ids may belong to other objects.
    if (this.#unread.patchedTo === reach.to) {
      this.parts.pages.push(this.file, 'MODELS_RHINO_PATCH', {
        objects,
        removed: deleted,
        reach,
        ...(catalog && { catalog }),
        has3d: changed.length + deleted.length > 0,
      });
    }
    this.link.onTried(null);
  }

  /**
   * Adds changes from Rhino's history if some weren't reported. Returns null if the history is incomplete.
   */
  async #withHistory(
    { since, ...reported }: Unread<string>,
    session: string | undefined,
  ): Promise<DocumentChanges<string> | null> {
    if (since === null) return reported;
    const history = await this.parts.bridge.inRhino(this.file, (holder) => readRhinoChanges(holder, since));
    if (!history || parseRevision(rhinoRevision(history))?.session !== session) return null;
    this.parts.models.noteRhino3DChanges(this.file, history.changed, history.deleted);
    for (const change of this.#unread.takeUnreported(history.sets)) this.link.onMissedChange(change);
    return withHistory(reported, history);
  }
}
