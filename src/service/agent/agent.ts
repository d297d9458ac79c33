import type { Worker } from '../chat/ActiveRuns';
import { followPlainCommand, typedWords } from './plainCommands';
import { Turn, Unable } from './Turn';
import type { ModelSettings } from './thinking/modelSettings';
import { answerWithModel, type Memory } from './thinking/think';

export interface AgentOptions {
  /** Settings of the language model, or null if there is none. */
  readonly model: ModelSettings | null;
  readonly memory: Memory;
}

/** Creates the agent that answers messages. Without a language model, it only follows plain commands. */
export function agentWorker({ model, memory }: AgentOptions): Worker {
  return async (run, request) => {
    if (model) return answerWithModel(run, request, model, memory);
    const turn = new Turn(run, request);
    const answer = await followPlainCommand(typedWords(request), turn).catch((error) => {
      if (error instanceof Unable) return error.message;
      throw error;
    });
    run.addAnswer(answer);
  };
}
