import type { RunFrame } from '../../../../shared/protocol/frames';
import type { RunRecord } from '../../../../shared/protocol/rest';
import type { AgentRun } from '../runTypes';
import { applyRunEvent } from './applyRunEvent';
import { finishRun, type RunOutcome } from './finishRun';
import { hasOpenGate } from './gates';
import { keepLocalParts } from './localParts';
import { runFromRecord } from './newRun';
import { isActiveRunStatus, isFinishedRunStatus } from './runStatus';

/** The events of each run that this page has received, in order and without duplicates. */
const buffers = new Map<string, { frames: RunFrame[]; readonly seqs: Set<number> }>();

/** Stores events for a replay. Frames without a `seq` are not stored events and are skipped. */
export function bufferEvents(runId: string, frames: readonly RunFrame[]): void {
  const buffer = buffers.get(runId) ?? { frames: [], seqs: new Set<number>() };
  buffers.set(runId, buffer);
  let last = buffer.frames.at(-1)?.seq ?? 0;
  let sorted = true;
  for (const frame of frames) {
    if (frame.seq === undefined || buffer.seqs.has(frame.seq)) continue;
    buffer.seqs.add(frame.seq);
    buffer.frames.push(frame);
    sorted &&= frame.seq > last;
    last = frame.seq;
  }
  if (!sorted) buffer.frames.sort((a, b) => (a.seq ?? 0) - (b.seq ?? 0));
}

export function resetEventBuffer(runId: string): void {
  buffers.delete(runId);
}

export function bufferedEvents(runId: string): readonly RunFrame[] {
  return buffers.get(runId)?.frames ?? [];
}

export function hasEvent(runId: string, seq: number): boolean {
  return buffers.get(runId)?.seqs.has(seq) ?? false;
}

function replay(start: AgentRun, frames: readonly RunFrame[]): AgentRun {
  const empty: AgentRun = {
    ...start,
    // Steps that come after the end count as ended, so the run must not begin as an ended one.
    status: 'running',
    steps: [],
    reasoning_draft: '',
    message_draft: '',
    last_seq: 0,
    computer_active: false,
    paused_ms: 0,
    paused_since: null,
  };
  return frames.reduce(applyStoredEvent, empty);
}

/** Applies an event, and skips it if it fails: a single unreadable event must not hide the run. */
function applyStoredEvent(run: AgentRun, frame: RunFrame): AgentRun {
  try {
    return applyRunEvent(run, frame);
  } catch (error) {
    console.error('[chat]', error);
    return run;
  }
}

/** Rebuilds a run from its buffered events, after older ones have been loaded. */
export function resetRunForReplay(run: AgentRun, frames: readonly RunFrame[]): AgentRun {
  const replayed = replay(run, frames);
  // The service may have reported the end only in its record.
  const isEnded = isFinishedRunStatus(run.status) && !isFinishedRunStatus(replayed.status);
  return keepLocalParts(
    {
      // An ended run has one of these outcomes.
      ...(isEnded ? finishRun(replayed, run.status as RunOutcome) : replayed),
      status: run.status,
      finished_at: run.finished_at,
      duration_ms: run.duration_ms,
      cost_usd: run.cost_usd,
      langfuse_trace_id: run.langfuse_trace_id,
      usage: run.usage ?? replayed.usage,
      error: run.error ?? replayed.error,
      history_loading: false,
    },
    run,
  );
}

/** Builds a run from the service's record and the buffered events. `old` is the run as the page knew it. */
export function runFromHistory(
  record: RunRecord,
  frames: readonly RunFrame[],
  old: AgentRun | undefined,
): AgentRun {
  const start = { ...old, ...runFromRecord(record) };
  const replayed = replay(start, frames);
  const run: AgentRun = {
    ...closedWith(record, replayed),
    finished_at: record.finished_at ?? replayed.finished_at,
    duration_ms: record.duration_ms ?? replayed.duration_ms,
    cost_usd: record.cost_usd ?? replayed.cost_usd,
    error: record.error ?? replayed.error,
    history_loading: false,
  };
  return keepLocalParts(run, old);
}

/**
 * Decides the final status of a run. The run may have ended after the service created the record, or without
 * an event that says so, so a reported end always counts. A run that waits for another user or another
 * computer counts as running, because there is nothing to answer here.
 */
function closedWith(record: RunRecord, replayed: AgentRun): AgentRun {
  if (isActiveRunStatus(record.status)) {
    if (isFinishedRunStatus(replayed.status)) return replayed;
    const isShown = record.status !== 'waiting_user' || hasOpenGate(replayed.steps);
    return { ...replayed, status: isShown ? record.status : 'running', waits_elsewhere: !isShown };
  }
  // Active statuses were excluded above.
  const outcome = record.status as RunOutcome;
  return isFinishedRunStatus(replayed.status)
    ? { ...replayed, status: outcome }
    : finishRun(replayed, outcome);
}
