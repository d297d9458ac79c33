import { isRecord } from '../../../shared/isRecord';
import type { ChatMessage, ServiceFrame } from '../../../shared/protocol/frames';
import { type Fields, flag, listOf, number, or, partOf, record, text } from '../../../shared/read';

/** Reads a missing text as an empty one. */
const words = or(text, '');
const texts = listOf(text);

const CALL = { call_id: words };
const SUBAGENT = { subagent_id: words };
const COST = {
  usage: partOf({
    input_tokens: number,
    output_tokens: number,
    reasoning_tokens: number,
    cached_tokens: number,
  }),
  cost_usd: number,
};
const QUESTION = { question: words, options: or(texts, null), multi_select: flag };
const PICTURE = partOf({ path: text });
/** One entry for each question, null if nothing was chosen for it. */
const selections = listOf(or(texts, null));

const MESSAGE = {
  id: words,
  chat_id: words,
  user_id: or(text, null),
  content: words,
  attachments: or(listOf(partOf({ name: words, local_path: words, kind: words })), []),
  run_id: or(text, null),
  created_at: words,
};

/** The fields of each frame that the page relies on. */
const FRAMES: Readonly<Record<string, Fields>> = {
  error: { code: words, message: words, client_run_id: text },
  'run.started': {
    client_run_id: words,
    user_message_id: words,
    model: words,
    reasoning_effort: words,
    started_at: words,
    message: partOf(MESSAGE),
  },
  'run.response': { response_id: words },
  'run.resume_failed': { error: partOf({ message: text }) },
  'reasoning.delta': { delta: words },
  'reasoning.step': { text: words },
  'message.delta': { delta: words },
  'message.segment': { text: words },
  'message.completed': { message_id: words, content: words },
  'tool.call': {
    ...CALL,
    kind: words,
    label: words,
    resume_subagent_id: text,
    open_path: text,
  },
  'tool.exec_request': { ...CALL, kind: words, payload: or(record, {}) },
  'tool.result': {
    ...CALL,
    ok: (value) => value === true,
    summary: words,
    image: PICTURE,
    images: listOf(PICTURE),
  },
  'tool.continued': { ...CALL, waited_s: or(number, 0) },
  'computer.safety_check': {
    ...CALL,
    checks: or(listOf(partOf({ id: words, code: words, message: words })), []),
  },
  'approval.request': { ...CALL, kind: words, detail: words, purpose: text },
  'user.question': {
    ...CALL,
    question: text,
    options: texts,
    questions: listOf(partOf(QUESTION)),
    window_s: number,
    pauses_clock: flag,
  },
  'user.question_held': CALL,
  'user.answered': { ...CALL, answer: text, answers: texts, selections, timed_out: flag },
  'subagent.started': { ...SUBAGENT, title: words, kind: words, folder: text, from_run_id: text },
  'subagent.progress': { ...SUBAGENT, text: words },
  'subagent.completed': { ...SUBAGENT, status: words, summary: text },
  'subagent.resumed': { ...SUBAGENT, folder: text, message: text },
  'subagent.message': {
    ...SUBAGENT,
    text: words,
    from_subagent_id: text,
    from_title: text,
    delivered: flag,
  },
  'run.metrics': { ...COST, lines: listOf(partOf({ name: words, model: text, cost_usd: number })) },
  'run.completed': { ...COST, duration_ms: number, langfuse_trace_id: text, understood: flag },
  'run.failed': {
    error: or(partOf({ code: words, message: words }), { code: '', message: '' }),
    duration_ms: number,
  },
  'run.cancelled': { stopped_by: text },
};

const ENVELOPE: Fields = {
  run_id: text,
  seq: number,
  created_at: text,
  subagent_id: text,
  machine_id: text,
};

/**
 * Returns a frame whose fields have the expected types, so that an invalid one can't cause errors later.
 * Returns null if the value isn't a frame.
 */
export function readFrame(value: unknown): ServiceFrame | null {
  if (!isRecord(value) || typeof value.type !== 'string') return null;
  // Frames of unknown types are ignored later.
  const fields = Object.hasOwn(FRAMES, value.type) ? FRAMES[value.type] : undefined;
  return partOf({ ...ENVELOPE, ...fields })(value) as unknown as ServiceFrame;
}

const readStored = partOf(MESSAGE);

/** Returns a stored message whose fields have the expected types. */
export function readMessage(value: ChatMessage): ChatMessage {
  return readStored(value) as unknown as ChatMessage;
}
