import { isRecord } from '../../../shared/isRecord';
import type { ChatMessage, ServiceFrame } from '../../../shared/protocol/frames';

/** Answers undefined for a value that can't be used; the field is then left out. */
type Read = (value: unknown) => unknown;
type Fields = Readonly<Record<string, Read>>;

const textOr = (value: unknown): string | undefined =>
  typeof value === 'string' ? value : typeof value === 'number' ? String(value) : undefined;
const text: Read = (value) => textOr(value) ?? '';
const maybeText: Read = textOr;
const flag: Read = (value) => (typeof value === 'boolean' ? value : undefined);
const number: Read = (value) => (Number.isFinite(value) ? value : undefined);
const record: Read = (value) => (isRecord(value) ? value : undefined);
const listOf =
  (read: Read): Read =>
  (value) =>
    Array.isArray(value) ? value.map(read).filter((item) => item !== undefined) : undefined;
const texts = listOf(maybeText);
const part =
  (fields: Fields): Read =>
  (value) =>
    isRecord(value) ? shaped(value, fields) : undefined;

const CALL = { call_id: text };
const SUBAGENT = { subagent_id: text };
const COST = {
  usage: part({
    input_tokens: number,
    output_tokens: number,
    reasoning_tokens: number,
    cached_tokens: number,
  }),
  cost_usd: number,
};
const QUESTION = { question: text, options: (value: unknown) => texts(value) ?? null, multi_select: flag };
const PICTURE = part({ path: maybeText });
/** A place in a list stands for its question, also where nothing was chosen. */
const selections: Read = (value) =>
  Array.isArray(value) ? value.map((chosen) => texts(chosen) ?? null) : undefined;

const MESSAGE = {
  id: text,
  chat_id: text,
  user_id: (value: unknown) => textOr(value) ?? null,
  content: text,
  attachments: (value: unknown) => listOf(part({ name: text, local_path: text, kind: text }))(value) ?? [],
  run_id: (value: unknown) => textOr(value) ?? null,
  created_at: text,
};

/** What the page relies on in each frame. A missing name or text reads as an empty one. */
const FRAMES: Readonly<Record<string, Fields>> = {
  error: { code: text, message: text, client_run_id: maybeText },
  'run.started': {
    client_run_id: text,
    user_message_id: text,
    model: text,
    reasoning_effort: text,
    started_at: text,
    message: part(MESSAGE),
  },
  'run.response': { response_id: text },
  'run.resume_failed': { error: part({ message: maybeText }) },
  'reasoning.delta': { delta: text },
  'reasoning.step': { text },
  'message.delta': { delta: text },
  'message.segment': { text },
  'message.completed': { message_id: text, content: text },
  'tool.call': {
    ...CALL,
    kind: text,
    label: text,
    resume_subagent_id: maybeText,
    open_path: maybeText,
  },
  'tool.exec_request': { ...CALL, kind: text, payload: (value) => record(value) ?? {} },
  'tool.result': {
    ...CALL,
    ok: (value) => value === true,
    summary: text,
    image: PICTURE,
    images: listOf(PICTURE),
  },
  'tool.continued': { ...CALL, waited_s: (value) => number(value) ?? 0 },
  'computer.safety_check': {
    ...CALL,
    checks: (value) => listOf(part({ id: text, code: text, message: text }))(value) ?? [],
    resolved: flag,
  },
  'approval.request': { ...CALL, kind: text, detail: text, resolved: flag },
  'user.question': {
    ...CALL,
    question: maybeText,
    options: texts,
    questions: listOf(part(QUESTION)),
    window_s: number,
    pauses_clock: flag,
  },
  'user.question_held': CALL,
  'user.answered': { ...CALL, answer: maybeText, answers: texts, selections, timed_out: flag },
  'subagent.started': { ...SUBAGENT, title: text, kind: text, folder: maybeText, from_run_id: maybeText },
  'subagent.progress': { ...SUBAGENT, text },
  'subagent.completed': { ...SUBAGENT, status: text, summary: maybeText },
  'subagent.resumed': { ...SUBAGENT, folder: maybeText, message: maybeText },
  'subagent.message': {
    ...SUBAGENT,
    text,
    from_subagent_id: maybeText,
    from_title: maybeText,
    delivered: flag,
  },
  'run.metrics': { ...COST, lines: listOf(part({ name: text, model: maybeText, cost_usd: number })) },
  'run.completed': { ...COST, duration_ms: number, langfuse_trace_id: maybeText },
  'run.failed': {
    error: (value) => part({ code: text, message: text })(value) ?? { code: '', message: '' },
    duration_ms: number,
  },
};

const ENVELOPE: Fields = {
  run_id: maybeText,
  seq: number,
  created_at: maybeText,
  subagent_id: maybeText,
  machine_id: maybeText,
};

function shaped(value: Readonly<Record<string, unknown>>, fields: Fields): Readonly<Record<string, unknown>> {
  const result = { ...value };
  for (const [name, read] of Object.entries(fields)) {
    const field = read(value[name]);
    if (field === undefined) delete result[name];
    else result[name] = field;
  }
  return result;
}

/**
 * A frame of the service whose fields are of the types that they are said to be: one that is not must not
 * take the window down later on. Null for what is no frame at all.
 */
export function readFrame(value: unknown): ServiceFrame | null {
  if (!isRecord(value) || typeof value.type !== 'string') return null;
  // Types that this app doesn't know are passed over further on.
  const fields = Object.hasOwn(FRAMES, value.type) ? FRAMES[value.type] : undefined;
  return shaped(value, { ...ENVELOPE, ...fields }) as unknown as ServiceFrame;
}

/** The same for a stored message. */
export function readMessage(value: ChatMessage): ChatMessage {
  return shaped({ ...value }, MESSAGE) as unknown as ChatMessage;
}
