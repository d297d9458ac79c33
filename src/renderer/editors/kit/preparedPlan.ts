import { upperPlan } from '../../../shared/cad/archicad/guids';
import type { PlanDocument } from '../../../shared/cad/plan';
import { projectProgram } from '../../../shared/cad/programs';
import { isRecord } from '../../../shared/isRecord';
import type { PrepareOptions, PrepareResult } from '../../../shared/records/models';
import { readFileBytes } from '../../app/files/fileBytes';
import { isHttpUrl } from '../../app/tabs/tabKinds';
import { getPlanReady } from '../../plans/getPlanReady';
import { parseJsonSteps } from '../../plans/parseJsonSteps';
import { runInSlices } from '../../plans/runInSlices';

export interface PreparedPlan {
  readonly prepared: PrepareResult;
  /** Null when the program could not give it; `prepared` says why. */
  readonly plan: PlanDocument | null;
}

/** Gets a project's plan out of its program, or from the web, where a plan lies ready. */
export async function readPreparedPlan(
  src: string,
  options: PrepareOptions,
  signal: AbortSignal,
): Promise<PreparedPlan> {
  if (isHttpUrl(src)) {
    const app = projectProgram(src) ?? 'archicad';
    return readPlanFile({ status: 'ready', path: src, source: 'original', app }, signal);
  }
  const prepared = await dolva.models.preparePlan(src, options);
  signal.throwIfAborted();
  try {
    return await readPlanFile(prepared, signal);
  } catch (error) {
    if (signal.aborted || prepared.source !== 'cache') throw error;
    // The file of an earlier plan is damaged: its program has the project.
    return readPlanFile(await dolva.models.preparePlan(src, { force: true }), signal);
  }
}

async function readPlanFile(prepared: PrepareResult, signal: AbortSignal): Promise<PreparedPlan> {
  signal.throwIfAborted();
  if (prepared.status !== 'ready') return { prepared, plan: null };
  const bytes = await readFileBytes(prepared.path, signal);
  const isOld = prepared.app === 'archicad' && prepared.source !== 'converted';
  const steps = parseJsonSteps(bytes, 'elements', isOld ? upperPlan : undefined);
  const file = planIn(await runInSlices(steps, signal));
  signal.throwIfAborted();
  // Nobody will bring the levels that are missing, so the plan covers nothing.
  const plan = prepared.isPartial ? { ...file, revision: null } : file;
  await getPlanReady(plan, signal);
  return { prepared, plan };
}

function planIn(content: unknown): PlanDocument {
  const isPlan = isRecord(content) && Array.isArray(content.elements) && Array.isArray(content.stories);
  if (!isPlan || content.version !== 1) {
    throw new Error('The plan file is not in a form this viewer reads.');
  }
  // The core wrote it, and a newer form has another version.
  return { warnings: [], ...content } as unknown as PlanDocument;
}
