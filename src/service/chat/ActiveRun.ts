import type { RunEvent, RunFrame } from '../../shared/protocol/frames';
import type { RunError, RunStatus, RunUsage } from '../../shared/protocol/rest';
import { costOf } from '../agent/model';
import type { Chats } from '../storage/Chats';
import { NO_USAGE, type RunBeginning, type Runs, sumOf } from '../storage/Runs';
import type { ChatPlace, Client, Clients } from './Clients';
import type { ReplyFrame } from './clientFrame';
import { Inbox } from './Inbox';
import { RunClock } from './RunClock';

/** Events that need a reply, each with the type of frame that answers it. */
const ANSWERED_BY = {
  'tool.exec_request': 'tool.exec_result',
  'approval.request': 'approval.response',
  'computer.safety_check': 'computer.safety_check_response',
  'user.question': 'user.answer',
} as const;

type StoredFrame = RunFrame & { readonly seq: number };
type CallFrame = Extract<StoredFrame, { readonly type: keyof typeof ANSWERED_BY }>;

/** Thrown in code that still works for a run after its end. */
export class RunEnded extends Error {
  override readonly name = 'RunEnded';
}

type ToolResult = Extract<ReplyFrame, { readonly type: 'tool.exec_result' }>;

/** Time in ms that a stopped command may take to end and to return what it has printed. */
const RESULT_AFTER_STOP_MS = 3000;

export interface RunSurroundings {
  readonly chats: Chats;
  readonly runs: Runs;
  readonly clients: Clients;
  /** Name of the model or agent that is stored with runs. */
  readonly model: string;
  /** Time in ms for which the machine that a run needs may be disconnected before the run fails. */
  readonly absenceLimitMs: number;
}

/**
 * A run in progress. Stores and sends its events and receives the replies of its client. Clients may
 * disconnect and return in the meantime.
 */
export class ActiveRun implements ChatPlace {
  readonly id: string;
  readonly chatId: string;
  readonly projectId: string;
  readonly userId: string;
  readonly #machineId: string;
  readonly #model: string;
  readonly #clock: RunClock;
  readonly #around: RunSurroundings;
  readonly #replies = new Inbox<ReplyFrame>();
  readonly #unanswered = new Map<string, CallFrame>();
  readonly #calls = new Set<string>();
  /** Ids of the tool calls that were running when the user stopped the run. */
  #interrupted: ReadonlySet<string> = new Set();
  readonly #lateResults = new Inbox<ToolResult>();
  readonly #ending = new AbortController();
  /** Whether the agent has understood the message. */
  understood = true;
  #usage = NO_USAGE;
  #seq = 0;
  #over = false;
  #absence: NodeJS.Timeout | undefined;

  constructor(beginning: RunBeginning, client: Client, around: RunSurroundings) {
    this.id = beginning.id;
    this.chatId = client.chatId;
    this.projectId = client.projectId;
    this.userId = client.userId;
    this.#machineId = client.machineId;
    this.#model = beginning.model;
    this.#clock = new RunClock();
    this.#around = around;
    around.runs.begin(beginning);
  }

  get over(): boolean {
    return this.#over;
  }

  /**
   * Aborts with `RunEnded` when the run ends, to stop work outside of this process. Listeners can still emit
   * events with unfinished results.
   */
  get signal(): AbortSignal {
    return this.#ending.signal;
  }

  /**
   * Stores an event and sends it to all clients that have the chat open. Does nothing after the end of the
   * run.
   */
  emit(event: RunEvent): void {
    if (this.#over) return;
    const end = endOf(event);
    // The last events of the listeners must come before the end.
    if (end) this.#ending.abort(new RunEnded());
    const frame: StoredFrame = {
      ...(event.type in ANSWERED_BY || event.type === 'run.started' ? { machine_id: this.#machineId } : {}),
      ...event,
      run_id: this.id,
      seq: ++this.#seq,
      created_at: new Date().toISOString(),
    };
    this.#clock.follow(frame);
    if (end) {
      this.#around.runs.finish(this.id, end.status, this.#clock.durationMs, end.error, this.#usage);
      this.leave();
    }
    this.#around.runs.addEvent(frame, this.#beginsCall(frame));
    if (isCall(frame)) {
      this.#unanswered.set(frame.call_id, frame);
      this.#followCalls();
    }
    this.#around.clients.sendRunFrame(this, frame);
  }

  /** Stores the assistant's message, which is the answer of the run. */
  addAnswer(content: string): void {
    if (this.#over) return;
    const { id } = this.#around.chats.addMessage({
      chat_id: this.chatId,
      user_id: null,
      role: 'assistant',
      content,
      attachments: [],
      run_id: this.id,
    });
    this.emit({ type: 'message.completed', message_id: id, content });
  }

  /** Adds tokens that the language model has used to the run's total. */
  addUsage(usage: RunUsage): void {
    this.#usage = sumOf(this.#usage, usage);
    this.emit({ type: 'run.metrics', usage: this.#usage });
  }

  complete(): void {
    const usage = this.#usage;
    const duration_ms = this.#clock.durationMs;
    this.emit({
      type: 'run.completed',
      usage,
      cost_usd: costOf(this.#model),
      duration_ms,
      langfuse_trace_id: null,
      ...(!this.understood && { understood: false }),
    });
  }

  fail(error: RunError): void {
    this.#end({ type: 'run.failed', error, duration_ms: this.#clock.durationMs });
  }

  /** @param userId the user who stops the run, if known */
  cancel(userId = this.userId): void {
    const running = [...this.#unanswered.values()].filter(({ type }) => type === 'tool.exec_request');
    this.#interrupted = new Set(running.map(({ call_id }) => call_id));
    this.#end({ type: 'run.cancelled', ...(userId !== this.userId && { stopped_by: userId }) });
  }

  /**
   * Ends the run early. Never throws: if the end can't be stored, for example because the disk is full, the service
   * marks the run as cut off when it starts again.
   */
  #end(event: RunEvent): void {
    try {
      this.emit(event);
    } catch (reason) {
      console.error('[service] the end of a run could not be stored:', reason);
      this.leave();
      this.#around.clients.sendRunFrame(this, { ...event, run_id: this.id });
    }
  }

  /** Stops all work without an event. The service marks the run as cut off when it starts again. */
  leave(): void {
    this.#ending.abort(new RunEnded());
    this.#over = true;
    this.#unanswered.clear();
    clearTimeout(this.#absence);
    this.#replies.close(new RunEnded());
  }

  /** Stops all work like `leave`, and no longer waits for the results of interrupted calls. */
  close(): void {
    this.leave();
    this.#lateResults.close(new RunEnded());
  }

  /** Accepts a client's reply to a call. Returns false if this run isn't waiting for it. */
  receive(client: Client, frame: ReplyFrame): boolean {
    const call = this.#unanswered.get(frame.call_id);
    if (!call || !this.isActor(client)) return false;
    const isHold = frame.type === 'user.question_hold';
    if (!isHold && frame.type !== ANSWERED_BY[call.type]) return false;
    // Delivered before anything is stored. Otherwise, a full disk would leave the run waiting for a reply
    // that has arrived.
    this.#replies.put(frame);
    if (isHold) return true;
    this.settle(call.call_id);
    return true;
  }

  /** Accepts the result of a call that `cancel` has interrupted. Returns false if there is no such call. */
  receiveAfterStop(client: Client, frame: ReplyFrame): boolean {
    if (frame.type !== 'tool.exec_result' || !this.#interrupted.has(frame.call_id)) return false;
    if (!this.isActor(client)) return false;
    this.#lateResults.put(frame);
    return true;
  }

  /**
   * Returns the result of a call that `cancel` has interrupted, so that the agent knows what has been done.
   * Null if the machine doesn't send it soon, or if the run ended in another way.
   */
  async resultAfterStop(callId: string): Promise<ToolResult | null> {
    if (!this.#interrupted.has(callId)) return null;
    return this.#lateResults.nextWithin(
      RESULT_AFTER_STOP_MS,
      (frame): frame is ToolResult => frame.call_id === callId,
    );
  }

  /** Marks a call as answered, so that the run no longer waits for it. */
  settle(callId: string): void {
    this.#unanswered.delete(callId);
    this.#followCalls();
  }

  /** Replies of the client. Waiting for one rejects with `RunEnded` when the run is over. */
  get replies(): Pick<Inbox<ReplyFrame>, 'next' | 'nextWithin'> {
    return this.#replies;
  }

  async pause(ms: number): Promise<void> {
    await this.#replies.nextWithin(ms, (_): _ is never => false);
  }

  /** Starts or stops the timer that fails the run if the machine it needs stays disconnected. */
  readonly watchMachine = (): void => {
    const { clients, absenceLimitMs } = this.#around;
    if (this.#unanswered.size === 0 || clients.has((client) => this.isActor(client))) {
      clearTimeout(this.#absence);
      this.#absence = undefined;
      return;
    }
    this.#absence ??= setTimeout(() => {
      this.fail({
        code: 'connection_lost',
        message: 'The connection to the computer that runs this chat was lost.',
      });
    }, absenceLimitMs);
  };

  /**
   * Whether the client is the machine that the run works on. Other clients with the chat open can't reply in
   * its place.
   */
  isActor(client: Client): boolean {
    return (
      client.chatId === this.chatId && client.userId === this.userId && client.machineId === this.#machineId
    );
  }

  #followCalls(): void {
    if (this.#over) return;
    const asksUser = [...this.#unanswered.values()].some((call) => call.type !== 'tool.exec_request');
    this.#around.runs.setStatus(this.id, asksUser ? 'waiting_user' : 'running');
    this.watchMachine();
  }

  #beginsCall(frame: StoredFrame): boolean {
    if (frame.type !== 'tool.call' && frame.type !== 'tool.exec_request') return false;
    const known = this.#calls.has(frame.call_id);
    this.#calls.add(frame.call_id);
    return !known;
  }
}

function isCall(frame: StoredFrame): frame is CallFrame {
  return frame.type in ANSWERED_BY;
}

function endOf(event: RunEvent): { readonly status: RunStatus; readonly error: RunError | null } | null {
  if (event.type === 'run.completed') return { status: 'completed', error: null };
  if (event.type === 'run.cancelled') return { status: 'cancelled', error: null };
  if (event.type === 'run.failed') return { status: 'failed', error: event.error };
  return null;
}
