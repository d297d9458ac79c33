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

export interface IndexRead {
  readonly sql: string;
  readonly params: readonly unknown[];
  readonly maxRows: number;
  /** Of all rows together; without it they may have any size. */
  readonly maxBytes?: number | undefined;
}

export interface IndexQueryResult {
  readonly columns: readonly string[];
  /** The values in the order of the columns. */
  readonly rows: readonly (readonly unknown[])[];
  /** There was at least one more row. */
  readonly truncated: boolean;
}

/** Whoever gets it sees to it. */
export const INDEX_DAMAGED = 'The index of this model was damaged. It is being built anew.';
export const DISK_FULL = 'There is no room left on the disk for the index of this model.';

/** What the process of the indexes can be asked. */
export type IndexCalls = {
  open(file: string): IndexMeta;
  close(file: string): void;
  /** Deletes the file, too. */
  drop(file: string): void;
  meta(file: string): IndexMeta;
  setMeta(file: string, values: IndexMeta): void;
  apply(file: string, apply: IndexApply): IndexApplyResult;
  query(file: string, read: IndexRead): IndexQueryResult;
  closeAll(): void;
};
