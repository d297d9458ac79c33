import type { Worker } from '../chat/ActiveRuns';
import type { Scenarios } from '../scenarios/Scenarios';
import { respond } from './abilities/ability';
import { abilities } from './abilities/all';
import { requestInWords } from './commands';
import { Turn, Unable } from './Turn';
import type { ModelSettings } from './thinking/modelSettings';
import { answerWithModel, type Memory } from './thinking/think';

export interface AgentOptions {
  readonly scenarios: Scenarios | null;
  /** Whether it writes at reading speed. */
  readonly pauses: boolean;
  /** The language model that thinks for it, if there is one. */
  readonly model: ModelSettings | null;
  readonly memory: Memory;
}

/** Without a language model the agent follows plain requests, and says so when it can't. */
export function agentWorker({ scenarios, pauses, model, memory }: AgentOptions): Worker {
  return async (run, request) => {
    if (await scenarios?.play(run, request.message)) return;
    if (model) return answerWithModel(run, request, model, memory);
    const turn = new Turn(run, request, pauses);
    const answer = await respond(abilities, requestInWords(request), turn).catch((error) => {
      if (error instanceof Unable) return error.message;
      throw error;
    });
    await turn.answer(answer);
  };
}
