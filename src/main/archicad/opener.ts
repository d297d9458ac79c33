import { basename } from 'node:path';
import { documentKey, sameDocument } from '../cad/documents';
import { cancelledResult } from '../models/prepareRequest';
import { tapirCall, withArchicadLock } from './bridge';
import { ProjectOpening, pause } from './opening';
import type {
  ArchicadFacts,
  ArchicadInstances,
  ArchicadJournals,
  ArchicadOpened,
  ArchicadOpener,
  Progress,
} from './parts';

const RUN_LIMIT_MS = 600_000;
const RUN_POLL_MS = 3000;
const CLOSE_MS = 30_000;

interface Caller {
  readonly progress: Progress;
  readonly signal: AbortSignal | undefined;
  readonly leave: () => void;
}

/** One opening for all who ask for the project. It goes on until the last of them has gone. */
class SharedOpening {
  readonly #controller = new AbortController();
  readonly #callers = new Set<Caller>();
  readonly #answer: Promise<ArchicadOpened>;
  #said: Parameters<Progress> | null = null;

  constructor(
    private readonly path: string,
    opening: ProjectOpening,
    private readonly onEnd: () => void,
  ) {
    const progress: Progress = (...said) => {
      this.#said = said;
      for (const caller of this.#callers) caller.progress(...said);
    };
    const { signal } = this.#controller;
    this.#answer = opening.open({ path, progress, signal }).finally(onEnd);
  }

  join(progress: Progress, signal?: AbortSignal): Promise<ArchicadOpened> {
    return new Promise((resolve, reject) => {
      const leave = () => {
        if (!this.#callers.delete(caller)) return;
        signal?.removeEventListener('abort', leave);
        resolve({ ok: false, result: cancelledResult(this.path, 'archicad') });
        if (this.#callers.size > 0) return;
        this.#controller.abort();
        this.onEnd();
      };
      const caller: Caller = { progress, signal, leave };
      this.#callers.add(caller);
      signal?.addEventListener('abort', leave);
      if (this.#said) progress(...this.#said);
      this.#answer.then(resolve, reject).finally(() => signal?.removeEventListener('abort', leave));
      if (signal?.aborted) leave();
    });
  }

  /** Those who gave a signal are cancelled by it, and by nobody else. */
  dismissWithoutSignal(): void {
    for (const { signal, leave } of [...this.#callers]) if (!signal) leave();
  }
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
  const openings = new Map<string, ProjectOpening>();
  const shared = new Map<string, SharedOpening>();

  const start = (key: string, path: string): SharedOpening => {
    const opening = openings.get(key) ?? new ProjectOpening(facts, instances);
    openings.set(key, opening);
    const started = new SharedOpening(path, opening, () => {
      if (shared.get(key) === started) shared.delete(key);
    });
    shared.set(key, started);
    return started;
  };

  /** Somebody changed the project there, or is about to. */
  const isWorkedIn = async (path: string): Promise<boolean> => {
    if (await facts.agentWork.isBusy(path)) return true;
    const journal = journals.runningJournal(path);
    await journal?.freshen();
    return (await journal?.version())?.modified === true;
  };

  return {
    async ensureArchicadDocument(path, progress, signal) {
      const key = documentKey(path);
      return (shared.get(key) ?? start(key, path)).join(progress, signal);
    },
    cancelArchicadOpen: (path) => shared.get(documentKey(path))?.dismissWithoutSignal(),

    async releaseOpenedArchicad(port, path, opened) {
      if (opened === 'held') return;
      const quits = opened === 'launched';
      try {
        if (await isWorkedIn(path)) return;
        await withArchicadLock(port, async () => {
          const found = (await instances.archicadInstances()).find((instance) => instance.port === port);
          // Its user may have opened another project there meanwhile.
          if (!sameDocument(found?.projectPath, path)) return;
          await tapirCall(port, quits ? 'QuitArchicad' : 'CloseProject', {}, CLOSE_MS).finally(() =>
            instances.forgetAddon(port),
          );
        });
      } catch (error) {
        const what = quits ? 'quit the Archicad' : 'close the project in the Archicad';
        console.warn(`[archicad] could not ${what} on ${port}`, error);
      }
    },

    async waitForArchicadRun(path, progress, signal) {
      const began = Date.now();
      while (await facts.agentWork.isBusy(path)) {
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
