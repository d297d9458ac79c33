import { join } from 'node:path';
import { upperGuids } from '../../../shared/cad/archicad/guids';
import type { ArchicadJournalLine } from '../../../shared/cad/archicad/link';
import { textsOf } from '../../../shared/read';
import { DocumentMap } from '../../cad/DocumentMap';
import { documentFolder } from '../../cad/documents';
import { createJournalFiles } from '../../cad/files/JournalFile';
import type { ArchicadFacts } from '../facts';
import type { ArchicadInstances } from '../instances';
import { ArchicadJournal } from './ArchicadJournal';

interface Shared {
  readonly journal: ArchicadJournal;
  readonly started: Promise<void>;
  isStarted: boolean;
  /** One entry for each time that the journal was acquired and not released yet. */
  readonly owners: JournalOwner[];
}

export type JournalOwner = 'viewer' | 'index';

/** Keeps one journal for each project, which all parts that follow the project share. */
export interface ArchicadJournals {
  acquireJournal(path: string, owner: JournalOwner): Promise<ArchicadJournal>;
  /** Like `acquireJournal`, but counts the same owner only once. */
  journalFor(path: string, owner: JournalOwner): Promise<ArchicadJournal>;
  releaseJournal(path: string, owner: JournalOwner): void;
  /** Returns the journal of a project, or null if none is running. */
  runningJournal(path: string): ArchicadJournal | null;
  /**
   * Returns the journal of a project, or null if there is none. Waits for a journal that is being started.
   */
  startedJournal(path: string): Promise<ArchicadJournal | null>;
  appendJournalLine(path: string, fields: Readonly<Record<string, unknown>>): Promise<void>;
  /** Returns the last lines of a project's journal, oldest first. The default limit is 200 lines. */
  readJournalTail(path: string, limit?: number): Promise<readonly ArchicadJournalLine[]>;
  stopAllJournals(): Promise<void>;
}

export function createArchicadJournals(
  facts: Pick<ArchicadFacts, 'home' | 'env' | 'agentWork' | 'noteModelChanged'>,
  instances: ArchicadInstances,
): ArchicadJournals {
  const shared = new DocumentMap<Shared>();

  const fileOf = createJournalFiles((file) =>
    join(documentFolder(file, facts.home, 'archicad-'), 'archicad-changes.jsonl'),
  );

  const begin = (file: string): Shared => {
    const journal = new ArchicadJournal(file, fileOf(file), facts, instances);
    const entry: Shared = {
      journal,
      owners: [],
      isStarted: false,
      started: journal.start().then(
        () => {
          entry.isStarted = true;
        },
        (error: unknown) => {
          if (shared.get(file) === entry) shared.delete(file);
          throw error;
        },
      ),
    };
    shared.set(file, entry);
    return entry;
  };

  const acquire = async (file: string, owner: JournalOwner, isOnce: boolean) => {
    const entry = shared.get(file) ?? begin(file);
    if (!isOnce || !entry.owners.includes(owner)) entry.owners.push(owner);
    await entry.started;
    return entry.journal;
  };

  // The journal would only notice this by itself half a minute later.
  instances.projects.changed.on((path) => {
    const entry = shared.get(path);
    if (entry?.isStarted) void entry.journal.reconnect();
  });

  return {
    acquireJournal: (path, owner) => acquire(path, owner, false),
    journalFor: (path, owner) => acquire(path, owner, true),

    releaseJournal(file, owner) {
      const entry = shared.get(file);
      const index = entry?.owners.indexOf(owner) ?? -1;
      if (!entry || index < 0) return;
      entry.owners.splice(index, 1);
      if (entry.owners.length > 0) return;
      shared.delete(file);
      void entry.journal.stop();
    },

    runningJournal(path) {
      const entry = shared.get(path);
      return entry?.isStarted ? entry.journal : null;
    },

    async startedJournal(path) {
      const entry = shared.get(path);
      const isStarted = await entry?.started.then(
        () => true,
        () => false,
      );
      return entry && isStarted ? entry.journal : null;
    },

    appendJournalLine: (path, fields) => fileOf(path).append({ writer: 'desktop', ...fields }),

    async readJournalTail(path, limit) {
      const lines = await fileOf(path).tail(limit);
      // Lines written by the agent's scripts may contain GUIDs in lower case.
      return lines.map((line): ArchicadJournalLine => ({ ...line, ids: textsOf(line.ids).map(upperGuids) }));
    },

    async stopAllJournals() {
      const all = shared.values();
      for (const { journal } of all) shared.delete(journal.file);
      await Promise.all(all.map(({ journal }) => journal.stop()));
    },
  };
}
