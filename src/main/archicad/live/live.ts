import type { ArchicadLiveEvent, ArchicadLiveState } from '../../../shared/cad/archicad/link';
import { addonProblemText } from '../../../shared/cad/archicad/plugin';
import { Notice, Owner, type Stop } from '../../../shared/lifecycle';
import type { ShellPage } from '../../../shell/shell';
import { DocumentMap } from '../../cad/DocumentMap';
import { WatchingPages } from '../../cad/live/WatchingPages';
import { archicadLocks } from '../bridge';
import type { ArchicadJournal } from '../journal/ArchicadJournal';
import { type ChangeSet, idsOf } from '../journal/ChangeLog';
import type { ProjectEvent } from '../journal/Connection';
import type { ArchicadJournals } from '../journal/journals';
import type { ArchicadPlans } from '../plan/plans';
import { PlanPatches, type PlanProblem } from './planPatches';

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

interface Parts {
  readonly journals: ArchicadJournals;
  readonly plans: ArchicadPlans;
}

/** Manages the pages that watch projects. */
export interface ArchicadLive {
  /**
   * Follows a project for a page. Rejects if that isn't possible at all. A project that isn't open yet is
   * followed as soon as it is. `path` is the path that the page uses for it. A page that already watches the
   * project calls this when the user returns to it.
   */
  watchArchicadProject(file: string, page: ShellPage, path?: string): Promise<ArchicadLiveState>;
  unwatchArchicadProject(path: string, page: ShellPage): void;
  /** Also ends all journals. */
  stopAllArchicadWatches(): Promise<void>;
  /**
   * Reads the stories of a project right after the editor has changed them, because Archicad reports the
   * change too late.
   */
  noteArchicadStoriesEdited(path: string): void;
  /** Reads the pens, fills, layers and other attributes again after the editor has changed some. */
  noteArchicadAttributesEdited(path: string): void;
  /** Returns the revision that a 3D model has to cover, or null if no page watches the project. */
  revisionToModel(path: string): string | null;
  archicadViewerWatching(path: string): boolean;
  /**
   * Calls the listener when a watched project begins to be followed in Archicad, and when its last page has
   * left.
   */
  onArchicadWatched(listener: (path: string, isWatched: boolean) => void): Stop;
}

export function createArchicadLive(parts: Parts): ArchicadLive {
  const watches = new DocumentMap<Watch>();
  const watched = new Notice<[path: string, isWatched: boolean]>();

  const begin = (file: string): Watch => {
    const onStop = () => {
      if (watches.get(file) === watch) watches.delete(file);
      watched.emit(file, false);
    };
    const watch = new Watch(file, parts, () => watched.emit(file, true), onStop);
    watches.set(file, watch);
    return watch;
  };

  return {
    async watchArchicadProject(file, page, path = file) {
      const watch = watches.get(file) ?? begin(file);
      const isWatching = watch.pages.has(page);
      // Added before the first `await`, so that a page that closes in the meantime ends its watch.
      watch.pages.add(page, path);
      const journal = await watch.journal;
      await journal.reconnect();
      // The user has returned to this page. Archicad doesn't report changes of layers, pens and the like.
      if (isWatching) watch.notePart('attributes');
      return { ...watch.stateOf(journal), path };
    },
    unwatchArchicadProject(path, page) {
      watches.get(path)?.pages.remove(page);
    },
    async stopAllArchicadWatches() {
      for (const watch of watches.values()) watch.stop();
      await parts.journals.stopAllJournals();
    },
    noteArchicadStoriesEdited(path) {
      watches.get(path)?.notePart('stories');
    },
    noteArchicadAttributesEdited(path) {
      watches.get(path)?.notePart('attributes');
    },
    revisionToModel: (path) => watches.get(path)?.modelTo ?? null,
    archicadViewerWatching: (path) => watches.get(path) !== undefined,
    onArchicadWatched: watched.on,
  };
}

/** Follows one project for all pages that show it. */
class Watch {
  readonly pages = new WatchingPages(() => this.stop());
  readonly journal: Promise<ArchicadJournal>;
  readonly #owner: Owner;
  #patches: PlanPatches | null = null;
  #problem: PlanProblem | null = null;
  #isLive = false;
  /** Time at which elements last changed, in ms, keyed by GUID. The latest is at the end. */
  readonly #touched = new Map<string, number>();

  constructor(
    private readonly file: string,
    private readonly parts: Parts,
    private readonly onLive: () => void,
    private readonly onStop: () => void,
  ) {
    this.#owner = new Owner(`watch of ${file}`);
    this.journal = parts.journals.acquireJournal(file, 'viewer');
    this.journal.then(
      (journal) => this.#follow(journal),
      () => this.stop(),
    );
  }

  get modelTo(): string | null {
    return this.#patches?.modelTo ?? null;
  }

  notePart(part: Parameters<PlanPatches['notePart']>[0]): void {
    this.#patches?.notePart(part);
  }

  stateOf(journal: ArchicadJournal): Omit<ArchicadLiveState, 'path'> {
    const status = journal.status();
    return {
      ...status,
      revision: status.state === 'live' ? journal.revision().revision : null,
      patchedTo: status.state === 'live' ? (this.#patches?.patchedTo ?? null) : null,
      modelTo: status.state === 'live' ? (this.#patches?.modelTo ?? null) : null,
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
    const patches = new PlanPatches(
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
    this.#patches = patches;
    this.#owner.own(() => patches.stop());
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
    this.#owner.own(journal.onSet((set) => this.#noteSet(set, patches)));
    this.#owner.own(
      journal.onProject((event) => {
        this.#tellEvent(event, journal);
        if (event.event === 'ChangeProjectDB' && event.cause === 'StoriesEdited') patches.notePart('stories');
      }),
    );
    this.#owner.own(
      journal.onSelection((selection) => {
        setTimeout(() => {
          const { guids, truncated } = selection;
          const isOwn = guids.length > 0 && !truncated && this.#areJustTouched(guids);
          if (!this.#owner.ended && !isOwn) this.pages.push('MODELS_ARCHICAD_SELECTION', selection);
        }, SELECTION_MS).unref();
      }),
    );
  }

  #noteStatus(journal: ArchicadJournal): void {
    const isLive = journal.status().state === 'live';
    if (isLive && !this.#isLive) this.onLive();
    this.#isLive = isLive;
  }

  #noteSet(set: ChangeSet, patches: PlanPatches): void {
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
    patches.noteSet(set);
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
