import type { LookRequest, LookResult } from '../../shared/records/look';

let started = false;

/** Responds to the core's requests for images. The code that draws them is loaded with the first request. */
export function startModelLookBridge(): void {
  if (started) return;
  started = true;
  dolva.modelLook.onRequest(async (request) => dolva.modelLook.respond(await answer(request)));
}

async function answer(request: LookRequest): Promise<LookResult> {
  try {
    const { lookAtModel } = await import('./lookAtModel');
    return await lookAtModel(request);
  } catch (error) {
    return { id: request.id, ok: false, error: error instanceof Error ? error.message : String(error) };
  }
}
