import type { LookRequest, LookResult, LookShot, ShotResult } from '../../shared/records/look';
import { coreErrorMessage } from '../app/backend/coreErrorMessage';
import { pathExtension } from '../app/tabs/tabKinds';
import { yieldToEventLoop } from '../models/yieldToEventLoop';
import { drawDrawingShot } from './drawings/drawDrawingShot';
import { type DrawingSet, loadDrawingSet, releaseDrawingSet } from './drawings/loadDrawingSet';
import { drawModelShot } from './models/drawModelShot';
import type { LookModel } from './models/LookModel';
import { loadLookModel, releaseLookModels } from './models/loadLookModel';
import { closeStudio } from './models/Studio';
import { drawingsSummary, failedShot, modelSummary } from './summaries';

/** Time in ms for which models stay in memory. The agent often looks several times in a row. */
const KEPT_MS = 240_000;

let release: ReturnType<typeof setTimeout> | undefined;

/** Draws the requested shots. Never rejects; errors are part of the result. */
export async function lookAtModel(request: LookRequest): Promise<LookResult> {
  clearTimeout(release);
  try {
    return await look(request);
  } catch (error) {
    return { id: request.id, ok: false, error: coreErrorMessage(error) };
  } finally {
    clearTimeout(release);
    release = setTimeout(releaseAll, KEPT_MS);
  }
}

function releaseAll(): void {
  releaseLookModels();
  releaseDrawingSet();
  closeStudio();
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

async function look(request: LookRequest): Promise<LookResult> {
  const { id, path, refresh, shots } = request;
  const wantsDrawings = shots.some(({ view }) => view === 'drawing');
  const wantsModel = shots.some(({ view }) => view !== 'drawing');
  let model: Subject<LookModel> = { failure: '' };
  if (wantsModel && pathExtension(path) === 'pdf') {
    model = { failure: 'A PDF has no 3D model: look at its pages with view "drawing".' };
  } else if (wantsModel) model = await load(() => loadLookModel(path, refresh));
  const drawings: Subject<DrawingSet> = wantsDrawings
    ? await load(() => loadDrawingSet(path, refresh))
    : { failure: '' };
  if ('failure' in model && 'failure' in drawings) {
    const reasons = [model.failure, drawings.failure].filter((reason) => reason !== '');
    return { id, ok: false, error: reasons.join(' ') || 'Nothing to draw.' };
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
