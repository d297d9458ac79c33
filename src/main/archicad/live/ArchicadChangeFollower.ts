import type { ArchicadPlanPatch } from '../../../shared/cad/archicad/link';
import type { PlanAttributes, PlanStory } from '../../../shared/cad/plan';
import { covers, sessionStart } from '../../../shared/cad/revision';
import { BurstReader, type ChangeQueue } from '../../cad/live/BurstReader';
import { ChangedIds, type Changes } from '../../cad/live/ChangedIds';
import { isArchicadAway } from '../inOpenProject';
import type { ArchicadJournal } from '../journal/ArchicadJournal';
import type { ChangeSet } from '../journal/ChangeLog';
import type { ArchicadPlans, PlanPatch, RefreshedStories } from '../plan/plans';

const RETRY_MS = 5000;
const PENDING_MS = 4000;

const NOTHING: PlanPatch = {
  elements: [],
  removed: [],
  pendingPolygons: [],
  elsewhere: [],
  undecided: [],
  isKept: true,
  isFromNewerPlan: false,
};

/**
 * The reason why the plan isn't up to date: changes wait until Archicad responds again, could not be read and
 * will be retried, or could not be saved to the disk.
 */
export type PlanProblem = 'waiting' | 'unread' | 'unkept';

/** Parts of the plan that are read as a whole. */
type PlanPart = 'stories' | 'attributes';

interface Unread extends Changes<string> {
  readonly parts: ReadonlySet<PlanPart>;
}

class UnreadPlanChanges implements ChangeQueue<Unread> {
  readonly #ids = new ChangedIds<string>();
  #parts = new Set<PlanPart>();

  get isEmpty(): boolean {
    return this.#ids.isEmpty && this.#parts.size === 0;
  }

  add(changes: Changes<string>): void {
    this.#ids.add(changes);
  }

  addPart(part: PlanPart): void {
    this.#parts.add(part);
  }

  take(): Unread {
    const taken = { ...this.#ids.take(), parts: this.#parts };
    this.#parts = new Set();
    return taken;
  }

  putBack(taken: Unread): void {
    this.#ids.putBack(taken);
    for (const part of taken.parts) this.#parts.add(part);
  }
}

const hasElements = ({ changed, deleted }: Changes<string>): boolean => changed.length + deleted.length > 0;

/**
 * Reads changed elements in groups, and passes on what the pages have to redraw. Changes that can't be read
 * in the end are left to the pages: `patchedTo` moves past them, so that the pages notice that they lack
 * something.
 */
export class ArchicadChangeFollower {
  readonly #unread = new UnreadPlanChanges();
  readonly #reader: BurstReader<Unread>;
  #patchedTo: string;
  /** Elements to read again once the floor plan is the active window. */
  readonly #pending = new Set<string>();
  #modelTo: string;
  /** Revision of the last change that may or may not affect the 3D model, or null if there is none. */
  #unsureTo: string | null = null;
  /** Attributes that the pages have received with patches. */
  #shown: Partial<PlanAttributes> = {};
  /**
   * Stories before the changes that have not been read yet, or null. The agent may read the plan again first, so
   * the stored stories don't tell later whether elements have moved.
   */
  #storiesBefore: Promise<readonly PlanStory[]> | null = null;
  #isStopped = false;
  #pendingTimer: NodeJS.Timeout | undefined;

  constructor(
    /** The project's path as the pages spell it, because the folder of the plan depends on the spelling. */
    private readonly file: string,
    private readonly journal: ArchicadJournal,
    private readonly plans: ArchicadPlans,
    private readonly onPatch: (patch: Omit<ArchicadPlanPatch, 'path'>) => void,
    /** Called after each read, with the current problem of the plan. `patchedTo` may have changed as well. */
    private readonly onTried: (problem: PlanProblem | null) => void,
  ) {
    // Patches begin with the current revision, because no one was notified of earlier changes.
    this.#patchedTo = journal.revision().revision;
    this.#modelTo = this.#patchedTo;
    this.#reader = new BurstReader(this.#unread, {
      // No further delay is needed, because the journal already groups the changes.
      quietMs: 0,
      longestMs: 0,
      retryMs: RETRY_MS,
      isReady: () => this.#isReady,
      read: (unread) => this.#read(unread),
      isAway: isArchicadAway,
      onFailed: (isWaiting) => this.onTried(isWaiting ? 'waiting' : 'unread'),
      onGivenUp: () => this.#leaveToPages(),
    });
  }

  /**
   * Revision up to which the patches contain every change. While the project isn't being followed, this is
   * null.
   */
  get patchedTo(): string | null {
    const { revision } = this.journal.revision();
    return covers(revision, this.#patchedTo) ? this.#patchedTo : sessionStart(revision);
  }

  /** Revision that a 3D model has to cover. Changes that only affect sections or layouts don't count. */
  get modelTo(): string | null {
    const { revision } = this.journal.revision();
    if (covers(revision, this.#unsureTo)) return this.#unsureTo;
    return covers(revision, this.#modelTo) ? this.#modelTo : sessionStart(revision);
  }

  noteSet({ added, modified, deleted, revision }: ChangeSet): void {
    this.#unread.add({ changed: [...added, ...modified], deleted });
    this.#unsureTo = revision;
    this.#reader.scheduleRead();
  }

  notePart(part: PlanPart): void {
    if (part === 'stories') {
      this.#storiesBefore ??= this.plans.readCachedPlan(this.file).then(
        (plan) => plan?.stories ?? [],
        () => [],
      );
    }
    this.#unread.addPart(part);
    this.#reader.scheduleRead();
  }

  stop(): void {
    this.#isStopped = true;
    this.#reader.stop();
    clearInterval(this.#pendingTimer);
  }

  get #isReady(): boolean {
    const { port, agentBusy } = this.journal.status();
    return port !== null && !agentBusy;
  }

  /** Makes the pages read the plan and the 3D model again. */
  #leaveToPages(): void {
    if (this.#isStopped) return;
    this.#patchedTo = this.journal.revision().revision;
    this.#modelTo = this.#patchedTo;
    this.onTried(null);
  }

  async #read(unread: Unread): Promise<void> {
    const { changed, deleted, parts } = unread;
    // Changes made during the read are covered by the next patch.
    const { revision } = this.journal.revision();
    const reach = { from: this.patchedTo, to: revision };
    const { stories, haveMoved = false } = parts.has('stories') ? await this.#refreshStories() : {};
    if (stories && haveMoved) {
      // Reading the whole plan takes a while. What the user draws until then must land on the right story.
      const { patchedTo } = this;
      this.onPatch({
        elements: [],
        removed: [],
        pendingPolygons: this.#pending.size,
        reach: { from: patchedTo, to: patchedTo },
        stories,
      });
      this.journal.noteChangeOfAll();
      this.#leaveToPages();
      return;
    }
    const refreshed = parts.has('attributes')
      ? await this.plans.refreshPlanAttributes(this.file, this.#shown)
      : undefined;
    if (refreshed && refreshed.zones.length > 0) {
      this.#unread.add({ changed: refreshed.zones, deleted: [] });
      this.#reader.scheduleRead();
    }
    const patch = hasElements(unread)
      ? await this.plans.readPlanPatch(this.file, changed, deleted, reach)
      : NOTHING;
    const elsewhere = new Set(patch?.elsewhere);
    if (deleted.length > 0 || changed.some((id) => !elsewhere.has(id))) this.#modelTo = revision;
    if (covers(revision, this.#unsureTo)) this.#unsureTo = null;
    if (this.#isStopped) return;
    this.#patchedTo = revision;
    // There is no stored plan to patch, so pages that show the project have to read it again.
    if (!patch) {
      this.onTried(null);
      return;
    }
    this.#notePending(patch);
    // The pages load the stored plan, which has everything.
    if (patch.isFromNewerPlan && patch.isKept) {
      this.onTried(null);
      return;
    }
    const isUnchanged =
      !hasElements(unread) && !stories && Object.keys(refreshed?.attributes ?? {}).length === 0;
    if (isUnchanged && reach.from === reach.to) {
      this.onTried(null);
      return;
    }
    this.onPatch({
      elements: patch.elements,
      removed: patch.removed,
      pendingPolygons: this.#pending.size,
      reach,
      ...(stories && { stories }),
      ...(refreshed && { attributes: refreshed.attributes }),
    });
    this.#shown = { ...this.#shown, ...refreshed?.attributes };
    this.onTried(patch.isKept ? null : 'unkept');
  }

  async #refreshStories(): Promise<Partial<RefreshedStories>> {
    const before = this.#storiesBefore;
    this.#storiesBefore = null;
    try {
      return await this.plans.refreshPlanStories(this.file, (await before) ?? []);
    } catch (error) {
      this.#storiesBefore = before;
      throw error;
    }
  }

  #notePending({ elements, removed, pendingPolygons, undecided }: PlanPatch): void {
    for (const id of [...elements.map(({ guid }) => guid), ...removed]) this.#pending.delete(id);
    for (const id of [...pendingPolygons, ...undecided]) this.#pending.add(id);
    if (this.#pending.size > 0) {
      this.#pendingTimer ??= setInterval(() => void this.#readPending(), PENDING_MS).unref();
    } else {
      this.#forgetPending();
    }
  }

  /** Reads the pending elements again as soon as the user has activated the floor plan. */
  async #readPending(): Promise<void> {
    const { port } = this.journal.status();
    if (port === null) return;
    const isInFront = await this.plans.floorPlanInFront(port).catch(() => false);
    if (!isInFront || this.#isStopped) return;
    this.#unread.putBack({ changed: [...this.#pending], deleted: [], parts: new Set() });
    this.#pending.clear();
    this.#forgetPending();
    this.#reader.scheduleRead();
  }

  #forgetPending(): void {
    clearInterval(this.#pendingTimer);
    this.#pendingTimer = undefined;
  }
}
