import type { LookRequest, LookResult, LookShot, ShotResult } from '../../shared/records/look';
import type { PrepareResult } from '../../shared/records/models';
import { coreErrorMessage } from '../app/backend/coreErrorMessage';
import { pathExtension } from '../app/tabs/tabKinds';
import { yieldToEventLoop } from '../models/yieldToEventLoop';
import { drawDrawingShot } from './drawings/drawDrawingShot';
import {
  type DrawingSet,
  loadDrawingSet,
  prepareDrawings,
  releaseDrawingSets,
} from './drawings/loadDrawingSet';
import { drawModelShot } from './models/drawModelShot';
import type { LookModel } from './models/LookModel';
import { loadLookModel, prepareLookModel, releaseLookModels } from './models/loadLookModel';
import { closeStudio } from './models/Studio';
import { drawingsSummary, failedShot, modelSummary } from './summaries';

/** Time in ms for which models stay in memory. The agent often looks several times in a row. */
const KEPT_MS = 240_000;

let release: ReturnType<typeof setTimeout> | undefined;
let runningCount = 0;

/** The latest request of each queue. */
const queues = new Map<string, Promise<unknown>>();

/**
 * Draws the requested shots. Never rejects; errors are part of the result. Requests wait for each other only
 * while they use the same resources, and never while a program exports a model.
 */
export async function lookAtModel(given: LookRequest): Promise<LookResult> {
  const request = isPdf(given) ? withPages(given) : given;
  clearTimeout(release);
  runningCount += 1;
  try {
    const prepared = await prepare(request);
    return await inTurn(queueOf(request), () => look(request, prepared));
  } catch (error) {
    return { id: request.id, ok: false, error: coreErrorMessage(error) };
  } finally {
    runningCount -= 1;
    clearTimeout(release);
    if (runningCount === 0) release = setTimeout(releaseAll, KEPT_MS);
  }
}

function releaseAll(): void {
  releaseLookModels();
  releaseDrawingSets();
  closeStudio();
}

const isPdf = ({ path }: LookRequest): boolean => pathExtension(path) === 'pdf';
const wantsDrawings = ({ shots }: LookRequest): boolean => shots.some(({ view }) => view === 'drawing');
/** Whether a 3D model is needed. Without shots, the agent only wants to know what a file contains. */
const wantsModel = (request: LookRequest): boolean =>
  request.shots.length === 0 ? !isPdf(request) : request.shots.some(({ view }) => view !== 'drawing');

/** Returns the request with the only view that PDFs have, whatever the agent asked for. */
const withPages = (request: LookRequest): LookRequest => ({
  ...request,
  shots: request.shots.map((shot) => ({ ...shot, view: 'drawing' })),
});

/** Only one PDF is open at a time, and all 3D models share a canvas. The plans of projects share nothing. */
function queueOf(request: LookRequest): string {
  if (isPdf(request)) return 'PDF';
  return wantsModel(request) ? '3D' : `plan of ${request.path}`;
}

async function inTurn<Result>(queue: string, task: () => Promise<Result>): Promise<Result> {
  const before = queues.get(queue);
  const run = Promise.allSettled([before]).then(task);
  queues.set(queue, run);
  try {
    return await run;
  } finally {
    if (queues.get(queue) === run) queues.delete(queue);
  }
}

/** Something to draw, or the reason why it is not available. */
type Subject<Loaded> = { readonly loaded: Loaded } | { readonly failure: string };

async function load<Loaded>(loading: () => Promise<Loaded>): Promise<Subject<Loaded>> {
  try {
    return { loaded: await loading() };
  } catch (error) {
    return { failure: coreErrorMessage(error) };
  }
}

interface Prepared {
  readonly model: Subject<PrepareResult>;
  readonly drawings: Subject<PrepareResult | null>;
}

async function prepare(request: LookRequest): Promise<Prepared> {
  const { path, refresh } = request;
  const model: Prepared['model'] = wantsModel(request)
    ? await load(() => prepareLookModel(path, refresh))
    : { failure: '' };
  const drawings: Prepared['drawings'] =
    wantsDrawings(request) || isPdf(request)
      ? await load(() => prepareDrawings(path, refresh))
      : { failure: '' };
  return { model, drawings };
}

async function look(request: LookRequest, prepared: Prepared): Promise<LookResult> {
  const { id, path, refresh, shots } = request;
  const { model: exported, drawings: read } = prepared;
  const model = 'loaded' in exported ? await load(() => loadLookModel(path, exported.loaded)) : exported;
  const drawings = 'loaded' in read ? await load(() => loadDrawingSet(path, refresh, read.loaded)) : read;
  if ('failure' in model && 'failure' in drawings) {
    const reasons = [model.failure, drawings.failure].filter((reason) => reason !== '');
    return { id, ok: false, error: reasons.join(' ') };
  }

  const results: ShotResult[] = [];
  for (const [index, shot] of shots.entries()) {
    results.push(await drawShot(shot, index + 1, request, model, drawings));
    await yieldToEventLoop();
  }
  return {
    id,
    ok: true,
    ...('loaded' in model && { model: modelSummary(model.loaded) }),
    ...('loaded' in drawings && { drawings: drawingsSummary(drawings.loaded) }),
    shots: results,
  };
}

async function drawShot(
  shot: LookShot,
  number: number,
  { width, height, refresh }: LookRequest,
  model: Subject<LookModel>,
  drawings: Subject<DrawingSet>,
): Promise<ShotResult> {
  try {
    if (shot.view === 'drawing') {
      if ('failure' in drawings) throw new Error(drawings.failure || 'No drawings');
      return await drawDrawingShot(drawings.loaded, shot, number, width, height, refresh);
    }
    if ('failure' in model) throw new Error(model.failure || 'No 3D model');
    return await drawModelShot(model.loaded, shot, number, width, height);
  } catch (error) {
    return failedShot(shot, number, width, height, coreErrorMessage(error));
  }
}
