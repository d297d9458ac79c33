import { setImmediate } from 'node:timers/promises';
import type { PlanElement } from '../../../shared/cad/plan';
import { fieldsOf, numberOr, recordsOf, textOr, textsOf } from '../../../shared/read';
import { type RevitBridge, revitRequest } from '../bridge';
import { toPlanElement } from './elements/planElement';
import { levelsOf, type PlanContext, type RevitLevel } from './stories';
import type { Fields } from './values';

const PAGE_MS = 90_000;
const MAX_WARNINGS = 10;

export interface LevelRequest {
  readonly path: string;
  readonly level: Pick<RevitLevel, 'id' | 'name'>;
  readonly context: PlanContext;
  readonly progress?: (message: string) => void;
  readonly signal?: AbortSignal;
  readonly inRevit: RevitBridge['inRevit'];
  /**
   * Port whose lock the caller holds. Without it, each page acquires the lock, so that edits can run in
   * between.
   */
  readonly lockedPort?: number;
  /** Called after each page with all elements read so far, while Revit works on the next page. */
  readonly onPage?: (elements: readonly PlanElement[]) => void;
  /** Additional fields to read a single view. */
  readonly view?: Fields;
}

export interface LevelReading {
  readonly elements: readonly PlanElement[];
  readonly headers: readonly RevitLevel[];
  /** Revision of the document when the reading began. Later changes may be missing. */
  readonly revision: string | null;
  readonly warnings: readonly string[];
}

/** Reads the plan of one level, page by page. Each page is converted while Revit works on the next one. */
export async function readRevitLevelPlan(request: LevelRequest): Promise<LevelReading> {
  const { path, level, context, progress, signal, inRevit, lockedPort, onPage, view } = request;
  const ask = async (cursor: unknown) => {
    signal?.throwIfAborted();
    const body = {
      document: { path },
      level_ids: [level.id],
      cursor,
      limit: 300,
      budget_ms: 1200,
      cut_mode: 'fast',
      ...view,
    };
    const read = (port: number) => revitRequest(port, 'POST', 'snapshot/plan', { body, timeoutMs: PAGE_MS });
    if (lockedPort !== undefined) return read(lockedPort);
    return inRevit(path, ({ port }) => read(port), 'normal', `reading ${level.name}`);
  };

  const elements: PlanElement[] = [];
  const warnings: string[] = [];
  let headers: readonly RevitLevel[] = [];
  let revision: string | null = null;
  for (let page: Promise<Fields> | null = ask(null); page; ) {
    const reply: Fields = await page;
    page = reply.next_cursor ? ask(reply.next_cursor) : null;
    // Prevents an unhandled rejection: the promise is only awaited after this page has been converted.
    page?.catch(() => {});
    // A request is only sent when this thread is idle: one turn to connect, another to send.
    await setImmediate();
    await setImmediate();
    revision ??= textOr(reply.revision, null);
    if (reply.plan) headers = levelsOf(fieldsOf(reply.plan).levels);
    for (const record of recordsOf(reply.elements)) {
      const element = toPlanElement(record, context);
      if (element) elements.push(element);
    }
    onPage?.(elements);
    const pageWarnings = textsOf(reply.warnings);
    warnings.push(...pageWarnings.slice(0, MAX_WARNINGS - warnings.length));
    const { level_done, level_total } = fieldsOf(reply.stats);
    const done = numberOr(level_done, elements.length);
    progress?.(`Reading ${level.name}… ${inThousands(done)} / ${inThousands(numberOr(level_total, done))}`);
  }
  return { elements, headers, revision, warnings };
}

const inThousands = (count: number): string => count.toLocaleString('en-US');
