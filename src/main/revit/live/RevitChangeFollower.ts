import { parseRevision } from '../../../shared/cad/revision';
import { BurstReader } from '../../cad/BurstReader';
import { BridgeError } from '../../cad/bridgeRequest';
import type { DocumentPages } from '../../cad/DocumentPages';
import { type HistorySet, type Unread, UnreadChanges, withHistory } from '../../cad/UnreadChanges';
import { readRevitChanges } from '../changes';
import type { RevitBridge, RevitFacts, RevitModels, RevitPlans } from '../parts';

const TIMES = { quietMs: 700, longestMs: 3000, retryMs: 5000 };

export interface FollowerParts {
  readonly bridge: Pick<RevitBridge, 'inRevit'>;
  readonly pages: DocumentPages;
  readonly plans: RevitPlans;
  readonly models: RevitModels;
}

/** The follower's view of the link that owns it. */
interface Link {
  /** Returns the port of the Revit that has the document open, or null. */
  readonly port: () => number | null;
  readonly onRevision: (revision: string) => void;
  /** Called with each change that is in Revit's history but for which no event arrived. */
  readonly onMissedChange: (change: HistorySet<number>) => void;
  /**
   * Called after each attempt to read changes, with the current problem of the plans. `patchedTo` may have
   * changed.
   */
  readonly onTried: (problem: PlanProblem | null) => void;
}

/**
 * Why plans are behind: Revit doesn't respond yet (`waiting`), changes couldn't be read and are requested
 * again (`unread`), or the disk refused them (`unkept`).
 */
export type PlanProblem = 'waiting' | 'unread' | 'unkept';

interface ReportedChange {
  readonly changed: readonly number[];
  readonly deleted: readonly number[];
  /** Whether Revit shortened the list of ids. */
  readonly isCut?: boolean;
}

/** Updates the plans and the 3D model of one document when it changes in Revit. */
export class RevitChangeFollower {
  readonly #unread = new UnreadChanges<number>();
  readonly #reader: BurstReader<Unread<number>>;

  constructor(
    private readonly file: string,
    facts: Pick<RevitFacts, 'noteModelChanged'>,
    private readonly parts: FollowerParts,
    private readonly link: Link,
  ) {
    this.#reader = new BurstReader(this.#unread, {
      ...TIMES,
      onChanges({ changed, deleted }) {
        parts.models.noteRevit3DChanges(file, changed, deleted);
        facts.noteModelChanged(file, 'revit');
      },
      isReady: () => link.port() !== null,
      read: (unread) => this.#read(unread),
      isAway,
      onFailed: (isWaiting) => link.onTried(isWaiting ? 'waiting' : 'unread'),
      onGivenUp: () => this.#leaveToPages(),
    });
  }

  get patchedTo(): string | null {
    return this.#unread.patchedTo;
  }

  /** Takes the ids that an edit created, before Revit reports the change. */
  noteEdited(ids: readonly number[]): void {
    if (ids.length === 0) return;
    this.#unread.add({ changed: ids, deleted: [] });
    this.#reader.scheduleRead(0);
  }

  /** Takes a change reported by Revit. */
  note({ isCut, ...changes }: ReportedChange, revision: string | null): void {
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

  async #read({ since, ...reported }: Unread<number>): Promise<void> {
    const { pages, plans, bridge, models } = this.parts;
    let toldTo = this.#unread.toldTo;
    let changes = reported;
    const session = parseRevision(toldTo)?.session;
    if (since !== null && session !== undefined) {
      const read = (holder: Parameters<typeof readRevitChanges>[0]) =>
        readRevitChanges(holder, { session, counter: since });
      const history = await bridge.inRevit(this.file, read, 'normal', 'reading what has changed');
      if (!history) {
        this.#leaveToPages();
        return;
      }
      models.noteRevit3DChanges(this.file, history.changed, history.deleted);
      for (const change of this.#unread.takeUnreported(history.sets)) this.link.onMissedChange(change);
      changes = { ...reported, ...withHistory(reported, history) };
      toldTo = history.revision ?? toldTo;
    }
    const { changed, deleted } = changes;
    const reach = { from: this.#unread.patchedTo, to: toldTo };
    const patch = await plans.patchRevitPlan(this.file, changed, deleted, reach);
    if (patch) {
      const { addedLevels, isKept, ...shown } = patch;
      if (patch.revision !== null) this.link.onRevision(patch.revision);
      pages.push(this.file, 'MODELS_REVIT_PATCH', { ...shown, reach, pending3d: true });
      if (addedLevels && addedLevels.length > 0) plans.readAddedRevitLevels(this.file, addedLevels);
    }
    const views = await plans.patchRevitViewPlans(this.file, changed, deleted, reach);
    if (views.length > 0) {
      const nothing = { elements: [], removed: [], revision: patch?.revision ?? null };
      pages.push(this.file, 'MODELS_REVIT_PATCH', { ...nothing, views });
    }
    this.#unread.notePatched(reach);
    this.link.onTried(patch?.isKept === false ? 'unkept' : null);
  }
}

/** Whether Revit shows a dialog or has ended. It may respond later, so the changes wait. */
function isAway(error: unknown): boolean {
  if (!(error instanceof BridgeError)) return false;
  return error.status === 503 || ['busy', 'unreachable', 'offline', 'lost'].includes(error.code);
}
