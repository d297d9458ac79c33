import type { ArchicadPlanPatch } from '../../shared/cad/archicad/link';
import type { ArchicadFacts, ArchicadJournal, ArchicadPlans, ChangeSet, PlanPatch } from './parts';

const RETRY_MS = 5000;
const RETRIES = 3;
const PENDING_MS = 4000;

const NOTHING: PlanPatch = { elements: [], removed: [], pendingPolygons: [], elsewhere: [], undecided: [] };

interface Waiting {
  readonly changed: ReadonlySet<string>;
  readonly deleted: ReadonlySet<string>;
  readonly hasStories: boolean;
}

/** Reads the elements that changed, as many at once as have gathered, and hands out what pages have to redraw. */
export class PlanPatches {
  #changed = new Set<string>();
  #deleted = new Set<string>();
  #hasStories = false;
  /** Elements that Archicad can't draw yet. */
  readonly #pending = new Set<string>();
  #revision: string | null = null;
  /** Changes came since the 3D model was last said to be old. */
  #isModelStale = false;
  #failures = 0;
  #isReading = false;
  #isStopped = false;
  #timer: NodeJS.Timeout | undefined;
  #pendingTimer: NodeJS.Timeout | undefined;

  constructor(
    /** As the pages spell it: their plan lies under this path. */
    private readonly file: string,
    private readonly journal: ArchicadJournal,
    private readonly plans: ArchicadPlans,
    private readonly facts: Pick<ArchicadFacts, 'agentWork' | 'markModelStale'>,
    private readonly onPatch: (patch: Omit<ArchicadPlanPatch, 'path'>) => void,
    /** Changes were given up that could not be read. */
    private readonly onLost: () => void,
  ) {}

  noteSet({ added, modified, deleted, revision }: ChangeSet): void {
    this.#revision = revision;
    this.#gather([...added, ...modified], deleted);
    this.#isModelStale = false;
    this.#schedule(0);
  }

  noteStories(): void {
    this.#hasStories = true;
    this.#schedule(0);
  }

  stop(): void {
    this.#isStopped = true;
    clearTimeout(this.#timer);
    clearInterval(this.#pendingTimer);
  }

  /** An element waits either to be read or to be removed: what happened to it last counts. */
  #gather(changed: Iterable<string>, deleted: Iterable<string>): void {
    for (const id of changed) {
      this.#changed.add(id);
      this.#deleted.delete(id);
    }
    for (const id of deleted) {
      this.#deleted.add(id);
      this.#changed.delete(id);
    }
  }

  get #isWaiting(): boolean {
    return this.#changed.size + this.#deleted.size > 0 || this.#hasStories;
  }

  #schedule(delayMs: number): void {
    if (this.#isStopped) return;
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => {
      this.#timer = undefined;
      void this.#flush();
    }, delayMs).unref();
  }

  async #flush(): Promise<void> {
    if (this.#isStopped || this.#isReading || !this.#isWaiting) return;
    this.#isReading = true;
    try {
      const { port } = this.journal.status();
      if (port === null || (await this.facts.agentWork.isBusy(this.file))) {
        if (this.#changed.size + this.#deleted.size > 0) this.#markModelStale();
        this.#schedule(RETRY_MS);
      } else {
        await this.#read(port, this.#take());
      }
    } finally {
      this.#isReading = false;
      if (this.#isWaiting && !this.#timer) this.#schedule(0);
    }
  }

  #take(): Waiting {
    const waiting = { changed: this.#changed, deleted: this.#deleted, hasStories: this.#hasStories };
    this.#changed = new Set();
    this.#deleted = new Set();
    this.#hasStories = false;
    return waiting;
  }

  async #read(port: number, waiting: Waiting): Promise<void> {
    const { changed, deleted, hasStories } = waiting;
    const hasElements = changed.size + deleted.size > 0;
    try {
      const stories = hasStories ? await this.plans.refreshPlanStories(this.file, port) : undefined;
      const patch = hasElements
        ? await this.plans.readPlanPatch(this.file, port, [...changed], [...deleted])
        : NOTHING;
      this.#failures = 0;
      const elsewhere = new Set(patch?.elsewhere.map(upperCased));
      const pending3d = deleted.size > 0 || [...changed].some((id) => !elsewhere.has(id));
      if (pending3d) this.#markModelStale();
      if (!patch || this.#isStopped) return;
      this.#notePending(patch);
      this.onPatch({
        elements: patch.elements,
        removed: patch.removed,
        pendingPolygons: this.#pending.size,
        revision: this.#revision ?? this.journal.revision().revision,
        pending3d,
        ...(stories && { stories }),
      });
    } catch (error) {
      console.warn('[archicad] changes not read', error);
      if (hasElements) this.#markModelStale();
      this.#retry(waiting);
    }
  }

  #retry({ changed, deleted, hasStories }: Waiting): void {
    this.#failures += 1;
    if (this.#failures > RETRIES) {
      this.#failures = 0;
      this.onLost();
      return;
    }
    const isNewer = (id: string) => this.#changed.has(id) || this.#deleted.has(id);
    this.#gather(
      [...changed].filter((id) => !isNewer(id)),
      [...deleted].filter((id) => !isNewer(id)),
    );
    this.#hasStories ||= hasStories;
    this.#schedule(RETRY_MS);
  }

  #markModelStale(): void {
    if (this.#isModelStale) return;
    this.#isModelStale = true;
    this.facts.markModelStale(this.file);
  }

  #notePending({ elements, removed, pendingPolygons, undecided }: PlanPatch): void {
    for (const id of [...elements.map(({ guid }) => guid), ...removed]) this.#pending.delete(upperCased(id));
    for (const id of [...pendingPolygons, ...undecided]) this.#pending.add(upperCased(id));
    if (this.#pending.size > 0) {
      this.#pendingTimer ??= setInterval(() => void this.#readPending(), PENDING_MS).unref();
    } else {
      this.#forgetPending();
    }
  }

  /** Archicad draws them as soon as the user has the floor plan in front. */
  async #readPending(): Promise<void> {
    const { port } = this.journal.status();
    if (port === null || this.#isReading) return;
    const isInFront = await this.plans.floorPlanInFront(port).catch(() => false);
    if (!isInFront || this.#isStopped || this.#isReading) return;
    this.#gather(
      [...this.#pending].filter((id) => !this.#deleted.has(id)),
      [],
    );
    this.#pending.clear();
    this.#forgetPending();
    this.#schedule(0);
  }

  #forgetPending(): void {
    clearInterval(this.#pendingTimer);
    this.#pendingTimer = undefined;
  }
}

const upperCased = (id: string): string => id.toUpperCase();
