import type { AgentQuestion, CostLine, SafetyCheck } from '../../../shared/protocol/frames';
import type { RunError, RunStatus, RunUsage } from '../../../shared/protocol/rest';
import type { ToolKind } from '../../../shared/records/tools';

/**
 * A run of the agent as the page knows it. Runs, lists of steps and steps are never modified: views compare
 * them by identity, and caches use the lists as keys.
 */
export interface AgentRun {
  readonly id: string;
  readonly chat_id: string;
  readonly status: RunStatus;
  /** Empty until it is known. */
  readonly model: string;
  readonly reasoning_effort: string;
  readonly started_at: string;
  readonly finished_at: string | null;
  readonly duration_ms: number | null;
  /** Steps in the order in which they are shown. */
  readonly steps: readonly RunStep[];
  /** Reasoning that the main agent is streaming. */
  readonly reasoning_draft: string;
  /** Streamed text of the answer that isn't a step yet. */
  readonly message_draft: string;
  readonly usage: RunUsage | null;
  readonly cost_usd: number | null;
  readonly cost_lines?: readonly CostLine[];
  /** The part of the cost that the project's total already includes. */
  readonly cost_booked_usd?: number;
  readonly langfuse_trace_id: string | null;
  /** False if the agent only answered that it doesn't understand the message. */
  readonly understood?: boolean;
  readonly error: RunError | null;
  /** The highest `seq` that was applied. */
  readonly last_seq: number;
  /** Whether the agent is controlling the desktop. */
  readonly computer_active: boolean;
  /** Whether the user has stopped the run. It continues until the service reports its end. */
  readonly stopping?: boolean;
  /** Another user who has stopped the run. */
  readonly stopped_by?: string;
  /** Whether the agent waits for another user, or for this user on another computer. */
  readonly waits_elsewhere?: boolean;
  /** Installation that the agent works on. Missing until an event names it. */
  readonly machine_id?: string;
  readonly client_run_id?: string;
  readonly assistant_message_id?: string;
  readonly openai_response_id?: string;
  readonly resume_error?: string | null;
  readonly paused_ms?: number;
  /** Time in ms since 1970. */
  readonly paused_since?: number | null;
  /** Whether the service has earlier events of the run. */
  readonly history_has_more?: boolean;
  /** Number of the earliest event that was loaded. Missing if none were requested yet. */
  readonly history_oldest_seq?: number | null;
  readonly history_loading?: boolean;
}

interface StepBase<Type extends string> {
  readonly type: Type;
  /** Unique among the steps of the same type. */
  readonly id: string;
  readonly seq?: number;
  readonly subagent_id?: string;
}

export interface ReasoningStep extends StepBase<'reasoning'> {
  readonly text: string;
  readonly streaming: boolean;
}

export interface NarrationStep extends StepBase<'narration'> {
  readonly text: string;
}

export interface ScreenPointer {
  readonly type: string;
  readonly x: number;
  readonly y: number;
  readonly path?: readonly { readonly x: number; readonly y: number }[];
}

export interface PictureSize {
  readonly width: number;
  readonly height: number;
}

export interface ToolStep extends StepBase<'tool'> {
  readonly kind: string;
  readonly label: string;
  readonly detail: string | null;
  readonly status: 'running' | 'ok' | 'error' | 'cancelled';
  readonly summary?: string;
  readonly exec_kind?: ToolKind;
  readonly exec_name?: string;
  readonly actions?: readonly string[];
  readonly pointer?: ScreenPointer;
  readonly image_path?: string;
  readonly image_paths?: readonly string[];
  /** An object URL or a data URL. */
  readonly screenshot?: string;
  readonly screenshot_size?: PictureSize;
  readonly shots?: readonly { readonly url: string; readonly width?: number; readonly height?: number }[];
}

export interface SubagentStep extends StepBase<'subagent'> {
  readonly title: string;
  /** `running`, `completed`, `cancelled` or another status from the service. */
  readonly status: string;
  readonly progress: readonly string[];
  readonly folder?: string;
  readonly from_run_id?: string;
  /** Time in ms since 1970, by the clock of the service. */
  readonly started_at: number;
  readonly finished_at?: number;
  readonly summary?: string;
}

export interface PeerMessageStep extends StepBase<'peer_message'> {
  readonly from_subagent_id?: string;
  readonly from_title?: string;
  readonly text: string;
  readonly delivered: boolean;
}

export interface ApprovalStep extends StepBase<'approval'> {
  /** `local` for a request from the core on this computer. */
  readonly source: 'backend' | 'local';
  readonly kind: string;
  readonly detail: string;
  /** What a command does, in the agent's words. */
  readonly purpose?: string;
  readonly resolved?: boolean;
  readonly auto?: boolean;
}

export interface SafetyCheckStep extends StepBase<'safety_check'> {
  readonly checks: readonly SafetyCheck[];
  readonly resolved?: boolean;
}

export interface QuestionStep extends StepBase<'question'> {
  readonly question: string;
  readonly options: readonly string[] | null;
  readonly questions: readonly AgentQuestion[];
  /** The answers, joined by line breaks. */
  readonly answer?: string;
  readonly answers?: readonly string[] | null;
  readonly selections?: readonly (readonly string[] | null)[] | null;
  /** Time in ms since 1970, by the clock of the service. */
  readonly askedAt?: number;
  readonly windowMs?: number;
  readonly held?: boolean;
  readonly timedOut?: boolean;
}

export type RunStep =
  | ReasoningStep
  | NarrationStep
  | ToolStep
  | SubagentStep
  | PeerMessageStep
  | ApprovalStep
  | SafetyCheckStep
  | QuestionStep;

export type GateStep = ApprovalStep | SafetyCheckStep | QuestionStep;
