import type { LookResult } from '../../shared/records/tools';

/** Pictures of models that the agent asked a page to draw. */
export interface ModelLookServices {
  /** An answer that nobody waits for is dropped. */
  answerModelLook(result: LookResult): void;
}

export function standInModelLook(): ModelLookServices {
  return { answerModelLook: () => {} };
}
