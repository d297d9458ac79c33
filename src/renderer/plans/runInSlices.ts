const TURN_MS = 12;

/** Runs the steps in short slices, and lets the page handle events between them. */
export async function runInSlices<Result>(
  steps: Generator<void, Result>,
  signal: AbortSignal,
): Promise<Result> {
  let began = performance.now();
  for (let step = steps.next(); ; step = steps.next()) {
    if (step.done) return step.value;
    if (performance.now() - began < TURN_MS) continue;
    await new Promise((next) => setTimeout(next));
    signal.throwIfAborted();
    began = performance.now();
  }
}
