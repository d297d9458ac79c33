import type { ArchicadLiveEvent, ArchicadLiveState } from '../../../shared/cad/archicad/link';
import { addonProblemText } from '../../../shared/cad/archicad/plugin';
import { Owner } from '../../../shared/lifecycle';
import { WatchingPages } from '../../cad/live/WatchingPages';
import { archicadLocks } from '../bridge';
import type { ArchicadJournal } from '../journal/ArchicadJournal';
import { type ChangeSet, idsOf } from '../journal/ChangeLog';
import type { ProjectEvent } from '../journal/Connection';
import type { ArchicadJournals } from '../journal/journals';
import type { ArchicadPlans } from '../plan/plans';
import { ArchicadChangeFollower, type PlanProblem } from './ArchicadChangeFollower';

const MAX_IDS = 500;
const SELECTION_MS = 300;
const OWN_SELECTION_MS = 2300;

const EVENT_KINDS = new Map<string, ArchicadLiveEvent['kind']>([
  ['Save', 'saved'],
  ['Open', 'opened'],
  ['New', 'opened'],
  ['NewAndReset', 'opened'],
  ['Close', 'closed'],
  ['Quit', 'closed'],
]);

const PROBLEMS: Readonly<Record<PlanProblem, string>> = {
  waiting: 'Archicad is busy: changes there are shown once it responds.',
  unread: 'Some changes could not be read from Archicad. Dolva is trying again.',
  unkept: 'The disk is full: the plan shows the changes, but Dolva cannot save them.',
};

export interface LinkParts {
  readonly journals: ArchicadJournals;
  readonly plans: ArchicadPlans;
}

/** Follows one project for all pages that show it. */
export class ArchicadLink {
  readonly pages = new WatchingPages(() => this.stop());
  readonly journal: Promise<ArchicadJournal>;
  readonly #owner: Owner;
  #follower: ArchicadChangeFollower | null = null;
  #problem: PlanProblem | null = null;
  #isLive = false;
  /** Time at which elements last changed, in ms, keyed by GUID. The latest is at the end. */
  readonly #touched = new Map<string, number>();

  constructor(
    private readonly file: string,
    private readonly parts: LinkParts,
    private readonly onLive: () => void,
    private readonly onStop: () => void,
  ) {
    this.#owner = new Owner(`link to ${file}`);
    this.journal = parts.journals.acquireJournal(file, 'viewer');
    this.journal.then(
      (journal) => this.#follow(journal),
      () => this.stop(),
    );
  }

  get modelTo(): string | null {
    return this.#follower?.modelTo ?? null;
  }

  notePart(part: Parameters<ArchicadChangeFollower['notePart']>[0]): void {
    this.#follower?.notePart(part);
  }

  stateOf(journal: ArchicadJournal): Omit<ArchicadLiveState, 'path'> {
    const status = journal.status();
    return {
      ...status,
      revision: status.state === 'live' ? journal.revision().revision : null,
      patchedTo: status.state === 'live' ? (this.#follower?.patchedTo ?? null) : null,
      modelTo: status.state === 'live' ? (this.#follower?.modelTo ?? null) : null,
      document: status.port === null ? 'closed' : 'open',
      addonProblem: status.port === null ? null : addonProblemText(status.addon),
      waitsFor: status.port === null ? null : archicadLocks.longTaskAt(status.port),
      planProblem: this.#problem && PROBLEMS[this.#problem],
    };
  }

  stop(): void {
    if (this.#owner.ended) return;
    this.#owner.end();
    this.pages.clear();
    this.onStop();
    this.journal.then(
      () => this.parts.journals.releaseJournal(this.file, 'viewer'),
      () => {},
    );
  }

  #follow(journal: ArchicadJournal): void {
    if (this.#owner.ended) return;
    const follower = new ArchicadChangeFollower(
      this.file,
      journal,
      this.parts.plans,
      (patch) => this.pages.push('MODELS_ARCHICAD_PATCH', patch),
      (problem) => {
        this.#problem = problem;
        // Pushed even without a problem, because a page notices by `patchedTo` that it has missed a patch.
        this.pages.push('MODELS_ARCHICAD_LIVE', this.stateOf(journal));
      },
    );
    this.#follower = follower;
    this.#owner.own(() => follower.stop());
    this.#noteStatus(journal);
    this.#owner.own(
      journal.onStatus(() => {
        this.#noteStatus(journal);
        this.pages.push('MODELS_ARCHICAD_LIVE', this.stateOf(journal));
      }),
    );
    this.#owner.own(
      archicadLocks.long.on((port) => {
        if (port === journal.status().port) this.pages.push('MODELS_ARCHICAD_LIVE', this.stateOf(journal));
      }),
    );
    this.#owner.own(journal.onSet((set) => this.#noteSet(set, follower)));
    this.#owner.own(
      journal.onProject((event) => {
        this.#tellEvent(event, journal);
        if (event.event === 'ChangeProjectDB' && event.cause === 'StoriesEdited')
          follower.notePart('stories');
      }),
    );
    this.#owner.own(
      journal.onSelection((selection) => {
        this.pages.push('MODELS_ARCHICAD_SELECTION', { ...selection, isByUser: false });
        setTimeout(() => {
          const { guids, truncated } = selection;
          const isOwn = guids.length > 0 && !truncated && this.#areJustTouched(guids);
          if (this.#owner.ended || isOwn) return;
          this.pages.push('MODELS_ARCHICAD_SELECTION', { ...selection, isByUser: true });
        }, SELECTION_MS).unref();
      }),
    );
  }

  #noteStatus(journal: ArchicadJournal): void {
    const isLive = journal.status().state === 'live';
    if (isLive && !this.#isLive) this.onLive();
    this.#isLive = isLive;
  }

  #noteSet(set: ChangeSet, follower: ArchicadChangeFollower): void {
    const { source, op, label, revision, counter, at } = set;
    const ids = idsOf(set);
    this.pages.push('MODELS_ARCHICAD_EVENT', {
      t: at,
      kind: 'change',
      source,
      ids: ids.slice(0, MAX_IDS),
      ...(ids.length > MAX_IDS && { truncated: true }),
      op,
      label,
      revision,
      counter,
    });
    const now = Date.now();
    for (const id of [...set.added, ...set.modified]) {
      this.#touched.delete(id);
      this.#touched.set(id, now);
    }
    for (const [id, time] of this.#touched) {
      if (now - time < OWN_SELECTION_MS) break;
      this.#touched.delete(id);
    }
    follower.noteSet(set);
  }

  #tellEvent({ event, cause }: ProjectEvent, journal: ArchicadJournal): void {
    const { revision, counter } = journal.revision();
    this.pages.push('MODELS_ARCHICAD_EVENT', {
      t: new Date().toISOString(),
      kind: EVENT_KINDS.get(event) ?? 'project',
      source: 'archicad',
      ids: [],
      event,
      cause,
      revision,
      counter,
    });
  }

  /**
   * Whether an edit has just changed all of these elements. Archicad selects what an edit creates, which is
   * not a selection by the user.
   */
  #areJustTouched(guids: readonly string[]): boolean {
    const since = Date.now() - OWN_SELECTION_MS;
    return guids.every((guid) => (this.#touched.get(guid) ?? 0) > since);
  }
}
