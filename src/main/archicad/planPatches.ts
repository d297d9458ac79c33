import type { ArchicadPlanPatch } from '../../shared/cad/archicad/link';
import { covers, sessionStart } from '../../shared/cad/revision';
import { BurstReader, type ChangeQueue } from '../cad/BurstReader';
import { ChangedIds, type Changes } from '../cad/ChangedIds';
import { isArchicadAway } from './openProject';
import type { ArchicadJournal, ArchicadPlans, ChangeSet, PlanPatch } from './parts';

const RETRY_MS = 5000;
const PENDING_MS = 4000;

const NOTHING: PlanPatch = {
  elements: [],
  removed: [],
  pendingPolygons: [],
  elsewhere: [],
  undecided: [],
  isKept: true,
};

/** Changes wait until Archicad answers, could not be read and are asked for again, or are not kept on the disk. */
export type PlanProblem = 'waiting' | 'unread' | 'unkept';

interface Unread extends Changes<string> {
  readonly hasStories: boolean;
}

class UnreadPlanChanges implements ChangeQueue<Unread> {
  readonly #ids = new ChangedIds<string>();
  #hasStories = false;

  get isEmpty(): boolean {
    return this.#ids.isEmpty && !this.#hasStories;
  }

  add(changes: Changes<string>): void {
    this.#ids.add(changes);
  }

  addStories(): void {
    this.#hasStories = true;
  }

  take(): Unread {
    const taken = { ...this.#ids.take(), hasStories: this.#hasStories };
    this.#hasStories = false;
    return taken;
  }

  putBack(taken: Unread): void {
    this.#ids.putBack(taken);
    this.#hasStories ||= taken.hasStories;
  }
}

const hasElements = ({ changed, deleted }: Changes<string>): boolean => changed.length + deleted.length > 0;

/**
 * Reads the elements that changed, as many at once as have gathered, and hands out what pages have to redraw. What
 * can't be read in the end is left to the pages: `patchedTo` moves past it, so they see that they lack something.
 */
export class PlanPatches {
  readonly #unread = new UnreadPlanChanges();
  readonly #reader: BurstReader<Unread>;
  #patchedTo: string;
  /** Elements that Archicad can't draw yet. */
  readonly #pending = new Set<string>();
  #modelTo: string;
  /** Revision of the last change of which nobody knows yet whether a 3D model shows it. */
  #unsureTo: string | null = null;
  #isStopped = false;
  #pendingTimer: NodeJS.Timeout | undefined;

  constructor(
    /** As the pages spell it: their plan lies under this path. */
    private readonly file: string,
    private readonly journal: ArchicadJournal,
    private readonly plans: ArchicadPlans,
    private readonly onPatch: (patch: Omit<ArchicadPlanPatch, 'path'>) => void,
    /** Called after each reading, when `patchedTo` may have changed, with what is wrong with the plan now. */
    private readonly onTried: (problem: PlanProblem | null) => void,
  ) {
    // Nobody was told what happened before.
    this.#patchedTo = journal.revision().revision;
    this.#modelTo = this.#patchedTo;
    this.#reader = new BurstReader(this.#unread, {
      // The journal has waited for the end of the burst already.
      quietMs: 0,
      longestMs: 0,
      retryMs: RETRY_MS,
      isReady: () => this.#isReady,
      read: (unread) => this.#read(unread),
      isAway: isArchicadAway,
      onFailed: (isWaiting) => this.onTried(isWaiting ? 'waiting' : 'unread'),
      onGivenUp: () => {
        this.#patchedTo = this.journal.revision().revision;
        this.#modelTo = this.#patchedTo;
        this.onTried(null);
      },
    });
  }

  /** The revision up to which patches have brought every change; null while nobody follows the project. */
  get patchedTo(): string | null {
    const { revision } = this.journal.revision();
    return covers(revision, this.#patchedTo) ? this.#patchedTo : sessionStart(revision);
  }

  /** The revision that a 3D model has to cover. Some changes show in sections or on layouts alone. */
  get modelTo(): string | null {
    const { revision } = this.journal.revision();
    if (covers(revision, this.#unsureTo)) return this.#unsureTo;
    return covers(revision, this.#modelTo) ? this.#modelTo : sessionStart(revision);
  }

  noteSet({ added, modified, deleted, revision }: ChangeSet): void {
    this.#unread.add({ changed: [...added, ...modified], deleted });
    this.#unsureTo = revision;
    this.#reader.noteNews();
  }

  noteStories(): void {
    this.#unread.addStories();
    this.#reader.noteNews();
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

  async #read(unread: Unread): Promise<void> {
    const { changed, deleted, hasStories } = unread;
    // What happens while it is read comes with a patch of its own.
    const { revision } = this.journal.revision();
    const reach = { from: this.patchedTo, to: revision };
    const stories = hasStories ? await this.plans.refreshPlanStories(this.file) : undefined;
    const patch = hasElements(unread)
      ? await this.plans.readPlanPatch(this.file, changed, deleted, reach)
      : NOTHING;
    const elsewhere = new Set(patch?.elsewhere);
    if (deleted.length > 0 || changed.some((id) => !elsewhere.has(id))) this.#modelTo = revision;
    if (covers(revision, this.#unsureTo)) this.#unsureTo = null;
    if (this.#isStopped) return;
    this.#patchedTo = revision;
    // There is no plan on the disk that the changes could be put into, so whoever shows one has to read it again.
    if (!patch) {
      this.onTried(null);
      return;
    }
    this.#notePending(patch);
    this.onPatch({
      elements: patch.elements,
      removed: patch.removed,
      pendingPolygons: this.#pending.size,
      reach,
      ...(stories && { stories }),
    });
    this.onTried(patch.isKept ? null : 'unkept');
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

  /** Archicad draws them as soon as the user has the floor plan in front. */
  async #readPending(): Promise<void> {
    const { port } = this.journal.status();
    if (port === null) return;
    const isInFront = await this.plans.floorPlanInFront(port).catch(() => false);
    if (!isInFront || this.#isStopped) return;
    this.#unread.putBack({ changed: [...this.#pending], deleted: [], hasStories: false });
    this.#pending.clear();
    this.#forgetPending();
    this.#reader.noteNews();
  }

  #forgetPending(): void {
    clearInterval(this.#pendingTimer);
    this.#pendingTimer = undefined;
  }
}
