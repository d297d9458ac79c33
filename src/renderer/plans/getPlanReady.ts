import type { PlanDocument } from '../../shared/cad/plan';
import { piecesOf } from './draw/pieces';
import { runInSlices } from './runInSlices';
import { planSceneSteps } from './scene/buildPlanScene';

/** Builds the story that a plan opens with, which takes a second for a large one. */
export const getPlanReady = (document: PlanDocument, signal: AbortSignal): Promise<void> =>
  runInSlices(readySteps(document), signal);

function* readySteps(document: PlanDocument): Generator<void, void> {
  const { drawables } = yield* planSceneSteps(document, document.activeStory);
  for (const drawable of drawables) {
    piecesOf([drawable]);
    yield;
  }
}
