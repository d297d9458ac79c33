import { BurstReader } from '../../cad/BurstReader';
import { BridgeError } from '../../cad/bridgeRequest';
import type { DocumentPages } from '../../cad/DocumentPages';
import { covers, standingOf } from '../../cad/revision';
import { type Unread, UnreadChanges, withHistory } from '../../cad/UnreadChanges';
import { readRevitChanges } from '../changes';
import type { RevitBridge, RevitFacts, RevitModels, RevitPlans } from '../parts';

const TIMES = { quietMs: 700, longestMs: 3000, retryMs: 5000 };

export interface FollowerParts {
  readonly bridge: Pick<RevitBridge, 'inRevit'>;
  readonly pages: DocumentPages;
  readonly plans: RevitPlans;
  readonly models: RevitModels;
}

/** What the follower asks of the link that it works for. */
interface Link {
  /** Of the Revit that has the document; null while none has. */
  readonly port: () => number | null;
  readonly onRevision: (revision: string) => void;
  /** `isBehind` and `isWaiting` may have changed. */
  readonly onStanding: () => void;
  /** Whether the plan on the disk has what the pages have. */
  readonly onKept: (isKept: boolean) => void;
}

interface Told {
  readonly changed: readonly number[];
  readonly deleted: readonly number[];
  /** Revit has left ids out. */
  readonly isCut?: boolean;
}

/** Brings the plans and the 3D model of one document after what changes in Revit. */
export class ChangeFollower {
  readonly #unread = new UnreadChanges<number>();
  readonly #reader: BurstReader<Unread<number>>;
  /** Everything up to it was told, or is to be read from Revit's own history. */
  #toldTo: string | null = null;
  /** Everything up to it has been read. */
  #readTo: string | null = null;
  /** It was tried in vain; the next change, or the next look at Revit, tries again. */
  #hasGivenUp = false;
  #isWaiting = false;

  constructor(
    private readonly file: string,
    facts: Pick<RevitFacts, 'noteModelChanged'>,
    private readonly parts: FollowerParts,
    private readonly link: Link,
  ) {
    this.#reader = new BurstReader(this.#unread, {
      ...TIMES,
      onNews({ changed, deleted }) {
        parts.models.noteRevit3DChanges(file, changed, deleted);
        facts.noteModelChanged(file, 'revit');
      },
      isReady: () => link.port() !== null,
      read: (unread) => this.#read(unread),
      isAway,
      onTried: (isWaiting) => {
        this.#isWaiting = isWaiting;
        link.onStanding();
      },
      onGivenUp: () => {
        this.#hasGivenUp = true;
        link.onStanding();
      },
    });
  }

  /** Something that has changed could not be read. */
  get isBehind(): boolean {
    return this.#hasGivenUp;
  }

  /** Something has changed, and Revit can't be asked for it at the moment. */
  get isWaiting(): boolean {
    return this.#isWaiting;
  }

  /** What an edit has made, before Revit tells of it. */
  noteEdited(ids: readonly number[]): void {
    if (ids.length === 0) return;
    this.#unread.add({ changed: ids, deleted: [] });
    this.#reader.noteNews(0);
  }

  /** A change that Revit tells of. Where others are missing before it, its history has them. */
  note({ changed, deleted, isCut = false }: Told, revision: string | null): void {
    const [last, now] = [standingOf(this.#toldTo), standingOf(revision)];
    this.#unread.add({ changed, deleted });
    this.#takeUp();
    if (last && now?.session === last.session && (isCut || now.counter > last.counter + 1)) {
      this.#unread.addSince(Math.min(last.counter, now.counter - 1));
    }
    if (!covers(this.#toldTo, revision)) this.#toldTo = revision ?? this.#toldTo;
    if (!this.#unread.isEmpty) this.#reader.noteNews();
  }

  /** Revit says where the document stands, and perhaps that more has happened than anybody told. */
  noteStanding(revision: string | null): void {
    const [last, now] = [standingOf(this.#toldTo), standingOf(revision)];
    if (this.#hasGivenUp) {
      this.#takeUp();
      this.#reader.noteNews();
    }
    if (!now || covers(this.#toldTo, revision)) return;
    this.#toldTo = revision;
    if (!last) this.#readTo = revision;
    else if (last.session !== now.session) this.#reload(revision);
    else {
      this.#unread.addSince(last.counter);
      this.#reader.noteNews();
    }
  }

  stop(): void {
    this.#reader.stop();
  }

  /** What was given up is in Revit's history. */
  #takeUp(): void {
    if (!this.#hasGivenUp) return;
    this.#hasGivenUp = false;
    this.#unread.addSince(standingOf(this.#readTo)?.counter ?? null);
  }

  /** Nobody knows what has happened: the pages have to read everything again, and with it what waits here. */
  #reload(revision: string | null): void {
    this.#unread.take();
    this.#readTo = revision;
    const { pages } = this.parts;
    pages.push(this.file, 'MODELS_REVIT_PATCH', { elements: [], removed: [], revision, reload: true });
  }

  async #read({ since, ...told }: Unread<number>): Promise<void> {
    const { pages, plans, bridge, models } = this.parts;
    let [toldTo, changes] = [this.#toldTo, told];
    const session = standingOf(toldTo)?.session;
    if (since !== null && session !== undefined) {
      const read = (holder: Parameters<typeof readRevitChanges>[0]) =>
        readRevitChanges(holder, { session, counter: since });
      const history = await bridge.inRevit(this.file, read, 'normal', 'reading what has changed');
      if (!history) {
        this.#reload(toldTo);
        return;
      }
      models.noteRevit3DChanges(this.file, history.changed, history.deleted);
      changes = { ...told, ...withHistory(told, history) };
      toldTo = history.revision ?? toldTo;
    }
    const { changed, deleted } = changes;
    const reach = { from: this.#readTo, to: toldTo };
    const patch = await plans.patchRevitPlan(this.file, changed, deleted, reach);
    this.#readTo = toldTo;
    if (!patch) return;
    const { addedLevels, isKept, ...shown } = patch;
    this.link.onKept(isKept);
    if (patch.revision !== null) this.link.onRevision(patch.revision);
    pages.push(this.file, 'MODELS_REVIT_PATCH', { ...shown, pending3d: true });
    if (addedLevels && addedLevels.length > 0) plans.readAddedRevitLevels(this.file, addedLevels);
    const views = await plans.patchRevitViewPlans(this.file, changed, deleted);
    if (views.length === 0) return;
    pages.push(this.file, 'MODELS_REVIT_PATCH', {
      elements: [],
      removed: [],
      revision: patch.revision,
      views,
    });
  }
}

/** Behind a dialog or gone, Revit answers again some day; until then the changes wait. */
function isAway(error: unknown): boolean {
  if (!(error instanceof BridgeError)) return false;
  return error.status === 503 || ['busy', 'unreachable', 'offline', 'lost'].includes(error.code);
}
