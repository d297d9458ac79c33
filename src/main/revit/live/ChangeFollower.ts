import { RevitBridgeError } from '../bridge';
import type { RevitFacts, RevitModels, RevitPages, RevitPlans } from '../parts';
import { ChangedIds } from '../plan/ChangedIds';

/** One burst of edits is read at once: this long after its last event, but no longer after its first. */
const QUIET_MS = 700;
const LONGEST_MS = 3000;
const RETRY_MS = 5000;
const RETRIES = 3;

export interface FollowerParts {
  readonly pages: RevitPages;
  readonly plans: RevitPlans;
  readonly models: RevitModels;
}

/** What the follower asks of the link that it works for. */
interface Link {
  /** Of the Revit that has the document; null while none has. */
  readonly port: () => number | null;
  readonly onRevision: (revision: string) => void;
  readonly onGivenUp: () => void;
}

/** Brings the plans and the 3D model of one document after what changes in Revit. */
export class ChangeFollower {
  readonly #ids = new ChangedIds();
  #firstEventAt = 0;
  #failures = 0;
  /** Since the 3D model and the index were told. */
  #hasNews = false;
  #isReading = false;
  #isStopped = false;
  #timer: NodeJS.Timeout | undefined;

  constructor(
    private readonly file: string,
    private readonly facts: Pick<RevitFacts, 'noteModelChanged'>,
    private readonly parts: FollowerParts,
    private readonly link: Link,
  ) {}

  note(changed: readonly number[], deleted: readonly number[], delay?: number): void {
    if (changed.length + deleted.length === 0) return;
    this.#ids.add({ changed, deleted });
    this.#hasNews = true;
    this.#arm(delay);
  }

  stop(): void {
    this.#isStopped = true;
    clearTimeout(this.#timer);
  }

  #arm(delay?: number): void {
    if (this.#isStopped) return;
    const now = Date.now();
    if (this.#firstEventAt === 0) this.#firstEventAt = now;
    const rest = Math.min(QUIET_MS, LONGEST_MS - (now - this.#firstEventAt));
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => void this.#flush(), delay ?? Math.max(0, rest)).unref();
  }

  async #flush(): Promise<void> {
    this.#timer = undefined;
    if (this.#isStopped || this.#isReading) return;
    const ids = this.#ids.take();
    if (this.#hasNews) {
      this.#hasNews = false;
      this.parts.models.noteRevit3DChanges(this.file, ids.changed, ids.deleted);
      this.facts.noteModelChanged(this.file, 'revit');
    }
    const port = this.link.port();
    if (port === null) {
      this.#ids.putBack(ids);
      this.#arm(RETRY_MS);
      return;
    }
    this.#firstEventAt = 0;
    this.#isReading = true;
    try {
      await this.#read(port, ids.changed, ids.deleted);
      this.#failures = 0;
    } catch (error) {
      console.warn('[revit] changes not read', error);
      if (!isAway(error)) this.#failures += 1;
      if (this.#failures <= RETRIES) {
        this.#ids.putBack(ids);
        this.#arm(RETRY_MS);
      } else {
        this.#failures = 0;
        this.link.onGivenUp();
      }
    } finally {
      this.#isReading = false;
    }
    if (!this.#ids.isEmpty && !this.#timer) this.#arm();
  }

  async #read(port: number, changed: readonly number[], deleted: readonly number[]): Promise<void> {
    const { pages, plans } = this.parts;
    const patch = await plans.patchRevitPlan(this.file, port, changed, deleted);
    if (!patch) return;
    const { addedLevels, ...shown } = patch;
    if (patch.revision !== null) this.link.onRevision(patch.revision);
    pages.push(this.file, 'MODELS_REVIT_PATCH', { ...shown, pending3d: true });
    if (addedLevels && addedLevels.length > 0) plans.readAddedRevitLevels(this.file, port, addedLevels);
    const views = await plans.patchRevitViewPlans(this.file, port, changed, deleted);
    if (views.length === 0) return;
    pages.push(this.file, 'MODELS_REVIT_PATCH', {
      ...{ elements: [], removed: [], revision: patch.revision, views },
    });
  }
}

/** Behind a dialog or gone, Revit answers again some day; until then the changes wait. */
function isAway(error: unknown): boolean {
  if (!(error instanceof RevitBridgeError)) return false;
  return error.code === 'busy' || error.status === 503 || error.code === 'unreachable';
}
