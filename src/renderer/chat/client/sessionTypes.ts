import type {
  AttachmentKind,
  ChatMessage,
  ElementsAttachment,
  ExcerptAttachment,
  RunStartFrame,
  ToolSwitches,
} from '../../../shared/protocol/frames';
import type { PickedFile } from '../../../shared/records/files';
import type { ChatWorkspace, LocalApprovalRequest, ProjectListingEntry } from '../../../shared/records/tools';
import type { AgentRun } from './runTypes';

export type ChatSocketStatus = 'idle' | 'connecting' | 'reconnecting' | 'open' | 'rejected' | 'closed';

export interface ChatSocketInfo {
  readonly code?: number;
  readonly reason?: string;
}

export interface ComposerAttachment {
  readonly id: string;
  readonly name: string;
  readonly local_path: string;
  readonly kind: AttachmentKind;
  readonly size: number | null;
  readonly mime: string | null;
  readonly ext: string;
  readonly status: 'pending' | 'uploading' | 'ready' | 'error';
  /** Object URL of an image's preview. */
  readonly preview?: string;
  readonly error?: string;
  readonly file_id?: string;
  readonly entries?: readonly ProjectListingEntry[];
  readonly elements?: ElementsAttachment;
  readonly excerpt?: ExcerptAttachment;
}

/** A message that the user has sent, until the service reports its run. */
export interface QueuedMessage {
  /** The `client_run_id` with which the message is sent. */
  readonly id: string;
  readonly message: string;
  readonly attachments: readonly ComposerAttachment[];
  readonly commands: readonly string[];
  readonly tools: ToolSwitches;
  /** Whether this message is sent next, even if the active run is stopped. */
  readonly steer?: boolean;
  /** Whether the message waits until the user sends it again, for example after its run was stopped or it was refused. */
  readonly isHeld?: boolean;
  /** Id of the latest run that the user had seen. If the chat has gone on since, the message is not sent. */
  readonly lastRunId?: string;
  /**
   * Set while the message is on its way to the service, with the time in ms since 1970 at which it was first sent.
   * It is then shown in the chat instead of the queue.
   */
  readonly sent?: { readonly frame: RunStartFrame; readonly at: number };
}

/** What the user is preparing in the composer. */
export type ComposerContent = Pick<ChatSession, 'draft' | 'attachments' | 'commands' | 'tools'>;

export interface OutputFile {
  readonly path: string;
  readonly name: string;
}

export interface ChatSession {
  readonly chatId: string;
  readonly projectId: string | null;
  readonly messages: readonly ChatMessage[];
  readonly messagesLoaded: boolean;
  readonly loading: boolean;
  /** User-facing message about the last failure to load the history. */
  readonly error: string | null;
  readonly runs: Readonly<Record<string, AgentRun>>;
  /** Run ids ordered by their start, earliest first. */
  readonly runOrder: readonly string[];
  readonly activeRunId: string | null;
  /** The `client_run_id` of the message that is on its way to the service. */
  readonly pendingClientRunId: string | null;
  readonly socketStatus: ChatSocketStatus;
  readonly socketInfo: ChatSocketInfo | null;
  readonly draft: string;
  readonly attachments: readonly ComposerAttachment[];
  readonly tools: ToolSwitches;
  readonly commands: readonly string[];
  readonly sending: boolean;
  readonly queue: readonly QueuedMessage[];
  readonly workspace: ChatWorkspace | null;
  /** Id of the interrupted run whose banner the user has closed. */
  readonly cutOffClosedRun: string | null;
}

export interface SendOptions {
  readonly message?: string;
  readonly attachments?: readonly ComposerAttachment[];
  readonly commands?: readonly string[];
  readonly tools?: ToolSwitches;
}

/** The chat session store, with the actions for views and other stores. */
export interface ChatSessions {
  readonly sessions: Readonly<Record<string, ChatSession>>;

  openChat(chatId: string, projectId: string | null): Promise<void>;
  /** Marks the chat as no longer shown. It is disconnected after a while, as soon as nothing is going on. */
  leaveChat(chatId: string): void;
  /**
   * Closes the connection of a chat, but stops no run, which a colleague may have started. The page keeps the
   * session.
   */
  closeChat(chatId: string): void;
  /** Closes and removes all chats, because the user signs out. */
  closeAll(): void;
  ensureWorkspace(chatId: string): Promise<ChatWorkspace | null>;
  reloadHistory(chatId: string): Promise<void>;
  loadEarlier(chatId: string, runId: string): Promise<void>;
  reconnectChat(chatId: string): void;
  reconnectAll(): void;
  /** Shows what was not sent in a window that has just been closed. */
  adoptUnsent(): void;
  /** Closes a project that the user has lost access to. */
  checkAccess(projectId: string): Promise<void>;
  flushFrames(): void;
  activeRun(chatId: string): AgentRun | null;

  setDraft(chatId: string, text: string): void;
  setTools(chatId: string, tools: Partial<ToolSwitches>): void;
  setCommands(chatId: string, commands: readonly string[]): void;
  addAttachments(chatId: string, files: readonly PickedFile[]): Promise<void>;
  /** Returns how many of these elements the message contains now. There is a limit for each model. */
  addElementsAttachment(chatId: string, elements: ElementsAttachment): number;
  addExcerptAttachment(chatId: string, path: string, excerpt: ExcerptAttachment): boolean;
  appendToComposer(
    chatId: string,
    content: { readonly text: string; readonly attachments: readonly ComposerAttachment[] },
  ): boolean;
  removeAttachment(chatId: string, attachmentId: string): void;
  /** Updates the files of all unsent messages after a file or folder was moved. */
  followMovedFiles(from: string, to: string): void;
  setAnnotationNote(chatId: string, attachmentId: string, note: string): void;

  sendMessage(chatId: string, options?: SendOptions): Promise<void>;
  removeQueued(chatId: string, queuedId: string): void;
  editQueued(chatId: string, queuedId: string): void;
  steerQueued(chatId: string, queuedId: string): void;
  cancelRun(chatId: string): void;
  /** Stops the runs of the signed-in user, but not those that another computer works on. */
  cancelOwnRuns(): void;
  continueRun(chatId: string): Promise<void>;
  closeCutOff(chatId: string, runId: string): void;

  respondApproval(
    chatId: string,
    runId: string,
    callId: string,
    approved: boolean,
    source: 'backend' | 'local',
    options?: { readonly auto?: boolean },
  ): void;
  approvePendingApprovals(): void;
  /** Shows a request of the core for the user's consent. Returns false if no chat here has its run. */
  showLocalApproval(request: LocalApprovalRequest): boolean;
  /** Closes a request that the core has decided itself. Returns false if no chat here shows it. */
  settleLocalApproval(id: string, approved: boolean): boolean;
  respondSafetyCheck(chatId: string, runId: string, callId: string, approved: boolean): void;
  answerQuestion(
    chatId: string,
    runId: string,
    callId: string,
    answers: string | readonly string[],
    selections?: readonly (readonly string[] | null)[],
  ): void;
  holdQuestion(chatId: string, runId: string, callId: string): void;
  /** Shows an answer that was given in another window. The id contains the user, the run and the call. */
  takeAnswer(id: string, answer: unknown): void;

  setChatModel(chatId: string, model: string, reasoningEffort: string): Promise<void>;
  setChatCommands(chatId: string, commands: readonly string[]): Promise<void>;
}
