import type { LookRequest, LookResult } from '../../shared/records/look';

let started = false;

/**
 * Answers the core's requests for pictures, one after the other, for the life of the page. What draws them loads
 * with the first request.
 */
export function startModelLookBridge(): void {
  if (started) return;
  started = true;
  let last = Promise.resolve();
  dolva.modelLook.onRequest((request) => {
    last = last.then(async () => dolva.modelLook.respond(await answer(request)));
  });
}

async function answer(request: LookRequest): Promise<LookResult> {
  try {
    const { lookAtModel } = await import('./lookAtModel');
    return await lookAtModel(request);
  } catch (error) {
    return { id: request.id, ok: false, error: error instanceof Error ? error.message : String(error) };
  }
}
