import { parseRevision } from '../../../shared/cad/revision';
import { ChangeFollower, type FollowerLink, type ReadProblem } from '../../cad/live/ChangeFollower';
import type { DocumentPages } from '../../cad/live/DocumentPages';
import type { Unread } from '../../cad/live/UnreadChanges';
import { BridgeError } from '../../cad/requests/bridgeRequest';
import type { RevitBridge } from '../bridge';
import { readRevitChanges } from '../changes';
import type { RevitFacts } from '../facts';
import type { RevitModels } from '../models/models';
import type { RevitPlans } from '../plan/plans';

const TIMES = { quietMs: 700, longestMs: 3000, retryMs: 5000 };

export interface FollowerParts {
  readonly bridge: Pick<RevitBridge, 'inRevit'>;
  readonly pages: DocumentPages;
  readonly plans: RevitPlans;
  readonly models: RevitModels;
}

/** Why plans are stale. `unkept` means that the disk refused the changes. */
export type PlanProblem = ReadProblem | 'unkept';

interface Link extends FollowerLink<number> {
  readonly onRevision: (revision: string) => void;
  readonly onTried: (problem: PlanProblem | null) => void;
}

/** Updates the plans and the 3D model of one document when it changes in Revit. */
export class RevitChangeFollower extends ChangeFollower<number, Link> {
  constructor(
    private readonly file: string,
    facts: Pick<RevitFacts, 'noteModelChanged'>,
    private readonly parts: FollowerParts,
    link: Link,
  ) {
    super(link, {
      ...TIMES,
      isAway,
      note3dChanges: ({ changed, deleted }) => parts.models.noteRevit3DChanges(file, changed, deleted),
      onChanged: () => facts.noteModelChanged(file, 'revit'),
    });
  }

  protected async read({ since, ...reported }: Unread<number>): Promise<void> {
    const { pages, plans, bridge } = this.parts;
    let { reportedTo } = this.unread;
    let changes = reported;
    const session = parseRevision(reportedTo)?.session;
    if (since !== null && session !== undefined) {
      const read = (holder: Parameters<typeof readRevitChanges>[0]) =>
        readRevitChanges(holder, { session, counter: since });
      const history = await bridge.inRevit(this.file, read, 'normal', 'reading what has changed');
      if (!history) {
        this.leaveToPages();
        return;
      }
      changes = this.withHistory(reported, history);
      reportedTo = history.revision ?? reportedTo;
    }
    const { changed, deleted } = changes;
    const reach = { from: this.patchedTo, to: reportedTo };
    const patch = await plans.patchRevitPlan(this.file, changed, deleted, reach);
    if (patch) {
      const { isKept, ...shown } = patch;
      if (patch.revision !== null) this.link.onRevision(patch.revision);
      pages.push(this.file, 'MODELS_REVIT_PATCH', { ...shown, reach, pending3d: true });
    }
    const views = await plans.patchRevitViewPlans(this.file, changed, deleted, reach);
    if (views.length > 0) {
      const nothing = { elements: [], removed: [], revision: patch?.revision ?? null };
      pages.push(this.file, 'MODELS_REVIT_PATCH', { ...nothing, views });
    }
    this.unread.notePatched(reach);
    this.link.onTried(patch?.isKept === false ? 'unkept' : null);
  }
}

/** Whether Revit shows a dialog or has ended. It may respond later, so the changes wait. */
function isAway(error: unknown): boolean {
  if (!(error instanceof BridgeError)) return false;
  return error.status === 503 || ['busy', 'unreachable', 'offline', 'lost'].includes(error.code);
}
