import type { StoreApi } from 'zustand/vanilla';
import { Notice } from '../../../../shared/lifecycle';
import type { ServiceFrame } from '../../../../shared/protocol/frames';
import type { ChatSocket } from '../ChatSocket';
import { GivenAnswers } from '../gateAnswers';
import type { Neighbours } from '../neighbours';
import type { AgentRun } from '../runTypes';
import type { ChatSession, ChatSessions, QueuedMessage } from '../sessionTypes';
import type { SentMessage } from './delivery';
import { FrameBatches } from './FrameBatches';
import { withRun } from './records';

/** What the parts of the chat session store share: its state, and what the page keeps beside it. */
export class ChatClient {
  readonly sockets = new Map<string, ChatSocket>();
  readonly batches: FrameBatches;
  /** What the user sent, by `client_run_id`, until the service has taken it. */
  readonly unconfirmed = new Map<string, SentMessage>();
  /** What of it went back into the composer, though it may still arrive. */
  readonly returned = new Map<string, QueuedMessage>();
  /** The waiting message of each chat that is being prepared, and stands nowhere else by then. */
  readonly leaving = new Map<string, QueuedMessage>();

  /** Chats whose queue came back from the disk, until the history tells whether its run has ended. */
  readonly restoredQueues = new Set<string>();

  /** Runs whose beginning was looked for in the history, which is done once. */
  readonly soughtRuns = new Set<string>();
  /** Chats that nobody looks at. */
  readonly left = new Set<string>();
  readonly opening = new Map<string, Promise<void>>();
  /** Each chat's latest load of its history. */
  readonly loads = new Map<string, symbol>();
  /** Chats of whose history not all could be had, or not yet. */
  readonly incomplete = new Set<string>();
  /** By chat, the first look at what happened before its connection. */
  readonly catchingUp = new Map<string, Promise<void>>();
  /** The agent's calls that this page carries out, or has, and whose results it delivers. */
  readonly takenCalls = new Set<string>();
  /** The requests that were answered in this page. */
  readonly answeredCalls = new Set<string>();
  readonly answers = new GivenAnswers();
  readonly runEnded = new Notice<[chatId: string, run: AgentRun]>();

  constructor(
    readonly around: Neighbours,
    private readonly store: Pick<StoreApi<ChatSessions>, 'getState' | 'setState'>,
    applyFrames: (client: ChatClient, chatId: string, frames: readonly ServiceFrame[]) => void,
  ) {
    this.batches = new FrameBatches(around.page, (chatId, frames) => applyFrames(this, chatId, frames));
  }

  get actions(): ChatSessions {
    return this.store.getState();
  }

  /** Empty while the app info is not loaded. */
  get machineId(): string {
    return this.around.appInfo().info?.machine_id ?? '';
  }

  sessions(): readonly ChatSession[] {
    return Object.values(this.store.getState().sessions);
  }

  session(chatId: string): ChatSession | undefined {
    return this.store.getState().sessions[chatId];
  }

  /** The session with every frame that has arrived. */
  latest(chatId: string): ChatSession | undefined {
    this.batches.flush();
    return this.session(chatId);
  }

  write(session: ChatSession): void {
    this.store.setState(({ sessions }) => ({ sessions: { ...sessions, [session.chatId]: session } }));
  }

  /** Changes a session; one that is missing stays so. */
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

/** For calls whose outcome changes nothing here. */
export function reportFailure(error: unknown): void {
  console.error('[chat]', error);
}
