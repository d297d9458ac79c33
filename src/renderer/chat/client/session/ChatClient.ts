import type { StoreApi } from 'zustand/vanilla';
import { Notice } from '../../../../shared/lifecycle';
import type { ServiceFrame } from '../../../../shared/protocol/frames';
import type { ChatSocket } from '../ChatSocket';
import type { Environment } from '../environment';
import { isOwnRun } from '../runs/ownRuns';
import type { AgentRun } from '../runTypes';
import type { ChatSession, ChatSessions } from '../sessionTypes';
import { GivenAnswers } from './agent/GivenAnswers';
import { FrameBatches } from './events/FrameBatches';
import { withRun } from './sessionRecords';

/**
 * The state that the parts of the chat session store share: the store itself, and what the page keeps in
 * addition.
 */
export class ChatClient {
  /** Identifies the current sign-in. What began in an earlier one must not affect the chats of the next user. */
  signIn = Symbol('sign-in');
  readonly sockets = new Map<string, ChatSocket>();
  readonly batches: FrameBatches;
  /** Runs whose beginning was already searched for in the history, which is done only once. */
  readonly searchedRuns = new Set<string>();
  /** Chats that no view shows. */
  readonly hiddenChats = new Set<string>();
  readonly opening = new Map<string, Promise<void>>();
  /** Identifies the latest load of each chat's history. */
  readonly loads = new Map<string, symbol>();
  /** Chats whose history is not completely loaded. */
  readonly incomplete = new Set<string>();
  /** For each chat, the first attempt to load what happened before its connection. */
  readonly catchingUp = new Map<string, Promise<void>>();
  /** The agent's tool calls that this page has taken over, and whose results it sends. */
  readonly takenCalls = new Set<string>();
  /** The requests that were answered in this page. */
  readonly answeredCalls = new Set<string>();
  readonly answers = new GivenAnswers(() => this.environment.userId());
  /**
   * Emitted with the latest run, if any, when a chat can take the next message: after the end of a run, and after a
   * connection to a chat without an active run.
   */
  readonly idle = new Notice<[chatId: string, latest: AgentRun | undefined]>();

  constructor(
    readonly environment: Environment,
    private readonly store: Pick<StoreApi<ChatSessions>, 'getState' | 'setState'>,
    applyFrames: (client: ChatClient, chatId: string, frames: readonly ServiceFrame[]) => void,
  ) {
    this.batches = new FrameBatches(environment.page, (chatId, frames) => applyFrames(this, chatId, frames));
  }

  get actions(): ChatSessions {
    return this.store.getState();
  }

  /** Empty until the app info has loaded. */
  get machineId(): string {
    return this.environment.appInfo().info?.machine_id ?? '';
  }

  /** Returns whether the signed-in user began a run, or undefined as long as this is unknown. */
  isOwnRun(chatId: string, runId: string): boolean | undefined {
    return isOwnRun(this.latest(chatId)?.messages ?? [], runId, this.environment.userId());
  }

  /** Removes everything of the user who signs out. What was not sent is on disk, and is restored later. */
  forgetUser(): void {
    this.signIn = Symbol('sign-in');
    this.store.setState({ sessions: {} });
  }

  sessions(): readonly ChatSession[] {
    return Object.values(this.store.getState().sessions);
  }

  session(chatId: string): ChatSession | undefined {
    return this.store.getState().sessions[chatId];
  }

  /** Returns the session after applying every frame that has arrived. */
  latest(chatId: string): ChatSession | undefined {
    this.batches.flush();
    return this.session(chatId);
  }

  write(session: ChatSession): void {
    this.store.setState(({ sessions }) => ({ sessions: { ...sessions, [session.chatId]: session } }));
  }

  /** Changes a session. Does nothing if the chat has none. */
  change(chatId: string, change: (session: ChatSession) => Partial<ChatSession>): void {
    const session = this.session(chatId);
    if (session) this.write({ ...session, ...change(session) });
  }

  changeRun(chatId: string, runId: string, change: (run: AgentRun) => AgentRun): void {
    const session = this.session(chatId);
    const run = session?.runs[runId];
    if (session && run) this.write(withRun(session, change(run)));
  }
}

/** Logs a failure that needs no other handling. */
export function reportFailure(error: unknown): void {
  console.error('[chat]', error);
}
