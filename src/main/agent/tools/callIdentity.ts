import { sha256Of } from '../../../node/sha256';
import { compareText } from '../../../shared/compareText';
import { isRecord } from '../../../shared/isRecord';
import type { ToolExecRequest } from '../../../shared/records/tools';

/**
 * Returns a text that only requests for the same call share. A service may number the calls of each run from the
 * beginning, and may use an id twice in a run. A repeated request may list its fields in another order.
 */
export function callIdentity({ ctx, call_id, kind, payload }: ToolExecRequest): string {
  const task = JSON.stringify([kind, payload], (_name, value: unknown) =>
    isRecord(value) ? Object.fromEntries(Object.entries(value).sort(([a], [b]) => compareText(a, b))) : value,
  );
  return `${ctx?.run_id} ${call_id} ${sha256Of(task)}`;
}
