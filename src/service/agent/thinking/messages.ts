import { randomBytes } from 'node:crypto';
import { LOOKING_TOOLS } from '../../../shared/records/lookingTools';

/** Tool call as the model wrote it. */
export interface WrittenCall {
  readonly id: string;
  readonly type: 'function';
  readonly function: { readonly name: string; readonly arguments: string };
}

interface Assistant {
  readonly role: 'assistant';
  readonly content: string;
  readonly tool_calls?: readonly WrittenCall[];
}

/** Message in the form that model servers take. */
export type Message =
  | { readonly role: 'system' | 'user'; readonly content: string }
  | Assistant
  | { readonly role: 'tool'; readonly tool_call_id: string; readonly content: string };

/**
 * Returns an id of nine letters and digits, since some servers take no others. The ids of the model can't be
 * used: some servers repeat them in each reply.
 */
export function newCallId(): string {
  return randomBytes(5).toString('hex').slice(1);
}

/**
 * Replaces arguments that aren't valid JSON, because strict servers refuse every request that contains them.
 */
export function readable({ function: { name, arguments: written }, ...call }: WrittenCall): WrittenCall {
  let args = written;
  try {
    JSON.parse(written);
  } catch {
    args = '{}';
  }
  return { ...call, function: { name: name || 'unknown', arguments: args } };
}

const SHORT = 300;

const isOnlyLooking = (tool: string): boolean => Object.hasOwn(LOOKING_TOOLS, tool);

/**
 * Returns a result with about `length` characters. The note about the rest must never suggest repeating a
 * command that might, for example, send mails.
 */
export function cutResult(result: string, length: number, tool: string, advice: string): string {
  if (result.length <= length) return result;
  if (isOnlyLooking(tool)) return `${result.slice(0, length)}… (cut off; ${advice})`;
  // A command reports its exit code first, and most errors last.
  const half = Math.floor(length / 2);
  const note = 'the middle is cut off; it has been carried out, so don’t repeat it to read the rest';
  return `${result.slice(0, half)}… (${note}) …${result.slice(-half)}`;
}

/** Result of a call that has none, because the run was stopped or the app has crashed. */
function missingResult({ id, function: { name } }: WrittenCall): Message {
  const content = isOnlyLooking(name)
    ? 'Interrupted before there was a result.'
    : 'Interrupted before there was a result. It may have been carried out in part or in full. Check what has been done before you repeat it.';
  return { role: 'tool', tool_call_id: id, content };
}

/**
 * Returns the conversation in a form that all servers accept. Each call has a result, even if the user
 * stopped the run before. Results are in the order of their calls, because some models don't see ids.
 * Consecutive messages of the user are joined.
 */
export function wellFormed(messages: readonly Message[]): readonly Message[] {
  const results = new Map(
    messages.flatMap((each) => (each.role === 'tool' ? [[each.tool_call_id, each] as const] : [])),
  );
  const formed: Message[] = [];
  for (const message of messages) {
    if (message.role === 'tool') continue;
    const last = formed.at(-1);
    if (message.role === 'user' && last?.role === 'user') {
      formed[formed.length - 1] = { role: 'user', content: `${last.content}\n\n${message.content}` };
      continue;
    }
    formed.push(message);
    for (const call of callsIn(message)) formed.push(results.get(call.id) ?? missingResult(call));
  }
  return formed;
}

function callsIn(message: Message): readonly WrittenCall[] {
  return (message.role === 'assistant' && message.tool_calls) || [];
}

/**
 * Shortens the conversation to a number of characters. First, results of earlier turns are cut, then their calls
 * are dropped, then the user's messages are cut, then those turns are dropped. Finally, this turn is cut: the user's
 * message to half of the room, then the results, the newest last and least.
 */
export function fitting(all: readonly Message[], room: number): readonly Message[] {
  const messages = [...all];
  const tools = new Map(all.flatMap(callsIn).map((call) => [call.id, call.function.name]));
  let excess = messages.reduce((sum, message) => sum + sizeOf(message), 0) - room;
  const turnStart = () => messages.findLastIndex(({ role }) => role === 'user');
  const cutResults = (end: number, kept = SHORT) => {
    for (let at = 0; at < end && excess > 0; at++) {
      const message = messages[at];
      if (message?.role !== 'tool') continue;
      const tool = tools.get(message.tool_call_id) ?? '';
      const content = cutResult(message.content, kept, tool, 'repeat the call to read it all');
      // The note about the rest may be longer than the rest.
      if (content.length >= message.content.length) continue;
      messages[at] = { ...message, content };
      excess -= message.content.length - content.length;
    }
  };
  const cutMessage = (at: number, kept = 0) => {
    const message = messages[at];
    if (excess <= 0 || message?.role !== 'user') return;
    const advice = at < turnStart() ? 'If the user asks about them, say so.' : 'Tell the user.';
    const content = withoutMiddle(message.content, Math.max(kept, message.content.length - excess), advice);
    messages[at] = { ...message, content };
    excess -= message.content.length - content.length;
  };
  cutResults(turnStart());
  // A task of many steps may be longer than the room, and the model must still know it when the user writes “go on”.
  while (excess > 0) {
    const step = messages.slice(0, turnStart()).findIndex((message) => callsIn(message).length > 0);
    const calls = messages[step];
    if (!calls) break;
    for (const gone of messages.splice(step, 1 + callsIn(calls).length)) excess -= sizeOf(gone);
  }
  // The user may still refer to a long text that they have pasted.
  for (let at = 0; at < turnStart(); at++) cutMessage(at);
  while (excess > 0 && turnStart() > 0) {
    const next = messages.findIndex(({ role }, at) => at > 0 && role === 'user');
    for (const gone of messages.splice(0, next)) excess -= sizeOf(gone);
  }
  cutMessage(turnStart(), room / 2);
  const newest = messages.findLastIndex(({ role }) => role === 'assistant') + 1;
  cutResults(newest);
  cutResults(messages.length, Math.max(SHORT, Math.floor(room / 2 / (messages.length - newest))));
  return messages;
}

/**
 * Shortens a text to a number of characters. Both ends stay, because people write their question before or
 * after a long text.
 */
function withoutMiddle(text: string, length: number, advice: string): string {
  if (text.length <= Math.max(length, 4 * SHORT)) return text;
  const note = `\n\n(${text.length - Math.floor(length)} characters are left out here, because the message is too long for you. ${advice})\n\n`;
  const end = Math.max(SHORT, Math.floor((length - note.length) / 2));
  return text.slice(0, end) + note + text.slice(-end);
}

/** Returns the length of a message in characters. */
export function sizeOf(message: Message): number {
  const calls = message.role === 'assistant' ? JSON.stringify(message.tool_calls ?? '').length : 0;
  return message.content.length + calls;
}
