import type { PlanDocument } from '../../shared/cad/plan';
import { piecesOf } from './draw/pieces';
import { planSceneSteps } from './scene/buildPlanScene';

const TURN_MS = 12;
/** What is made ready to be drawn between two looks at the clock. */
const STEP = 500;

/** Builds the story that a plan opens with in turns with the page, which would stand still for a second else. */
export async function getPlanReady(document: PlanDocument, signal: AbortSignal): Promise<void> {
  const steps = (function* () {
    const { drawables } = yield* planSceneSteps(document, document.activeStory);
    for (let from = 0; from < drawables.length; from += STEP) {
      piecesOf(drawables.slice(from, from + STEP));
      yield;
    }
  })();
  let began = performance.now();
  while (!steps.next().done) {
    if (performance.now() - began < TURN_MS) continue;
    await new Promise((next) => setTimeout(next));
    signal.throwIfAborted();
    began = performance.now();
  }
}
