import { rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { covers } from '../../../shared/cad/revision';
import type { PrepareResult } from '../../../shared/records/models';
import {
  fileVersion,
  preparedModelDir,
  readPreparedCache,
  writePreparedMeta,
} from '../../cad/files/preparedCache';
import { cancelledResult, type PrepareProgressListener, type PrepareRequest } from '../../cad/prepareRequest';
import { moveOver } from '../../files/replaceFile';
import type { ArchicadFacts } from '../facts';
import { inOpenProject } from '../inOpenProject';
import type { ArchicadHolder, ArchicadInstances } from '../instances';
import type { ArchicadJournals } from '../journal/journals';
import type { ArchicadLive } from '../live/live';
import type { ArchicadOpener } from '../opening/opener';
import { ARCHICAD_RUN_BUSY } from '../waitTexts';
import { exportArchicadIfc } from './exportArchicadIfc';
import type { ArchicadSurfaces, SurfaceSource } from './surfaces/surfaces';

const ARCHICAD_IFC_REUSE_MS = 120_000;
const MODEL = 'model.ifc';

/** Result of a request, with the surfaces that were read after an export. */
interface Outcome {
  /** Null if the request must wait until the agent has finished its work in the project. */
  readonly result: PrepareResult | null;
  readonly surfaces?: SurfaceSource | undefined;
}

interface ExportPlace {
  readonly folder: string;
  /** Version of the project's file when the export began. */
  readonly version: string;
}

interface ModelParts {
  readonly instances: Pick<ArchicadInstances, 'projects'>;
  readonly opener: Pick<ArchicadOpener, 'ensureArchicadDocument' | 'waitForArchicadRun'>;
  readonly journals: Pick<ArchicadJournals, 'runningJournal'>;
  readonly live: Pick<ArchicadLive, 'revisionToModel'>;
  readonly surfaces: ArchicadSurfaces;
}

/** Exports 3D models from Archicad as IFC files. */
export interface ArchicadModels {
  prepareArchicadModel(
    path: string,
    progress: PrepareProgressListener,
    signal: AbortSignal,
    force: boolean,
    ofAgent?: boolean,
  ): Promise<PrepareResult>;
}

type ModelFacts = Pick<ArchicadFacts, 'home' | 'agentWork'>;

export function createArchicadModels(facts: ModelFacts, parts: ModelParts): ArchicadModels {
  const exports = new ModelExports(facts, parts);
  return {
    prepareArchicadModel: (path, progress, signal, force, ofAgent = false) =>
      exports.prepare({ path, progress, signal, force, ofAgent }),
  };
}

class ModelExports {
  /** Revisions of projects when their export began, or null if no page followed the project. */
  readonly #exportedAt = new Map<string, string | null>();
  /** Running preparations, keyed by folder. */
  readonly #running = new Map<string, Promise<unknown>>();

  constructor(
    private readonly facts: ModelFacts,
    private readonly parts: ModelParts,
  ) {}

  async prepare(request: PrepareRequest): Promise<PrepareResult> {
    const { path, progress, signal, force } = request;
    for (;;) {
      const result = await this.#prepareInTurn(request);
      if (result) return result;
      // The request has left the queue, because the agent may need the model to finish its work. Then the user
      // can see it as well.
      const hasModel = async () => !force && (await this.#freshExport(path)) !== null;
      if (!(await this.parts.opener.waitForArchicadRun(path, progress, signal, hasModel))) {
        if (signal.aborted) return cancelledResult(path, 'archicad');
        return { status: 'busy', app: 'archicad', message: ARCHICAD_RUN_BUSY, path };
      }
    }
  }

  /** Returns the last export if the user can still be shown it without a new one. */
  async #freshExport(path: string): Promise<PrepareResult | null> {
    const folder = preparedModelDir(path, this.facts.home);
    const last = await readPreparedCache(folder, MODEL, await fileVersion(path));
    return last && (await isFresh(last.path)) ? last : null;
  }

  #prepareInTurn(request: PrepareRequest): Promise<PrepareResult | null> {
    const folder = preparedModelDir(request.path, this.facts.home);
    // Archicad can't stop an export. A cancelled one continues, and the next request waits for it because it
    // can often use the result.
    const before = this.#running.get(folder);
    const run = Promise.allSettled([before]).then(() => this.#prepareIn(folder, request));
    this.#running.set(folder, run);
    return run.finally(() => {
      if (this.#running.get(folder) === run) this.#running.delete(folder);
    });
  }

  async #prepareIn(folder: string, request: PrepareRequest): Promise<PrepareResult | null> {
    const { path, progress, force, ofAgent = false } = request;
    // The file set aside only exists here if the app ended during an export.
    await putBack(join(folder, MODEL));
    const version = await fileVersion(path);
    const last = await readPreparedCache(folder, MODEL, version);
    // Pages compare this revision with the project's, and show the last export until there is a newer one.
    const cached = last && { ...last, revision: this.#exportedAt.get(path) ?? null };
    const isCurrent = () => (ofAgent ? this.#isUpToNow(path) : isFresh(cached?.path ?? ''));
    if (cached && !force && (await isCurrent())) return cached;

    const { result, surfaces } = await this.#export(request, { folder, version }, cached);
    // Surfaces are written for a cancelled request too, because the next one uses the same files.
    if (surfaces) {
      progress('Collecting the Archicad textures…');
      await this.parts.surfaces
        .writeSurfaces(folder, surfaces, progress)
        .catch((error: unknown) => console.warn('[archicad] textures not collected', error));
    }
    return result;
  }

  async #isUpToNow(path: string): Promise<boolean> {
    const journal = this.parts.journals.runningJournal(path);
    if (!journal?.status().tracking) return false;
    await journal.freshen(true);
    return covers(this.#exportedAt.get(path), this.#revisionOf(path));
  }

  /** Returns the revision that a 3D model has to cover, or null if the project isn't being followed. */
  #revisionOf(path: string): string | null {
    const { journals, live } = this.parts;
    const journal = journals.runningJournal(path);
    return journal && (live.revisionToModel(path) ?? journal.revision().revision);
  }

  async #export(request: PrepareRequest, place: ExportPlace, cached: PrepareResult | null): Promise<Outcome> {
    const { path, progress, signal, ofAgent = false } = request;
    const cancelled = { result: cancelledResult(path, 'archicad') };
    if (signal.aborted) return cancelled;
    const { instances, opener } = this.parts;
    const opened = await opener.ensureArchicadDocument(path, progress, signal);
    if (!opened.ok) {
      if (!cached) return { result: opened.result };
      const warning = `Showing the last 3D export from Archicad. ${opened.result.message ?? ''}`;
      return { result: { ...cached, app: 'archicad', warning } };
    }
    // The agent must not wait for its own run to end.
    if (!ofAgent && (await this.facts.agentWork.isBusy(path))) return { result: null };
    progress('Waiting for Archicad…');
    const exportWhole = async ({ port }: ArchicadHolder): Promise<Outcome> => {
      if (signal.aborted) return cancelled;
      // Read before the export, because changes during the export may be missing in its file.
      const revision = this.#revisionOf(path);
      const outcome = await this.#exportFrom(port, request, place);
      if (outcome.result?.source !== 'converted') return outcome;
      this.#exportedAt.set(path, revision);
      return { ...outcome, result: { ...outcome.result, revision } };
    };
    return inOpenProject(instances.projects, path, exportWhole, 'normal', 'exporting the 3D model');
  }

  async #exportFrom(
    port: number,
    { path, progress }: PrepareRequest,
    { folder, version }: ExportPlace,
  ): Promise<Outcome> {
    const { instances, surfaces } = this.parts;
    const target = join(folder, MODEL);
    const failure = await replaceWhole(target, async () => {
      const refusal = await exportArchicadIfc({ port, folder, target }, progress);
      if (!refusal) await instances.projects.confirm(path, port);
      return refusal;
    });
    if (failure) return { result: { ...failure, app: 'archicad', path } };
    const source = await surfaces.readSurfaceSource(port, target).catch((error: unknown) => {
      console.warn('[archicad] surfaces not read', error);
    });
    await writePreparedMeta(folder, { source: path, version, app: 'archicad' });
    const result = { status: 'ready', path: target, source: 'converted', app: 'archicad' } as const;
    return { result, surfaces: source ?? undefined };
  }
}

const asideOf = (target: string) => `${target}.last`;

/** Moves the last export back to its place and overwrites any file there. */
const putBack = (target: string) => moveOver(asideOf(target), target).catch(() => {});

/**
 * Writes a file again. The last one is set aside until that has succeeded, because Archicad may write only
 * part of a file or none.
 */
async function replaceWhole<Failure>(
  target: string,
  write: () => Promise<Failure | null>,
): Promise<Failure | null> {
  await moveOver(target, asideOf(target)).catch((error: NodeJS.ErrnoException) => {
    if (error.code !== 'ENOENT') throw error;
  });
  let isWritten = false;
  try {
    const failure = await write();
    isWritten = failure === null;
    return failure;
  } finally {
    if (isWritten) await rm(asideOf(target), { force: true });
    else {
      await rm(target, { force: true });
      await putBack(target);
    }
  }
}

async function isFresh(path: string): Promise<boolean> {
  const { mtimeMs } = await stat(path).catch(() => ({ mtimeMs: 0 }));
  return Date.now() - mtimeMs < ARCHICAD_IFC_REUSE_MS;
}
