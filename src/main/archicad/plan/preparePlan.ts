import { basename, extname } from 'node:path';
import { reasonOf } from '../../../shared/reasonOf';
import type { PrepareResult } from '../../../shared/records/models';
import type { AgentWork } from '../../cad/AgentWork';
import type { DocumentMap } from '../../cad/DocumentMap';
import type { PlanFiles } from '../../cad/PlanFiles';
import { cancelledResult } from '../../models/prepareRequest';
import { inOpenProject } from '../openProject';
import type {
  ArchicadHolder,
  ArchicadInstance,
  ArchicadInstances,
  ArchicadJournals,
  ArchicadOpener,
  Progress,
} from '../parts';
import { ARCHICAD_RUN_BUSY, archicadRefusalAdvice } from '../waitTexts';
import { readArchicadPlan } from './readPlan';

const FRESH_MS = 120_000;
const DISK_FULL = 'there is no room left for it on the disk.';
const LAST_PLAN = 'Showing the last plan read from Archicad';

export interface PlanPreparation {
  readonly path: string;
  readonly progress: Progress;
  readonly signal: AbortSignal;
  /** Whether to read the plan again though the last one is recent. */
  readonly force: boolean;
  /** The agent looks at its own work: it gets the project as it is now, and waits for no run, which may be its own. */
  readonly ofAgent: boolean;
}

interface Neighbours {
  readonly files: PlanFiles;
  /** The revision of the journal after which plans may lack something. */
  readonly completeUpTo: DocumentMap<string>;
  readonly agentWork: AgentWork;
  readonly instances: ArchicadInstances;
  readonly opener: ArchicadOpener;
  readonly journals: Pick<ArchicadJournals, 'runningJournal'>;
}

/** The plan of a project: a recent one, else as Archicad has it now, else the last one with a warning. */
export async function preparePlan(request: PlanPreparation, parts: Neighbours): Promise<PrepareResult> {
  const { path, progress, signal, force, ofAgent } = request;
  const { files, opener } = parts;
  const readAt = await files.readAt(path);
  const last = { status: 'ready', path: files.file(path), source: 'cache', app: 'archicad' };
  const lastWith = (warning: string) => ({ ...last, warning, readAt: readAt?.toISOString() });
  const isFresh = readAt && Date.now() - readAt.getTime() < FRESH_MS;
  const mayServe = isFresh && !force && !files.isBehind(path);
  if (mayServe && (!ofAgent || (await isCurrent(path, parts)))) return last;
  const cancelled = cancelledResult(path, 'archicad');
  if (signal.aborted) return cancelled;

  const opened = await opener.ensureArchicadDocument(path, progress, signal);
  if (!opened.ok) {
    const { status, message = '' } = opened.result;
    return readAt ? lastWith(`${LAST_PLAN}. ${status === 'ready' ? '' : message}`) : opened.result;
  }
  if (!ofAgent && (await parts.agentWork.isBusy(path))) {
    if (readAt) return last;
    if (!(await opener.waitForArchicadRun(path, progress, signal))) {
      return signal.aborted
        ? cancelled
        : { status: 'busy', app: 'archicad', message: ARCHICAD_RUN_BUSY, path };
    }
  }

  progress('Waiting for Archicad…');
  try {
    const { warning, revision } = await readAndKeep(request, opened.instance, parts);
    return { status: 'ready', path: last.path, source: 'converted', app: 'archicad', warning, revision };
  } catch (error) {
    if (signal.aborted) return cancelled;
    const reason = reasonOf(error);
    const advice = archicadRefusalAdvice(reason, 'reading the plan');
    if (readAt) {
      return lastWith(
        advice ? `${LAST_PLAN}. ${advice}` : `${LAST_PLAN}; reading it again failed: ${reason}`,
      );
    }
    const message = advice ?? `Could not read the floor plan from Archicad: ${reason}`;
    return { status: 'failed', app: 'archicad', message, path };
  }
}

async function isCurrent(path: string, { journals, completeUpTo }: Neighbours): Promise<boolean> {
  const journal = journals.runningJournal(path);
  if (!journal?.status().tracking) return false;
  await journal.freshen(true);
  return journal.revision().revision === completeUpTo.get(path);
}

interface KeptPlan {
  /** The plan's first. */
  readonly warning: string | undefined;
  /** Of the journal before the plan was read: whoever hears of all changes since then has everything. */
  readonly revision: string | undefined;
}

async function readAndKeep(
  { path, progress, signal }: PlanPreparation,
  { projectName }: ArchicadInstance,
  { files, completeUpTo, instances, journals }: Neighbours,
): Promise<KeptPlan> {
  const journal = journals.runningJournal(path);
  // It may just be looking for the project: what happened before it began to follow would have to be read again.
  await journal?.reconnect();
  const read = async ({ port, addon }: ArchicadHolder): Promise<KeptPlan> => {
    const revision = journal?.status().state === 'live' ? journal.revision().revision : undefined;
    const plan = await readArchicadPlan({
      port,
      source: path,
      projectName: projectName ?? basename(path, extname(path)),
      hasPlugin: addon?.ok === true,
      report: progress,
      signal,
    });
    await instances.projects.confirm(path, port);
    signal.throwIfAborted();
    // Still under the lock: a patch that waits for it builds on what is written here.
    if (!(await files.writeIfPossible(path, plan))) throw new Error(DISK_FULL);
    if (revision === undefined) completeUpTo.delete(path);
    else completeUpTo.set(path, revision);
    return { warning: plan.warnings[0], revision };
  };
  return inOpenProject(instances.projects, path, read, 'normal', 'reading the plan');
}
