import { basename, extname } from 'node:path';
import type { PrepareResult } from '../../../shared/records/models';
import type { AgentWork } from '../../cad/AgentWork';
import type { PlanFiles } from '../../cad/PlanFiles';
import { cancelledResult } from '../../models/prepareRequest';
import { withArchicadLock } from '../bridge';
import type { ArchicadInstance, ArchicadInstances, ArchicadOpener, Progress } from '../parts';
import { ARCHICAD_RUN_BUSY, archicadRefusalAdvice } from '../waitTexts';
import { checkProjectOpen } from './projectOpen';
import { readArchicadPlan } from './readPlan';

const FRESH_MS = 120_000;
const LAST_PLAN = 'Showing the last plan read from Archicad';

export interface PlanPreparation {
  readonly path: string;
  readonly progress: Progress;
  readonly signal: AbortSignal;
  /** Whether to read the plan again though the last one is recent. */
  readonly force: boolean;
}

interface Neighbours {
  readonly files: PlanFiles;
  readonly agentWork: AgentWork;
  readonly instances: ArchicadInstances;
  readonly opener: ArchicadOpener;
}

/** The plan of a project: a recent one, else as Archicad has it now, else the last one with a warning. */
export async function preparePlan(request: PlanPreparation, parts: Neighbours): Promise<PrepareResult> {
  const { path, progress, signal, force } = request;
  const { files, opener } = parts;
  const readAt = await files.readAt(path);
  const last = { status: 'ready', path: files.file(path), source: 'cache', app: 'archicad' };
  const lastWith = (warning: string) => ({ ...last, warning, readAt: readAt?.toISOString() });
  if (readAt && !force && Date.now() - readAt.getTime() < FRESH_MS) return last;
  const cancelled = cancelledResult(path, 'archicad');
  if (signal.aborted) return cancelled;

  const opened = await opener.ensureArchicadDocument(path, progress, signal);
  if (!opened.ok) {
    const { status, message = '' } = opened.result;
    return readAt ? lastWith(`${LAST_PLAN}. ${status === 'ready' ? '' : message}`) : opened.result;
  }
  if (await parts.agentWork.isBusy(path)) {
    if (readAt) return last;
    if (!(await opener.waitForArchicadRun(path, progress, signal))) {
      return signal.aborted
        ? cancelled
        : { status: 'busy', app: 'archicad', message: ARCHICAD_RUN_BUSY, path };
    }
  }

  progress('Waiting for Archicad…');
  try {
    const warning = await readAndKeep(request, opened.instance, parts);
    return { status: 'ready', path: last.path, source: 'converted', app: 'archicad', warning };
  } catch (error) {
    if (signal.aborted) return cancelled;
    const reason = error instanceof Error ? error.message : String(error);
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

/** Answers the plan's first warning. */
function readAndKeep(
  { path, progress, signal }: PlanPreparation,
  { port, projectName }: ArchicadInstance,
  { files, instances }: Neighbours,
): Promise<string | undefined> {
  return withArchicadLock(port, async () => {
    const plan = await readArchicadPlan({
      port,
      source: path,
      projectName: projectName ?? basename(path, extname(path)),
      hasPlugin: (await instances.archicadAddonOf(port))?.ok === true,
      report: progress,
      signal,
    });
    await checkProjectOpen(port, path);
    signal.throwIfAborted();
    // Still under the lock: a patch that waits for it builds on what is written here.
    await files.write(path, plan);
    return plan.warnings[0];
  });
}
