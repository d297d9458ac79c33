import { withUpperCasePlanGuids } from '../../../shared/cad/archicad/guids';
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
  /** Null if the program could not provide the plan; `prepared` has the reason. */
  readonly plan: PlanDocument | null;
}

/** Reads the plan of a project from its program, or a finished plan from the web. */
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
    // The stored plan is damaged, so it is read from the program again.
    return readPlanFile(await dolva.models.preparePlan(src, { force: true }), signal);
  }
}

async function readPlanFile(prepared: PrepareResult, signal: AbortSignal): Promise<PreparedPlan> {
  signal.throwIfAborted();
  if (prepared.status !== 'ready') return { prepared, plan: null };
  const bytes = await readFileBytes(prepared.path, signal);
  const isPublished = prepared.app === 'archicad' && prepared.source === 'original';
  const steps = parseJsonSteps(bytes, 'elements', isPublished ? withUpperCasePlanGuids : undefined);
  const file = planIn(await runInSlices(steps, signal));
  signal.throwIfAborted();
  // The missing levels will not be added later, so the plan must not count as complete.
  const plan = prepared.isPartial ? { ...file, revision: null } : file;
  await getPlanReady(plan, signal);
  return { prepared, plan };
}

function planIn(content: unknown): PlanDocument {
  const isPlan = isRecord(content) && Array.isArray(content.elements) && Array.isArray(content.stories);
  if (!isPlan || content.version !== 1) {
    throw new Error('The plan file is not in a form this viewer reads.');
  }
  // The file was written by this app, and other formats have another version number.
  return { warnings: [], ...content } as unknown as PlanDocument;
}
