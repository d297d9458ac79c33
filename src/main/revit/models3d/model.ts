import type { ModelChanges } from '../../cad/ModelChanges';
import type { TaskQueue } from '../../taskQueue';
import type { RevitModelFiles } from './RevitModelFiles';

/** The 3D model of one document. */
export interface Model {
  /** Of the document. */
  readonly path: string;
  readonly files: RevitModelFiles;
  readonly changes: ModelChanges<number>;
  /** Patches won't do any more. */
  needsExport: boolean;
  /** For whatever counts on the export and its patches to stay as they are. */
  readonly queue: TaskQueue;
}

type Fields = Readonly<Record<string, unknown>>;

/** A page of shapes: Revit hands them out only while it does nothing else, so others get their turn between. */
export const pageRequest = (path: string, cursor: unknown, dir: string, prefix: string): Fields => ({
  document: { path },
  detail: 'medium',
  cursor,
  limit: 150,
  budget_ms: 1500,
  output: { dir, prefix },
});

export const PAGE_MS = 120_000;

/** Where the next page begins; null after the last one. */
export const nextCursor = ({ done, next_cursor: cursor }: Fields): unknown =>
  done === true ? null : (cursor ?? null);
