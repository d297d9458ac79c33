import { join } from 'node:path';
import { afterEach, type Mock, vi } from 'vitest';
import type { ArchicadOp, ArchicadOpsOutcome } from '../../../../shared/cad/archicad/operations';
import { Notice } from '../../../../shared/lifecycle';
import { ScriptedShell } from '../../../../shell/scripted/ScriptedShell';
import { partGuid } from '../../../../simulators/archicad/seed';
import {
  type ArchicadSimulator,
  startArchicadSimulator,
} from '../../../../simulators/archicad/startArchicadSimulator';
import { temporaryFolder } from '../../../agent/testing/temporaryFolder';
import { type ArchicadInstances, createArchicadInstances } from '../../instances';
import type { ArchicadJournal } from '../../journal/ArchicadJournal';
import { createArchicadJournals } from '../../journal/journals';
import { createArchicadOpener } from '../../opening/opener';
import { type ArchicadPlans, createArchicadPlans } from '../../plan/plans';
import { testFacts } from '../../testing/facts';
import { type ArchicadEditing, createArchicadEditing } from '../edits';

const ends: (() => Promise<void>)[] = [];
afterEach(async () => {
  for (const end of ends.splice(0)) await end();
});

export interface OpenProject {
  readonly file: string;
  readonly archicad: ArchicadSimulator;
  readonly journal: ArchicadJournal;
  readonly edits: ArchicadEditing;
  readonly instances: ArchicadInstances;
  readonly shell: ScriptedShell;
  readonly plans: ArchicadPlans;
  readonly noteArchicadStoriesEdited: Mock<(path: string) => void>;
  /** Runs an edit that is never refused as stale, whatever changes the journal still has to record. */
  edit(...operations: readonly ArchicadOp[]): Promise<ArchicadOpsOutcome>;
  /** Simulates that the first tab of the project opens, or that the last one closes. */
  watch(isWatched: boolean): void;
  undo(force?: boolean, key?: string): Promise<ArchicadOpsOutcome>;
  redo(force?: boolean): Promise<ArchicadOpsOutcome>;
}

/** Opens the simulated house in Archicad and follows it until the test ends. */
export async function openForEditing(): Promise<OpenProject> {
  const home = temporaryFolder();
  const file = join(home, 'House.pln');
  const archicad = await startArchicadSimulator({ port: 0, project: file });
  const shell = new ScriptedShell();
  const facts = testFacts({ home, dialogs: shell.dialogs });
  const instances = createArchicadInstances(facts, [archicad.port]);
  const journals = createArchicadJournals(facts, instances);
  ends.push(async () => {
    await journals.stopAllJournals();
    await archicad.stop();
  });
  const opener = createArchicadOpener(facts, { instances, journals });
  const plans = createArchicadPlans(facts, { instances, opener, journals });
  const noteArchicadStoriesEdited = vi.fn<(path: string) => void>();
  const watched = new Notice<[path: string, isWatched: boolean]>();
  let isWatched = true;
  const live = {
    noteArchicadStoriesEdited,
    noteArchicadAttributesEdited: () => {},
    archicadViewerWatching: () => isWatched,
    onArchicadWatched: watched.on,
  };
  const edits = createArchicadEditing(facts, { instances, journals, plans, live });
  const journal = await journals.acquireJournal(file, 'viewer');
  await journal.reconnect();

  let edited = 0;
  return {
    file,
    archicad,
    journal,
    edits,
    instances,
    shell,
    plans,
    noteArchicadStoriesEdited,
    edit(...operations) {
      edited += 1;
      const key = `${String(edited).padStart(8, '0')}-0000-4000-8000-000000000000`;
      const expected = { revision: null };
      return edits.runArchicadOps(file, { key, label: `Edit ${edited}`, expected, operations });
    },
    watch(now) {
      isWatched = now;
      watched.emit(file, now);
    },
    undo: (force, key) => edits.undoArchicadStep(file, { force, key }),
    redo: (force) => edits.redoArchicadStep(file, { force }),
  };
}

/** Returns the GUID of a wall, given its ID in the project. */
export const wall = (id: string): string => partGuid('wall', id);
export const door = (id: string): string => partGuid('door', id);
