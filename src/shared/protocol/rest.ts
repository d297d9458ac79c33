/** Records in the REST responses of the hosted service, limited to the fields that this app reads. */

export interface ServiceError {
  readonly error: { readonly code: string; readonly message: string };
}

export interface Listing<Item> {
  readonly items: readonly Item[];
}

export interface AuthUser {
  readonly id: string;
  readonly email: string;
  readonly full_name: string | null;
  readonly avatar_url: string | null;
}

export interface Profile {
  readonly user: AuthUser;
  readonly profile_complete: boolean;
}

export interface MachineRegistration {
  readonly machine_id: string;
  readonly hostname: string;
  readonly platform: string;
  readonly arch: string;
  readonly app_version: string;
}

export interface AgentModel {
  readonly id: string;
  readonly label: string;
  readonly default?: boolean;
  readonly reasoning_efforts: readonly string[];
}

export interface AgentMode extends AgentModel {
  readonly description: string;
}

export interface ModelCatalog {
  readonly models: readonly AgentModel[];
  readonly modes: readonly AgentMode[];
  readonly default_reasoning_effort: string;
  /** Whether the agent can delegate work. A missing value means yes. */
  readonly subagents?: boolean;
}

export interface CommandItem {
  readonly id: string;
  readonly title: string;
  readonly description: string;
  readonly icon: string;
}

export interface CommandCatalog {
  readonly categories: readonly {
    readonly id: string;
    readonly title: string;
    readonly items: readonly CommandItem[];
  }[];
}

/** Starter file for a CAD program. */
export interface TemplateContent {
  readonly ext: string;
  readonly size: number;
  /** Lower-case hexadecimal digits. */
  readonly sha256: string;
}

export interface TemplateIndex {
  readonly items: readonly TemplateContent[];
  readonly versioned: readonly (TemplateContent & { readonly version: number })[];
}

export interface ProjectSummary {
  readonly id: string;
  readonly name: string;
  /** `member` if another user shares the project. With any other value, the user owns it. */
  readonly role: string;
  readonly updated_at: string;
  readonly total_cost_usd?: number;
  readonly instructions?: string;
}

export interface ProjectSource {
  readonly machine_id: string;
  readonly path: string;
  readonly kind: string;
}

export interface ProjectDetail extends ProjectSummary {
  readonly sources: readonly ProjectSource[];
  readonly context_manifest: ContextManifest | null;
}

export interface ContextManifest {
  readonly machine_id: string;
  readonly generated_at: string;
  readonly entry_count: number;
}

export interface ChatSummary {
  readonly id: string;
  readonly name: string;
  readonly updated_at: string;
  readonly commands: readonly string[];
  readonly model: string | null;
  readonly reasoning_effort: string | null;
}

export interface ProjectMember {
  readonly id: string;
  readonly user_id?: string | null;
  readonly full_name: string | null;
  readonly email: string;
  readonly avatar_url: string | null;
  readonly accepted: boolean;
  readonly role: 'owner' | 'member';
}

export interface UploadAnswer {
  readonly file_id: string;
  readonly size: number;
  readonly mime: string;
}

export interface RunUsage {
  readonly input_tokens: number;
  readonly output_tokens: number;
  readonly reasoning_tokens: number;
  readonly cached_tokens: number;
}

export const ACTIVE_RUN_STATUSES = ['queued', 'running', 'waiting_user'] as const;
export const FINISHED_RUN_STATUSES = ['completed', 'failed', 'cancelled'] as const;
export type RunStatus = (typeof ACTIVE_RUN_STATUSES)[number] | (typeof FINISHED_RUN_STATUSES)[number];

export interface RunError {
  readonly code: string;
  readonly message: string;
}

export interface RunRecord extends RunUsage {
  readonly id: string;
  readonly chat_id: string;
  readonly status: RunStatus;
  readonly model: string;
  readonly reasoning_effort: string;
  readonly started_at: string;
  readonly finished_at: string | null;
  readonly duration_ms: number | null;
  /** Null until the service has recorded the cost. */
  readonly cost_usd: number | null;
  readonly langfuse_trace_id: string | null;
  readonly error: RunError | null;
}

/** A script that the agent runs on the user's machine. */
export interface ScriptEntry {
  /** Path with "/" as its separator. The first segment names the pack. */
  readonly path: string;
  /** Lower-case hexadecimal digits. */
  readonly sha256: string;
}

export interface ScriptContents {
  readonly files: readonly { readonly path: string; readonly content_b64: string }[];
}

export interface ScriptSync {
  /** Complete list of the scripts that the machine should have. */
  readonly files: readonly ScriptEntry[];
  readonly removed?: readonly string[];
}

/** Session issued by the sign-in service. */
export interface SignInSession {
  readonly access_token: string;
  readonly refresh_token: string;
  /** Lifetime of the access token in seconds. */
  readonly expires_in: number;
  readonly user: {
    readonly id: string;
    readonly email: string;
    readonly user_metadata: { readonly full_name?: string; readonly display_name?: string };
  };
}
