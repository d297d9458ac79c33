import type { ModelChanges } from '../../cad/live/ModelChanges';
import type { TaskQueue } from '../../taskQueue';
import type { RevitModelFiles } from './RevitModelFiles';

/** State of the 3D model of one document. */
export interface Model {
  /** Path of the document. */
  readonly path: string;
  readonly files: RevitModelFiles;
  readonly changes: ModelChanges<number>;
  /** Whether patches no longer suffice, so that the model must be exported again. */
  needsExport: boolean;
  /** Queue for tasks during which the export and its patches must not change. */
  readonly queue: TaskQueue;
  /**
   * Queue for requests of the whole model, so that the user's and the agent's don't export into the same folder
   * at the same time.
   */
  readonly preparations: TaskQueue;
}

type Fields = Readonly<Record<string, unknown>>;

/**
 * Returns the request for one page of geometry. Revit does nothing else while it exports a page, so pages are
 * small and other requests run in between.
 */
export const pageRequest = (path: string, cursor: unknown, dir: string, prefix: string): Fields => ({
  document: { path },
  detail: 'medium',
  cursor,
  limit: 150,
  budget_ms: 1500,
  output: { dir, prefix },
});

export const PAGE_MS = 120_000;

/** Returns the cursor of the next page, or null after the last one. */
export const nextCursor = ({ done, next_cursor: cursor }: Fields): unknown =>
  done === true ? null : (cursor ?? null);
