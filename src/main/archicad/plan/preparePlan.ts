import { basename, extname } from 'node:path';
import { reasonOf } from '../../../node/reasonOf';
import { covers } from '../../../shared/cad/revision';
import type { PrepareResult } from '../../../shared/records/models';
import type { AgentWork } from '../../cad/AgentWork';
import type { PlanFiles } from '../../cad/files/PlanFiles';
import { cancelledResult, type PrepareProgressListener } from '../../cad/prepareRequest';
import { inOpenProject, ProjectNotOpen } from '../inOpenProject';
import type { ArchicadHolder, ArchicadInstance, ArchicadInstances } from '../instances';
import type { ArchicadJournals } from '../journal/journals';
import type { ArchicadOpener } from '../opening/opener';
import { AGENT_AT_WORK, ARCHICAD_RUN_BUSY, archicadRefusalAdvice, readingWaitsMessage } from '../waitTexts';
import { readArchicadPlan } from './readPlan';

const FRESH_MS = 120_000;
const DISK_FULL = 'the disk is full, so it could not be saved.';
const LAST_PLAN = 'Showing the last plan read from Archicad';

export interface PlanPreparation {
  readonly path: string;
  readonly progress: PrepareProgressListener;
  readonly signal: AbortSignal;
  /** Whether to read the plan again even if the last one is recent. */
  readonly force: boolean;
  /** The revision that the plan has to cover, or null if any recent plan is sufficient. */
  readonly needs: string | null;
  /**
   * Whether the agent requests the plan. It then gets the current state of the project, and doesn't wait for
   * a running agent, because that may be itself.
   */
  readonly ofAgent: boolean;
}

interface Neighbours {
  readonly files: PlanFiles;
  readonly agentWork: AgentWork;
  readonly instances: ArchicadInstances;
  readonly opener: ArchicadOpener;
  readonly journals: Pick<ArchicadJournals, 'runningJournal' | 'startedJournal'>;
}

/**
 * Returns the last plan if it is still sufficient, or reads a new one. If Archicad can't provide one, the
 * last plan is returned with the reason.
 */
export async function preparePlan(request: PlanPreparation, parts: Neighbours): Promise<PrepareResult> {
  const { path, progress, signal, force, ofAgent } = request;
  const { files, opener } = parts;
  const readAt = await files.readAt(path);
  const last = { status: 'ready', path: files.file(path), source: 'cache', app: 'archicad' };
  if (readAt && !force && !files.isBehind(path) && (await isCurrent(request, readAt, parts))) return last;
  const cancelled = cancelledResult(path, 'archicad');
  if (signal.aborted) return cancelled;

  /**
   * Returns the last plan with a warning, or `result` if there is no readable one. The page would refuse a
   * damaged plan.
   */
  const lastOr = async (message: string, text: string, result: PrepareResult): Promise<PrepareResult> =>
    readAt && (await files.read(path))
      ? { ...last, message, warning: `${LAST_PLAN}${text}`, readAt: readAt.toISOString() }
      : result;

  const opened = await opener.ensureArchicadDocument(path, progress, signal);
  if (!opened.ok) {
    const { status, message = '' } = opened.result;
    const reason = status === 'ready' ? '' : message;
    return lastOr(reason, `. ${reason}`, opened.result);
  }
  if (!ofAgent && (await parts.agentWork.isBusy(path))) {
    const busy = { status: 'busy', app: 'archicad', message: ARCHICAD_RUN_BUSY, path };
    const kept = await lastOr(AGENT_AT_WORK, `. ${AGENT_AT_WORK}`, busy);
    if (kept !== busy) return kept;
    const hasPlan = async () => (await files.read(path)) !== null;
    const isFree = await opener.waitForArchicadRun(path, progress, signal, hasPlan);
    if (!isFree) return signal.aborted ? cancelled : busy;
    // The agent has looked at the plan, which the user can see now as well.
    if (await hasPlan()) return preparePlan(request, parts);
  }

  progress('Waiting for Archicad…');
  try {
    const warning = await readAndKeep(request, opened.instance, parts);
    return { status: 'ready', path: last.path, source: 'converted', app: 'archicad', warning };
  } catch (error) {
    if (signal.aborted) return cancelled;
    const reason = error instanceof ProjectNotOpen ? readingWaitsMessage(error.held) : reasonOf(error);
    const advice = archicadRefusalAdvice(reason, 'reading the plan');
    const message = advice ?? `Could not read the floor plan from Archicad: ${reason}`;
    const text = advice ? `. ${advice}` : `; reading it again failed: ${reason}`;
    return lastOr(message, text, { status: 'failed', app: 'archicad', message, path });
  }
}

/** Whether the last plan can be shown at once, even while a newer one is being read. */
export async function isRecent(path: string, files: PlanFiles): Promise<boolean> {
  const readAt = await files.readAt(path);
  return readAt !== null && Date.now() - readAt.getTime() < FRESH_MS && !files.isBehind(path);
}

/** Whether the last plan is current enough for the request. A stale plan is read again. */
async function isCurrent(
  { path, needs, ofAgent }: PlanPreparation,
  readAt: Date,
  { files, journals }: Neighbours,
): Promise<boolean> {
  if (needs !== null) return covers((await files.read(path))?.revision, needs);
  if (Date.now() - readAt.getTime() >= FRESH_MS) return false;
  if (!ofAgent) return true;
  const journal = journals.runningJournal(path);
  if (!journal?.status().tracking) return false;
  await journal.freshen(true);
  return covers((await files.read(path))?.revision, journal.revision().revision);
}

/** Reads and stores the plan. Returns its first warning. */
async function readAndKeep(
  { path, progress, signal }: PlanPreparation,
  { projectName }: ArchicadInstance,
  { files, instances, journals }: Neighbours,
): Promise<string | undefined> {
  const journal = await journals.startedJournal(path);
  // The journal may still be looking for the project. Changes from before it follows the project would have
  // to be read again.
  await journal?.reconnect();
  const read = async ({ port, addon }: ArchicadHolder): Promise<string | undefined> => {
    // Determined before anything is read, so that the plan never lacks a change that its revision covers.
    const revision = journal?.status().state === 'live' ? journal.revision().revision : null;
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
    // Written while the lock is still held, because a waiting patch builds on this file.
    if (!(await files.writeIfPossible(path, { ...plan, revision }))) throw new Error(DISK_FULL);
    return plan.warnings[0];
  };
  return inOpenProject(instances.projects, path, read, 'normal', 'reading the plan');
}
