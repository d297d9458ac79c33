import type { ChatMessage, RunEventsPage, RunFrame } from '../../../shared/protocol/frames';
import type {
  AgentMode,
  AgentModel,
  ChatSummary,
  CommandCatalog,
  CommandItem,
  ContextManifest,
  Listing,
  ModelCatalog,
  Profile,
  ProjectDetail,
  ProjectMember,
  ProjectSource,
  ProjectSummary,
  RunError,
  RunRecord,
  RunStatus,
  TemplateContent,
  TemplateIndex,
  UploadAnswer,
} from '../../../shared/protocol/rest';
import { flag, listOf, maybe, number, or, type Read, record, recordOf, text } from '../../../shared/read';
import type { MessageRating, RenderJob } from './apiRecords';

/**
 * The readers in this file validate responses of the hosted service. Most fields have a fallback; a record is
 * only rejected if an essential field such as its id is missing.
 */

const words = or(text, '');
const textOrNull = or(text, null);
const count = or(number, 0);
const texts = or(listOf(text), []);
const name = (fallback: string) => (value: unknown) => text(value)?.trim() || fallback;
const all = <Item>(read: Read<Item>) => or(listOf(read), []);

/** Accepts any JSON, for endpoints whose response isn't used. */
export const ignoreResponse: Read<null> = (value) => (value === undefined ? undefined : null);

/**
 * Reads the sign-in code that only the local service returns. The hosted service sends the code by e-mail.
 */
export const sentCode: Read<{ readonly code: string | null }> = (value) =>
  value === undefined ? undefined : (recordOf({ code: text })(value) ?? { code: null });

export const listing = <Item>(item: Read<Item>): Read<Listing<Item>> => recordOf({ items: listOf(item) });

export const profile = recordOf<Profile>({
  user: recordOf({ id: text, email: words, full_name: textOrNull, avatar_url: textOrNull }),
  profile_complete: or(flag, false),
});

const MODEL = { id: text, label: words, default: maybe(flag), reasoning_efforts: texts };

export const modelCatalog = recordOf<ModelCatalog>({
  models: all(recordOf<AgentModel>(MODEL)),
  modes: all(recordOf<AgentMode>({ ...MODEL, description: words })),
  default_reasoning_effort: words,
  subagents: maybe(flag),
});

export const commandCatalog = recordOf<CommandCatalog>({
  categories: listOf(
    recordOf({
      id: words,
      title: words,
      items: all(recordOf<CommandItem>({ id: text, title: words, description: words, icon: words })),
    }),
  ),
});

const TEMPLATE = { ext: text, size: number, sha256: text };

export const templateIndex = recordOf<TemplateIndex>({
  items: all(recordOf<TemplateContent>(TEMPLATE)),
  versioned: all(recordOf({ ...TEMPLATE, version: number })),
});

const PROJECT = {
  id: text,
  name: name('Untitled project'),
  role: words,
  updated_at: words,
  total_cost_usd: maybe(number),
  instructions: maybe(text),
};

export const project = recordOf<ProjectSummary>(PROJECT);

const someOfProject = recordOf<Partial<ProjectSummary>>({
  id: maybe(text),
  name: maybe(text),
  role: maybe(text),
  updated_at: maybe(text),
  total_cost_usd: maybe(number),
  instructions: maybe(text),
});

/** Reads the changed fields of a project, which may be none. */
export const projectChange: typeof someOfProject = (value) => (value === null ? {} : someOfProject(value));

const source = recordOf<ProjectSource>({ machine_id: text, path: text, kind: words });
const MANIFEST = { generated_at: words, entry_count: count };

export const sources = recordOf({ sources: listOf(source) });
export const manifest = recordOf<Omit<ContextManifest, 'machine_id'>>(MANIFEST);

export const projectDetail = recordOf<ProjectDetail>({
  ...PROJECT,
  sources: all(source),
  context_manifest: or(recordOf<ContextManifest>({ ...MANIFEST, machine_id: text }), null),
});

export const chat = recordOf<ChatSummary>({
  id: text,
  name: name('Untitled chat'),
  updated_at: words,
  commands: texts,
  model: textOrNull,
  reasoning_effort: textOrNull,
});

export const member = recordOf<ProjectMember>({
  id: text,
  user_id: maybe(textOrNull),
  full_name: textOrNull,
  email: words,
  avatar_url: textOrNull,
  accepted: or(flag, false),
  role: (value) => (value === 'owner' ? 'owner' : 'member'),
});

export const run = recordOf<RunRecord>({
  id: text,
  chat_id: words,
  // A status that the app doesn't know counts as neither active nor finished.
  status: text as Read<RunStatus>,
  model: words,
  reasoning_effort: words,
  started_at: words,
  finished_at: textOrNull,
  duration_ms: or(number, null),
  cost_usd: or(number, null),
  langfuse_trace_id: textOrNull,
  error: or(recordOf<RunError>({ code: words, message: words }), null),
  input_tokens: count,
  output_tokens: count,
  reasoning_tokens: count,
  cached_tokens: count,
});

/** The chat validates messages and events itself, in the same way as the frames of its socket. */
export const messages = listing(record as unknown as Read<ChatMessage>);

export const runEvents = recordOf<RunEventsPage>({
  items: listOf(record as unknown as Read<RunFrame>),
  last_seq: count,
  has_more: or(flag, false),
  oldest_seq: or(number, null),
});

export const rating = recordOf<MessageRating>({
  message_id: text,
  rating: (value) => (value === 'good' || value === 'bad' ? value : undefined),
});

export const upload = recordOf<UploadAnswer>({
  file_id: text,
  size: count,
  mime: or(text, 'application/octet-stream'),
});

export const transcript = recordOf({ text });

export const renderJob = recordOf<RenderJob>({
  id: text,
  status: text,
  error: maybe(or(recordOf({ message: words }), null)),
});
