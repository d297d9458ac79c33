import type { IndexBatch, IndexChange } from '../batch';

export type IndexMeta = Readonly<Record<string, unknown>>;

export interface IndexApply {
  readonly batches: readonly IndexBatch[];
  readonly meta?: IndexMeta;
  readonly change?: IndexChange;
}

export interface IndexApplyResult {
  readonly seq: number;
  readonly entities: number;
  readonly props: number;
  readonly deleted: number;
}

export interface IndexQuery {
  readonly sql: string;
  readonly params?: readonly unknown[];
  /** Maximum number of rows, 500 by default. */
  readonly maxRows?: number;
  /** Maximum size of all rows together, unlimited by default. */
  readonly maxBytes?: number;
  /** Timeout in ms, 15 s by default. */
  readonly timeoutMs?: number;
}

export interface IndexQueryResult {
  readonly columns: readonly string[];
  /** Each row has its values in the order of the columns. */
  readonly rows: readonly (readonly unknown[])[];
  /** Whether there are more rows. */
  readonly truncated: boolean;
}

/** Error message for a damaged index. Code that receives this error must start the rebuild. */
export const INDEX_DAMAGED = 'The index of this model was damaged. It is being rebuilt.';
export const DISK_FULL = 'The disk is full, so the index of this model cannot be saved.';

/** Calls that the index process accepts. */
export type IndexCalls = {
  open(file: string): IndexMeta;
  close(file: string): void;
  /** Closes the index and deletes its file. */
  drop(file: string): void;
  meta(file: string): IndexMeta;
  setMeta(file: string, values: IndexMeta): void;
  apply(file: string, apply: IndexApply): IndexApplyResult;
  query(file: string, query: IndexQuery): IndexQueryResult;
  closeAll(): void;
};
