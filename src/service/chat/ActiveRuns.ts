import { randomUUID } from 'node:crypto';
import { diskReason } from '../../node/reasonOf';
import type { Owner } from '../../shared/lifecycle';
import { lastingCommands } from '../../shared/plainRequests';
import type { RunStartFrame } from '../../shared/protocol/frames';
import { LOCAL_EFFORT } from '../agent/model';
import { onServiceError, ServiceFailure } from '../failure';
import { ActiveRun, RunEnded, type RunSurroundings } from './ActiveRun';
import type { Client } from './Clients';
import { chatNameFor } from './chatName';
import type { ReplyFrame } from './clientFrame';

/** Does the work of a run. The run is completed when the returned promise resolves. */
export type Worker = (run: ActiveRun, request: RunStartFrame) => Promise<void>;

/** Manages the runs in progress. Each chat has at most one. */
export class ActiveRuns {
  readonly #runs = new Map<string, ActiveRun>();
  /** Runs whose agent still works, perhaps after their end, with a promise that resolves when it is done. */
  readonly #atWork = new Map<ActiveRun, Promise<void>>();

  constructor(
    readonly around: RunSurroundings,
    readonly work: Worker,
    owner: Owner,
  ) {
    owner.own(
      around.clients.changed.on(() => {
        for (const run of this.#all()) run.watchMachine();
      }),
    );
    owner.own(() => {
      for (const run of this.#atWork.keys()) run.close();
    });
    around.runs.cutOffLeftovers();
  }

  in(chatId: string): ActiveRun | null {
    const run = this.#runs.get(chatId);
    return run && !run.over ? run : null;
  }

  cancel(which: (run: ActiveRun) => boolean): void {
    for (const run of this.#all().filter(which)) run.cancel();
  }

  /** Accepts the result of a call that was running when its run was stopped. */
  receiveAfterStop(client: Client, frame: ReplyFrame): boolean {
    return [...this.#atWork.keys()].some((run) => run.receiveAfterStop(client, frame));
  }

  /**
   * Begins a run with a message. The page sends the message again if it doesn't know whether it has arrived, and
   * gets the events of the run that it has begun.
   */
  start(client: Client, request: RunStartFrame): void {
    const { chatId, userId, machineId } = client;
    const { client_run_id, last_run_id, message } = request;
    const { runs } = this.around;
    const known = runs.eventsOfMessage(chatId, client_run_id);
    if (known.length > 0) {
      for (const frame of known) client.send(frame);
      return;
    }
    if (last_run_id !== undefined && runs.hasLater(chatId, last_run_id)) {
      throw new ServiceFailure(
        409,
        'chat_has_gone_on',
        'The message was not sent, because the chat has gone on since. Send it if it is still needed.',
      );
    }
    if (this.in(chatId)) {
      throw new ServiceFailure(
        409,
        'run_already_active',
        'A run is already active in this chat. Wait for it to finish or stop it first.',
      );
    }
    const beginning = {
      id: randomUUID(),
      chat_id: chatId,
      client_run_id,
      model: this.around.model,
      reasoning_effort: request.reasoning_effort ?? LOCAL_EFFORT,
      started_at: this.around.chats.nextTime(chatId),
    };
    const run = new ActiveRun(beginning, client, this.around);
    const stored = this.around.chats.addMessage({
      chat_id: chatId,
      user_id: userId,
      role: 'user',
      content: message,
      attachments: request.attachments.map((attachment) => ({ ...attachment, machine_id: machineId })),
      run_id: run.id,
    });
    // Most commands of the message stay active, even after the chat is reopened.
    this.around.chats.change(chatId, { commands: lastingCommands(request.commands) });
    const { model, reasoning_effort, started_at } = beginning;
    run.emit({
      type: 'run.started',
      client_run_id,
      user_message_id: stored.id,
      model,
      reasoning_effort,
      started_at,
      message: stored,
    });
    const named = this.around.chats.nameOnce(chatId, chatNameFor(stored));
    if (named) this.around.clients.sendChatUpdate(named);
    // Added last, so that the chat doesn't stay busy if the start fails, for example because the disk is
    // full.
    this.#runs.set(chatId, run);
    const earlier = [...this.#atWork].filter(([other]) => other.chatId === chatId).map(([, work]) => work);
    this.#atWork.set(run, this.#carryOut(run, request, earlier));
  }

  async #carryOut(run: ActiveRun, request: RunStartFrame, earlier: readonly Promise<void>[]): Promise<void> {
    // The agent of a stopped run first stores what its last command has done, which the next run must know.
    await Promise.all(earlier);
    try {
      await this.work(run, request);
      run.complete();
    } catch (error) {
      if (error instanceof RunEnded) return;
      onServiceError.emit(error);
      console.error('[service] a run failed:', error);
      const message = diskReason(error) ?? 'An unexpected error occurred in the local agent.';
      run.fail({ code: 'internal_error', message });
    } finally {
      this.#atWork.delete(run);
      if (this.#runs.get(run.chatId) === run) this.#runs.delete(run.chatId);
    }
  }

  #all(): readonly ActiveRun[] {
    return [...this.#runs.values()].filter((run) => !run.over);
  }
}
