import type { PlanDocument } from '../../shared/cad/plan';
import { piecesOf } from './draw/pieces';
import { runInSlices } from './runInSlices';
import { planSceneSteps } from './scene/buildPlanScene';

/** Builds the initially shown story in advance, which takes a second for a large plan. */
export const getPlanReady = (document: PlanDocument, signal: AbortSignal): Promise<void> =>
  runInSlices(readySteps(document), signal);

function* readySteps(document: PlanDocument): Generator<void, void> {
  const { drawables } = yield* planSceneSteps(document, document.activeStory);
  for (const drawable of drawables) {
    piecesOf([drawable]);
    yield;
  }
}
