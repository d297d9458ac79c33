import type { RunEventsPage, RunFrame } from '../../shared/protocol/frames';
import type { RunError, RunRecord, RunStatus, RunUsage } from '../../shared/protocol/rest';
import { costOf } from '../agent/model';
import { missing } from '../failure';
import { fromStored, type ServiceDatabase } from './database';

/** Usage of an agent without a language model. */
export const NO_USAGE: RunUsage = {
  input_tokens: 0,
  output_tokens: 0,
  reasoning_tokens: 0,
  cached_tokens: 0,
};

export function sumOf(one: RunUsage, other: RunUsage): RunUsage {
  return {
    input_tokens: one.input_tokens + other.input_tokens,
    output_tokens: one.output_tokens + other.output_tokens,
    reasoning_tokens: one.reasoning_tokens + other.reasoning_tokens,
    cached_tokens: one.cached_tokens + other.cached_tokens,
  };
}

interface RunRow extends Omit<RunRecord, keyof RunUsage | 'cost_usd' | 'langfuse_trace_id' | 'error'> {
  readonly error: string | null;
  readonly usage: string | null;
}

interface EventRow {
  readonly seq: number;
  readonly frame: string;
}

export type RunBeginning = Pick<RunRecord, 'id' | 'chat_id' | 'model' | 'reasoning_effort' | 'started_at'> & {
  readonly client_run_id: string;
};

const RUN = `
  SELECT id, chat_id, status, model, reasoning_effort, started_at, finished_at, duration_ms, error, usage FROM runs`;

/** Stores all runs with their events. */
export class Runs {
  readonly #database: ServiceDatabase;

  constructor(database: ServiceDatabase) {
    this.#database = database;
  }

  /** Returns the runs of a chat, most recent first. */
  list(chatId: string): readonly RunRecord[] {
    return this.#database
      .prepare<[string], RunRow>(`${RUN} WHERE chat_id = ? ORDER BY started_at DESC, rowid DESC`)
      .all(chatId)
      .map(runOf);
  }

  get(id: string): RunRecord {
    const row = this.#database.prepare<[string], RunRow>(`${RUN} WHERE id = ?`).get(id);
    if (!row) throw missing('run');
    return runOf(row);
  }

  isIn(chatId: string, id: string): boolean {
    return (
      this.#database.prepare('SELECT 1 FROM runs WHERE id = ? AND chat_id = ?').get(id, chatId) !== undefined
    );
  }

  begin(run: RunBeginning): void {
    this.#database
      .prepare(
        `INSERT INTO runs (id, chat_id, status, model, reasoning_effort, started_at, client_run_id)
         VALUES (@id, @chat_id, 'running', @model, @reasoning_effort, @started_at, @client_run_id)`,
      )
      .run(run);
  }

  setStatus(id: string, status: RunStatus): void {
    this.#database.prepare('UPDATE runs SET status = ? WHERE id = ?').run(status, id);
  }

  finish(id: string, status: RunStatus, durationMs: number, error: RunError | null, usage = NO_USAGE): void {
    this.#database
      .prepare(
        'UPDATE runs SET status = ?, finished_at = ?, duration_ms = ?, error = ?, usage = ? WHERE id = ?',
      )
      .run(
        status,
        new Date().toISOString(),
        durationMs,
        error && JSON.stringify(error),
        JSON.stringify(usage),
        id,
      );
  }

  /** Marks runs as failed that were still active when the service last ended. */
  cutOffLeftovers(): void {
    const left = this.#database.prepare<[], RunRow>(`${RUN} WHERE finished_at IS NULL`).all();
    for (const { id, started_at } of left) {
      const last = this.eventsAfter(id, 0).at(-1);
      const duration_ms = Math.max(0, Date.parse(last?.created_at ?? started_at) - Date.parse(started_at));
      const error = { code: 'connection_lost', message: 'The local service was restarted during this run.' };
      this.finish(id, 'failed', duration_ms, error);
      const created_at = new Date().toISOString();
      const seq = (last?.seq ?? 0) + 1;
      this.addEvent({ type: 'run.failed', error, duration_ms, run_id: id, seq, created_at }, false);
    }
  }

  addEvent(frame: RunFrame & { readonly seq: number }, beginsCall: boolean): void {
    this.#database
      .prepare('INSERT INTO events VALUES (?, ?, ?, ?)')
      .run(frame.run_id, frame.seq, beginsCall ? 1 : 0, JSON.stringify(frame));
  }

  /** Returns the events of the run that a message has begun, or none if it has begun no run. */
  eventsOfMessage(chatId: string, clientRunId: string): readonly RunFrame[] {
    return this.#database
      .prepare<[string, string], EventRow>(
        `SELECT seq, frame FROM events JOIN runs ON id = run_id
         WHERE chat_id = ? AND client_run_id = ? ORDER BY seq`,
      )
      .all(chatId, clientRunId)
      .map(frameOf);
  }

  /** Whether another run has begun in a chat since this one. */
  hasLater(chatId: string, id: string): boolean {
    return (
      this.#database
        .prepare(
          'SELECT 1 FROM runs WHERE chat_id = ? AND started_at > (SELECT started_at FROM runs WHERE id = ?)',
        )
        .get(chatId, id) !== undefined
    );
  }

  eventsAfter(id: string, seq: number): readonly RunFrame[] {
    return this.#database
      .prepare<[string, number], EventRow>(
        'SELECT seq, frame FROM events WHERE run_id = ? AND seq > ? ORDER BY seq',
      )
      .all(id, seq)
      .map(frameOf);
  }

  /** Returns the latest events before `beforeSeq`, going back at most `toolCalls` tool calls. */
  eventsPage(id: string, toolCalls: number, beforeSeq: number): RunEventsPage {
    const first = this.#database
      .prepare<[string, number, number], { readonly seq: number }>(
        `SELECT seq FROM events WHERE run_id = ? AND seq < ? AND begins_call = 1
         ORDER BY seq DESC LIMIT 1 OFFSET ?`,
      )
      .get(id, beforeSeq, toolCalls - 1);
    const rows = this.#database
      .prepare<[string, number, number], EventRow>(
        'SELECT seq, frame FROM events WHERE run_id = ? AND seq >= ? AND seq < ? ORDER BY seq',
      )
      .all(id, first?.seq ?? 0, beforeSeq);
    const oldest = rows[0]?.seq ?? null;
    return {
      items: rows.map(frameOf),
      last_seq: rows.at(-1)?.seq ?? 0,
      // The first event of a run has the number 1.
      has_more: oldest !== null && oldest > 1,
      oldest_seq: oldest,
    };
  }
}

function runOf({ usage: stored, ...row }: RunRow): RunRecord {
  const usage: RunUsage = stored === null ? NO_USAGE : fromStored(stored);
  return {
    ...row,
    ...usage,
    cost_usd: costOf(row.model),
    langfuse_trace_id: null,
    error: row.error === null ? null : fromStored(row.error),
  };
}

function frameOf(row: EventRow): RunFrame {
  return fromStored(row.frame);
}
