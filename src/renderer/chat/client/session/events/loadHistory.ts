import type { ChatMessage, RunEventsPage } from '../../../../../shared/protocol/frames';
import type { RunRecord } from '../../../../../shared/protocol/rest';
import { readFrame, readMessage } from '../../readFrame';
import { answerableEvents, isForeignGate, withoutDesktop } from '../../runs/foreignGates';
import { bufferEvents, bufferedEvents, resetEventBuffer, runFromHistory } from '../../runs/history';
import { runOrderOf } from '../../runs/newRun';
import { isOwnRun } from '../../runs/ownRuns';
import { isActiveRunStatus, isFinishedRunStatus } from '../../runs/runStatus';
import type { AgentRun } from '../../runTypes';
import type { ChatSession } from '../../sessionTypes';
import { updateComputerUse } from '../agent/computerUse';
import { missedRequest } from '../agent/toolRequests';
import { type ChatClient, reportFailure } from '../ChatClient';
import { clientRunIdOf } from '../sessionRecords';
import { withMessages } from './messages';
import { loadRunPictures, releaseDropped } from './pictures';
import { endToolCalls, handleRunEnd } from './runEnd';

export const HISTORY_RUN_LIMIT = 25;
const HISTORY_TOOL_CALLS = 300;

interface LoadedRun {
  readonly record: RunRecord;
  /** Null if the events were not or could not be loaded. */
  readonly page: RunEventsPage | null;
}

/**
 * Loads the messages of a chat with the events of its latest runs, and keeps what happens meanwhile. The events
 * of older runs are loaded when the user scrolls up to them. Returns false if anything could not be loaded, or if
 * a later load has replaced this one.
 */
export async function loadHistory(client: ChatClient, chatId: string): Promise<boolean> {
  const before = client.latest(chatId);
  if (!before) return false;
  const load = Symbol(chatId);
  client.loads.set(chatId, load);
  client.incomplete.add(chatId);
  client.change(chatId, () => ({ loading: true, error: null }));
  try {
    const { service } = client.environment;
    const [messages, runs] = await Promise.all([service.chats.messages(chatId), service.chats.runs(chatId)]);
    const loaded = await Promise.all(
      runs.items.slice(0, HISTORY_RUN_LIMIT).map(async (record): Promise<LoadedRun> => {
        const page = await readEvents(client, record.id).catch(() => null);
        return { record, page };
      }),
    );
    const session = client.latest(chatId);
    if (!session || client.loads.get(chatId) !== load) return false;
    const older = runs.items.slice(HISTORY_RUN_LIMIT).map((record): LoadedRun => ({ record, page: null }));
    take(client, before, session, messages.items.map(readMessage), [...loaded, ...older]);
    const isWhole = loaded.every(({ page }) => page !== null);
    if (isWhole) client.incomplete.delete(chatId);
    return isWhole;
  } catch (error) {
    if (client.loads.get(chatId) === load) {
      client.change(chatId, () => ({ loading: false, error: client.environment.wordingOf(error) }));
    }
    return false;
  }
}

/**
 * Returns a page of a run's events: the latest ones, or those before `beforeSeq`. Leaves out questions that
 * only users of other computers can answer.
 */
export async function readEvents(
  client: ChatClient,
  runId: string,
  beforeSeq?: number,
): Promise<RunEventsPage> {
  const query = { tool_calls: HISTORY_TOOL_CALLS, before_seq: beforeSeq };
  const page = await client.environment.service.runs.events(runId, query);
  const items = page.items.flatMap((item) => {
    const frame = readFrame(item);
    // All stored events of a run contain its id.
    return frame && 'run_id' in frame ? [frame] : [];
  });
  return { ...page, items: items.filter((frame) => !isForeignGate(frame, client.machineId)) };
}

function take(
  client: ChatClient,
  before: ChatSession,
  session: ChatSession,
  messages: readonly ChatMessage[],
  loaded: readonly LoadedRun[],
): void {
  const known = new Set(messages.map(({ id }) => id));
  // The list of messages may be older than the events, whose messages are not sent again.
  const events = loaded
    .flatMap(({ page }) => page?.items ?? [])
    .filter((event) => event.type !== 'message.completed' || !known.has(event.message_id));
  const confirmed = events.reduce((next, event) => withMessages(next, event), session);
  const listed = new Set(loaded.map(({ record }) => record.id));
  // The service may have created its list before a run began, or have lost the run.
  const unlisted = Object.values(session.runs).filter(({ id }) => !listed.has(id));
  const all = mergeMessages(before, confirmed, messages, unlisted);
  const runs: Record<string, AgentRun> = {};
  for (const { record, page } of loaded) {
    const isOwn = isOwnRun(all, record.id, client.environment.userId());
    const run = page ? rebuilt(record, page, session.runs[record.id], isOwn) : bare(record, session);
    runs[record.id] = client.answers.restoreIn(isOwn === false ? withoutDesktop(run) : run);
  }
  for (const run of unlisted) runs[run.id] = run;
  const runOrder = runOrderOf(runs);
  client.write({
    ...confirmed,
    messages: all,
    messagesLoaded: true,
    loading: false,
    runs,
    runOrder,
    activeRunId: runOrder.findLast((id) => isActive(runs[id])) ?? null,
  });
  loadNames(client, session.projectId, all);
  releaseDropped(Object.values(session.runs), Object.values(runs));
  updateComputerUse(client);
  for (const run of Object.values(runs)) {
    if (!isFinishedRunStatus(run.status)) continue;
    const old = session.runs[run.id];
    // The run of the latest message may also have begun while there was no connection.
    const isNew = run.client_run_id !== undefined && run.client_run_id === session.pendingClientRunId;
    // The end came with the history, so no frame will report it.
    if (isNew || isActive(old)) handleRunEnd(client, session.chatId, run);
    // The latest run may have ended while the page was reloaded.
    else if (!old && run.id === runOrder.at(-1)) endToolCalls(run);
  }
  // The history may also contain requests that are waiting for approval.
  client.actions.approvePendingApprovals();
  const socket = client.sockets.get(session.chatId);
  // The service only repeats the request on a new connection.
  if (socket?.isOpen && runOrder.some((id) => isActive(runs[id]) && missedRequest(client, id))) {
    socket.reconnectNow();
  }
  const newestFirst = runOrder.toReversed().flatMap((id) => runs[id] ?? []);
  void loadRunPictures(client, session.chatId, newestFirst);
}

/**
 * Loads the members again if one of the authors is unknown. The service doesn't report when an invited user signs in
 * for the first time.
 */
export function loadNames(
  { environment }: ChatClient,
  projectId: string | null,
  messages: readonly Pick<ChatMessage, 'user_id'>[],
): void {
  const { people, load } = environment.members();
  const isUnknown = ({ user_id }: Pick<ChatMessage, 'user_id'>) =>
    user_id !== null && user_id !== environment.userId() && !people[user_id]?.full_name;
  if (projectId && messages.some(isUnknown)) load(projectId).catch(reportFailure);
}

function isActive(run: AgentRun | undefined): boolean {
  return run !== undefined && isActiveRunStatus(run.status);
}

function rebuilt(
  record: RunRecord,
  page: RunEventsPage,
  old: AgentRun | undefined,
  isOwn: boolean | undefined,
): AgentRun {
  const live = bufferedEvents(record.id).filter(({ seq = 0 }) => seq > page.last_seq);
  resetEventBuffer(record.id);
  bufferEvents(record.id, answerableEvents([...page.items, ...live], isOwn));
  return {
    ...runFromHistory(record, bufferedEvents(record.id), old),
    history_has_more: page.has_more,
    history_oldest_seq: page.oldest_seq ?? null,
  };
}

/** Returns a run without its events. A run that the page already knows stays as it is. */
function bare(record: RunRecord, session: ChatSession): AgentRun {
  return session.runs[record.id] ?? { ...runFromHistory(record, [], undefined), history_has_more: true };
}

/**
 * Returns the service's messages, followed by those that are newer or not stored yet, or that belong to runs
 * that the service doesn't list.
 */
function mergeMessages(
  before: ChatSession,
  session: ChatSession,
  stored: readonly ChatMessage[],
  unlisted: readonly AgentRun[],
): readonly ChatMessage[] {
  const storedIds = new Set(stored.map(({ id }) => id));
  const olderIds = new Set(before.messages.map(({ id }) => id));
  const since = session.messages.filter(
    ({ id, run_id }) =>
      !storedIds.has(id) &&
      (clientRunIdOf(id) !== null || !olderIds.has(id) || unlisted.some((run) => run.id === run_id)),
  );
  return [...stored, ...since];
}
