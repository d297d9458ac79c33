import type { ClientFrame } from '../../../../../shared/protocol/frames';
import { answerQuestionStep, isOpenGate, resolveGate } from '../../runs/gates';
import type { AgentRun, GateStep } from '../../runTypes';

/**
 * The texts for a question. For other requests, whether the user agreed, or `auto` if the approval mode did.
 */
type Answer = readonly string[] | boolean | 'auto';

/**
 * The user's answers to the agent's requests, kept in the core. The service doesn't report which requests
 * were approved, and reports answers from other windows too late. Without this, the user would be asked again
 * after a reload or a restart, and in every other window.
 */
export class GivenAnswers {
  readonly #answers = new Map<string, unknown>();
  #loading: Promise<void> | undefined;

  /** @param userId returns the signed-in user, who must not get the answers of another user */
  constructor(private readonly userId: () => string | null) {}

  /**
   * Loads the answers that were given before this page was opened. Never rejects, since the chats also work
   * without them.
   */
  load(): Promise<void> {
    this.#loading ??= dolva.answers.all().then(
      (kept) => {
        for (const [id, answer] of Object.entries(kept)) {
          if (!this.#answers.has(id)) this.#answers.set(id, answer);
        }
      },
      (error: unknown) => {
        this.#loading = undefined;
        console.error('The given answers could not be read', error);
      },
    );
    return this.#loading;
  }

  remember(runId: string, callId: string, answer: Answer): void {
    if (Array.isArray(answer) && answer.length === 0) return;
    const id = this.#idOf(runId, callId);
    this.take(id, answer);
    dolva.answers.keep(id, answer);
    dolva.window.tellOthers({ kind: 'answer', id, answer });
  }

  /** Stores an answer that was given in another window. */
  take(id: string, answer: unknown): void {
    this.#answers.set(id, answer);
  }

  /** Applies the stored answers to the open requests of a run. */
  restoreIn(run: AgentRun): AgentRun {
    return run.steps
      .filter(isOpenGate)
      .reduce((next, step) => withAnswer(next, step, this.#answers.get(this.#idOf(run.id, step.id))), run);
  }

  #idOf(runId: string, callId: string): string {
    return `${this.userId()} ${runId}:${callId}`;
  }
}

function withAnswer(run: AgentRun, { type, id }: GateStep, answer: unknown): AgentRun {
  if (type === 'question') return Array.isArray(answer) ? answerQuestionStep(run, id, answer) : run;
  if (typeof answer !== 'boolean' && answer !== 'auto') return run;
  return resolveGate(run, type, id, answer !== false, answer === 'auto');
}

/**
 * Returns the frame that reports an answer to the service, or null for an open request and for one from the
 * core.
 */
export function answerFrame(step: GateStep): ClientFrame | null {
  const call_id = step.id;
  switch (step.type) {
    case 'approval':
      if (step.source === 'local' || step.resolved === undefined) return null;
      return { type: 'approval.response', call_id, approved: step.resolved };
    case 'safety_check':
      if (step.resolved === undefined) return null;
      return { type: 'computer.safety_check_response', call_id, approved: step.resolved };
    case 'question': {
      const { answers, selections } = step;
      if (!answers) return null;
      return {
        type: 'user.answer',
        call_id,
        answer: answers[0] ?? '',
        answers,
        ...(selections && { selections }),
      };
    }
  }
}
