import type { HandlersOf } from '../../handlers/handler';

/** Pictures of models that the agent asks a page to draw. */
export interface ModelLook {
  readonly handlers: HandlersOf<'modelLook'>;
}

/** Nobody asks for pictures yet, so nobody waits for one. */
export function createModelLook(): ModelLook {
  return { handlers: { MODEL_LOOK_RESPOND: () => {} } };
}
