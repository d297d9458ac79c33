import type { Worker } from '../chat/ActiveRuns';
import type { Scenarios } from '../scenarios/Scenarios';
import { respond } from './abilities/ability';
import { abilities } from './abilities/all';
import { requestInWords } from './commands';
import { Turn, Unable } from './Turn';

export interface AgentOptions {
  readonly scenarios: Scenarios | null;
  /** Whether it writes at reading speed. */
  readonly pauses: boolean;
}

/** An agent without a language model: it follows plain requests and says so when it can't. */
export function agentWorker({ scenarios, pauses }: AgentOptions): Worker {
  return async (run, request) => {
    if (await scenarios?.play(run, request.message)) return;
    const turn = new Turn(run, request, pauses);
    const answer = await respond(abilities, requestInWords(request), turn).catch((error) => {
      if (error instanceof Unable) return error.message;
      throw error;
    });
    await turn.answer(answer);
  };
}
