import { basename } from 'node:path';
import type { PrepareResult } from '../../../shared/records/models';
import { DocumentMap } from '../../cad/DocumentMap';
import { pause } from '../../cad/pause';
import type { PrepareProgressListener } from '../../cad/prepareRequest';
import { SharedOpenings } from '../../cad/SharedOpenings';
import { tapirCall } from '../bridge';
import type { ArchicadFacts } from '../facts';
import type { ArchicadInstance, ArchicadInstances } from '../instances';
import type { ArchicadJournals } from '../journal/journals';
import { ProjectOpening } from './ProjectOpening';

const RUN_LIMIT_MS = 600_000;
const RUN_POLL_MS = 3000;
const CLOSE_MS = 30_000;

export type ArchicadOpened =
  | {
      readonly ok: true;
      readonly instance: ArchicadInstance;
      readonly opened: 'held' | 'launched' | 'emptyInstance';
    }
  | { readonly ok: false; readonly result: PrepareResult };

/** Opens projects in Archicad, and reports the progress while it waits. */
export interface ArchicadOpener {
  ensureArchicadDocument(
    path: string,
    progress: PrepareProgressListener,
    signal?: AbortSignal,
  ): Promise<ArchicadOpened>;
  cancelArchicadOpen(path: string): void;
  /** Closes a project that was only opened temporarily, unless someone has worked in it since. */
  releaseOpenedArchicad(
    port: number,
    path: string,
    opened: 'held' | 'launched' | 'emptyInstance',
  ): Promise<void>;
  /**
   * Waits until the agent has finished its work in the project, or until `hasResult` returns true, because the
   * agent has read meanwhile what the caller needs. Returns false if the wait took too long or was cancelled.
   */
  waitForArchicadRun(
    path: string,
    progress: PrepareProgressListener,
    signal?: AbortSignal,
    hasResult?: () => Promise<boolean>,
  ): Promise<boolean>;
}

export function createArchicadOpener(
  facts: ArchicadFacts,
  {
    instances,
    journals,
  }: {
    readonly instances: ArchicadInstances;
    readonly journals: Pick<ArchicadJournals, 'runningJournal'>;
  },
): ArchicadOpener {
  const openings = new DocumentMap<ProjectOpening>();
  const shared = new SharedOpenings('archicad', (request) => {
    const opening = openings.get(request.path) ?? new ProjectOpening(facts, instances);
    openings.set(request.path, opening);
    return opening.open(request);
  });

  /** Whether someone has changed the project, or the agent is working in it. */
  const isWorkedIn = async (path: string): Promise<boolean> => {
    if (await facts.agentWork.isBusy(path)) return true;
    const journal = journals.runningJournal(path);
    await journal?.freshen();
    return (await journal?.version())?.modified === true;
  };

  return {
    ensureArchicadDocument: (path, progress, signal) => shared.join(path, progress, signal),
    cancelArchicadOpen: (path) => shared.cancel(path),

    async releaseOpenedArchicad(port, path, opened) {
      if (opened === 'held') return;
      const quits = opened === 'launched';
      try {
        if (await isWorkedIn(path)) return;
        await instances.projects.whileOpen(path, async (holder) => {
          // The user may have opened the project in another Archicad in the meantime.
          if (holder.port !== port) return;
          await tapirCall(port, quits ? 'QuitArchicad' : 'CloseProject', {}, CLOSE_MS).finally(() =>
            instances.forgetAddon(port),
          );
        });
      } catch (error) {
        const what = quits ? 'quit the Archicad' : 'close the project in the Archicad';
        console.warn(`[archicad] could not ${what} on ${port}`, error);
      }
    },

    async waitForArchicadRun(path, progress, signal, hasResult = async () => false) {
      const began = Date.now();
      while ((await facts.agentWork.isBusy(path)) && !(await hasResult())) {
        const waited = Date.now() - began;
        if (signal?.aborted || waited >= RUN_LIMIT_MS) return false;
        progress(
          `Waiting for a Dolva chat to finish in Archicad… ${Math.round(waited / 1000)} s`,
          `A Dolva chat is working in ${basename(path)} right now, and Archicad does one thing at a time. Loading goes on by itself when the run has finished. To load sooner, stop the run in that chat.`,
        );
        await pause(RUN_POLL_MS, signal);
      }
      return signal?.aborted !== true;
    },
  };
}
