import { BurstReader } from '../../cad/BurstReader';
import { BridgeError } from '../../cad/bridgeRequest';
import { ChangedIds } from '../../cad/ChangedIds';
import type { DocumentPages } from '../../cad/DocumentPages';

import type { RevitFacts, RevitModels, RevitPlans } from '../parts';

const TIMES = { quietMs: 700, longestMs: 3000, retryMs: 5000 };

export interface FollowerParts {
  readonly pages: DocumentPages;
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
  readonly #ids = new ChangedIds<number>();
  readonly #reader: BurstReader<ReturnType<ChangedIds<number>['take']>>;

  constructor(
    private readonly file: string,
    facts: Pick<RevitFacts, 'noteModelChanged'>,
    private readonly parts: FollowerParts,
    private readonly link: Link,
  ) {
    this.#reader = new BurstReader(this.#ids, {
      ...TIMES,
      onNews({ changed, deleted }) {
        parts.models.noteRevit3DChanges(file, changed, deleted);
        facts.noteModelChanged(file, 'revit');
      },
      isReady: () => link.port() !== null,
      read: ({ changed, deleted }) => this.#read(changed, deleted),
      isAway,
      onGivenUp: link.onGivenUp,
    });
  }

  note(changed: readonly number[], deleted: readonly number[], delay?: number): void {
    if (changed.length + deleted.length === 0) return;
    this.#ids.add({ changed, deleted });
    this.#reader.noteNews(delay);
  }

  stop(): void {
    this.#reader.stop();
  }

  async #read(changed: readonly number[], deleted: readonly number[]): Promise<void> {
    const port = this.link.port();
    if (port === null) return;
    const { pages, plans } = this.parts;
    const patch = await plans.patchRevitPlan(this.file, changed, deleted);
    if (!patch) return;
    const { addedLevels, ...shown } = patch;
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
  return error.code === 'busy' || error.status === 503 || error.code === 'unreachable';
}
