import type { ProjectListingEntry } from '../../../shared/records/tools';

export interface ProjectPatch {
  readonly name?: string;
  readonly instructions?: string;
}

export interface ChatPatch {
  readonly name?: string;
  readonly model?: string;
  readonly reasoning_effort?: string;
  readonly commands?: readonly string[];
}

export interface LocalSource {
  readonly path: string;
  readonly kind: string;
}

export interface SourcesBody {
  readonly machine_id: string;
  readonly sources: readonly LocalSource[];
}

export interface ManifestBody {
  readonly machine_id: string;
  readonly generated_at: string;
  readonly entries: readonly ProjectListingEntry[];
}

export interface MessageRating {
  readonly message_id: string;
  readonly rating: 'good' | 'bad';
}

export interface FeedbackBody {
  readonly source: 'chat' | 'app' | 'viewer';
  readonly rating?: 'good' | 'bad' | null;
  readonly chat_id?: string;
  readonly message_id?: string;
  readonly run_id?: string;
  readonly prompt_id?: string;
  readonly viewer?: string;
  readonly file_name?: string;
  readonly project_id?: string;
  readonly categories?: readonly string[];
  readonly details?: string;
  readonly app_version?: string;
  readonly platform?: string;
}

export interface RenderFields {
  readonly model_name: string;
  readonly view: string;
  readonly note?: string;
}

export interface RenderJob {
  readonly id: string;
  /** `queued`, `running`, `failed`, `cancelled`, or another value for a render that may be finished. */
  readonly status: string;
  readonly error?: { readonly message: string } | null;
}
