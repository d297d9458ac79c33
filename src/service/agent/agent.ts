import type { Worker } from '../chat/ActiveRuns';
import { respond } from './abilities/ability';
import { abilities } from './abilities/all';
import { requestInWords } from './commands';
import { Turn, Unable } from './Turn';
import type { ModelSettings } from './thinking/modelSettings';
import { answerWithModel, type Memory } from './thinking/think';

export interface AgentOptions {
  /** Whether answers appear at reading speed. */
  readonly pauses: boolean;
  /** Settings of the language model, or null if there is none. */
  readonly model: ModelSettings | null;
  readonly memory: Memory;
}

/**
 * Creates the agent that answers messages. Without a language model, it follows simple requests and says when
 * it doesn't understand one.
 */
export function agentWorker({ pauses, model, memory }: AgentOptions): Worker {
  const chosenModels = new Map<string, string>();
  return async (run, request) => {
    if (model) return answerWithModel(run, request, model, memory);
    const turn = new Turn(run, request, pauses, chosenModels);
    const answer = await respond(abilities, requestInWords(request), turn).catch((error) => {
      if (error instanceof Unable) return error.message;
      throw error;
    });
    await turn.answer(answer);
  };
}
