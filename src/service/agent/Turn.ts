import { randomUUID } from 'node:crypto';
import type { RunStartFrame } from '../../shared/protocol/frames';
import type { AgentFunction, ToolKind } from '../../shared/records/tools';
import type { ActiveRun } from '../chat/ActiveRun';
import type { ReplyFrame } from '../chat/clientFrame';
import { code } from './markdown';
import { LOOK_ONLY } from './model';
import {
  failureOutcome,
  functionOutcome,
  type Outcome,
  patchOutcome,
  type ShellAnswer,
  shellOutcome,
  type WrittenFile,
} from './outcomes';
import { Workplace } from './Workplace';

/** Ends a turn early. The message is the agent's whole answer. */
export class Unable extends Error {
  override readonly name = 'Unable';
}

interface CallOptions<Answer> {
  /** Purpose of the call, which completes the sentence "I couldn't …". */
  readonly purpose: string;
  /** The file, folder or text that a function works on, as shown to the user. */
  readonly detail?: string;
  /** Kind of step that is shown to the user, if not that of the call. */
  readonly shownAs?: string;
  /** Answer to return if the tool finds nothing to work on. Without it, that is a failure. */
  readonly otherwise?: Answer;
}

export interface PatchOperation {
  readonly type: 'create_file' | 'update_file';
  readonly path: string;
  readonly diff: string;
  /** Version of the file that the agent has seen. The patch fails if the file has changed since. */
  readonly version: string;
}

type Reply<Type extends ReplyFrame['type']> = Extract<ReplyFrame, { readonly type: Type }>;

/** Maximum number of characters. The app removes the middle of longer output. */
const OUTPUT_LIMIT = 4_000_000;
const QUESTION_WINDOW_S = 180;

/** The agent's means of responding to one message. */
export class Turn {
  readonly workplace: Workplace;
  /** Whether the user chose a mode in which nothing may be changed. */
  readonly looksOnly: boolean;
  readonly #run: ActiveRun;
  #approvals = 0;

  constructor(run: ActiveRun, request: RunStartFrame) {
    this.workplace = new Workplace(request);
    this.looksOnly = request.model === LOOK_ONLY;
    this.#run = run;
  }

  /** Records that the answer only says that the request isn't understood. */
  misunderstand(): void {
    this.#run.understood = false;
  }

  /** Number of requests for consent that the user has approved. */
  get approvals(): number {
    return this.#approvals;
  }

  /** Whether the user has stopped the run. */
  get isStopped(): boolean {
    return this.#run.signal.aborted;
  }

  pause(ms: number): Promise<void> {
    return this.#run.pause(ms);
  }

  /** Runs a command on the user's machine. */
  shell(command: string, timeoutMs: number, purpose: string): Promise<ShellAnswer> {
    const payload = {
      commands: [command],
      working_directory: this.workplace.folder,
      max_output_length: OUTPUT_LIMIT,
      timeout_ms: timeoutMs,
    };
    return this.#call('shell_call', payload, shellOutcome, { purpose });
  }

  /** Makes the app run one of its own tools. */
  use<Answer>(name: AgentFunction, args: object, options: CallOptions<Answer>): Promise<Answer> {
    return this.#call('function', { name, arguments: args }, functionOutcome<Answer>, options);
  }

  /** Creates or changes a text file. */
  patch(operation: PatchOperation, purpose: string): Promise<WrittenFile> {
    return this.#call('apply_patch_call', { operation }, patchOutcome, { purpose });
  }

  /** Asks the user for consent. The kind determines the text of the card. */
  async approve(kind: string, detail: string, purpose?: string): Promise<boolean> {
    const call_id = newCallId();
    this.#run.emit({ type: 'approval.request', call_id, kind, detail, purpose });
    const { approved } = await this.#replyTo(call_id, 'approval.response');
    if (approved) this.#approvals += 1;
    return approved;
  }

  /** Asks the user a question and returns the answer. Ends the turn if there is none. */
  async ask(question: string, options: readonly string[] | null = null): Promise<string> {
    const answer = await this.askWithin(question, options);
    if (answer === null) {
      throw new Unable('I got no answer, so I stopped. Write to me when you want to continue.');
    }
    if (answer === '') throw new Unable('The answer was empty, so I stopped.');
    return answer;
  }

  /** Asks the user a question, and returns null if no answer comes in time. */
  async askWithin(question: string, options: readonly string[] | null): Promise<string | null> {
    const call_id = newCallId();
    this.#run.emit({
      type: 'user.question',
      call_id,
      question,
      options,
      window_s: QUESTION_WINDOW_S,
      pauses_clock: true,
    });
    const first = await this.#run.replies.nextWithin(
      QUESTION_WINDOW_S * 1000,
      (frame): frame is Reply<'user.answer' | 'user.question_hold'> => frame.call_id === call_id,
    );
    if (!first) {
      this.#run.settle(call_id);
      this.#run.emit({ type: 'user.answered', call_id, timed_out: true });
      return null;
    }
    if (first.type === 'user.question_hold') this.#run.emit({ type: 'user.question_held', call_id });
    const reply = first.type === 'user.answer' ? first : await this.#replyTo(call_id, 'user.answer');
    const { answer, answers, selections } = reply;
    this.#run.emit({ type: 'user.answered', call_id, answer, answers, selections, timed_out: false });
    return answers.join(', ').trim();
  }

  /** Makes a call and returns its answer. A failure ends the turn and is explained to the user. */
  async #call<Answer>(
    kind: ToolKind,
    payload: Readonly<Record<string, unknown>>,
    read: (result: unknown) => Outcome<Answer>,
    options: CallOptions<Answer>,
  ): Promise<Answer> {
    const outcome = await this.perform(kind, payload, read, options);
    if ('failure' in outcome) throw new Unable(`I couldn’t ${options.purpose}: ${code(outcome.failure)}`);
    return outcome.answer;
  }

  /** Makes the app carry out a call. Returns the outcome, even if it is a failure. */
  async perform<Answer>(
    kind: ToolKind,
    payload: Readonly<Record<string, unknown>>,
    read: (result: unknown) => Outcome<Answer>,
    { detail, shownAs = kind, otherwise }: Omit<CallOptions<Answer>, 'purpose'> = {},
  ): Promise<Outcome<Answer>> {
    const call_id = newCallId();
    if (detail !== undefined) {
      this.#run.emit({ type: 'tool.call', call_id, kind: shownAs, label: String(payload.name), detail });
    }
    this.#run.emit({ type: 'tool.exec_request', call_id, kind, payload });
    const reply = await this.#replyTo(call_id, 'tool.exec_result').catch(async (end) => {
      const late = await this.#run.resultAfterStop(call_id);
      if (late) return late;
      throw end;
    });
    const outcome = reply.ok ? read(reply.result) : failureOutcome(reply.error, otherwise);
    const result =
      'failure' in outcome
        ? { ok: false, summary: outcome.failure }
        : { ok: true, summary: outcome.summary, ...outcome.pictures };
    this.#run.emit({ type: 'tool.result', call_id, ...result });
    return outcome;
  }

  #replyTo<Type extends ReplyFrame['type']>(callId: string, type: Type): Promise<Reply<Type>> {
    return this.#run.replies.next(
      (frame): frame is Reply<Type> => frame.call_id === callId && frame.type === type,
    );
  }
}

/** Returns a unique id. Ids must never be reused, because the app stores the results of calls by id. */
function newCallId(): string {
  return `call_${randomUUID()}`;
}
