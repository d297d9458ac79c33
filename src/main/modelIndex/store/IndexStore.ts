import { WorkerClient } from '../../workers/WorkerClient';
import { type RunningWorker, startChild, workerProgram } from '../../workers/workers';
import {
  INDEX_DAMAGED,
  type IndexApply,
  type IndexApplyResult,
  type IndexCalls,
  type IndexMeta,
  type IndexQuery,
  type IndexQueryResult,
} from './calls';

const APPLY_MS = 120_000;
const QUERY_MS = 15_000;
const LAST_CLOSE_MS = 10_000;

/**
 * Reads and writes indexes in a separate process, because a query that never ends can only be stopped by
 * killing its process. Data that was already written is kept.
 */
export class IndexStore {
  readonly #worker: WorkerClient<IndexCalls>;
  #started = false;

  constructor(start: () => RunningWorker = () => startChild(workerProgram('indexWorker'))) {
    this.#worker = new WorkerClient<IndexCalls>({
      name: 'index store',
      start: () => {
        this.#started = true;
        return start();
      },
    });
  }

  /** Opens an index, or creates it if there is none. Returns its metadata. */
  open(file: string): Promise<IndexMeta> {
    return this.#worker.request('open', [file]);
  }

  close(file: string): Promise<void> {
    return this.#worker.request('close', [file]);
  }

  /** Closes the index and deletes its file. */
  drop(file: string): Promise<void> {
    return this.#worker.request('drop', [file]);
  }

  meta(file: string): Promise<IndexMeta> {
    return this.#worker.request('meta', [file]);
  }

  setMeta(file: string, values: IndexMeta): Promise<void> {
    return this.#worker.request('setMeta', [file, values]);
  }

  apply(file: string, apply: IndexApply): Promise<IndexApplyResult> {
    return this.#worker.request('apply', [file, apply], APPLY_MS);
  }

  query(file: string, query: IndexQuery): Promise<IndexQueryResult> {
    return this.#worker.request('query', [file, query], query.timeoutMs ?? QUERY_MS);
  }

  async stop(): Promise<void> {
    if (!this.#started) return;
    const closed = this.#worker.request('closeAll', [], LAST_CLOSE_MS).catch(() => {});
    await this.#worker.end();
    await closed;
  }
}

export function isDamaged(error: unknown): boolean {
  return error instanceof Error && error.message === INDEX_DAMAGED;
}
