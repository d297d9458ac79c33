import { readPartialDetails } from '../../../shared/cad/revit/details';
import type { RevitOpsReply } from '../../../shared/cad/revit/operations';
import { flag, listOf, number, partOf, type Read, record, text } from '../../../shared/read';

type Fields = Readonly<Record<string, unknown>>;

const ids = listOf(number);

const warnings = listOf((value) => (typeof value === 'string' ? value : partOf({ code: text, text })(value)));

const error = partOf({
  code: text,
  message: text,
  detail: partOf({ cascade: ids, problems: listOf(partOf({ path: text })), candidates: listOf(text) }),
});

const outcome = partOf({
  status: text,
  created: ids,
  element_ids: ids,
  readback: listOf(readPartialDetails),
  warnings,
  error,
  result: partOf({ secondary: listOf(partOf({ id: number })), deleted: ids, items: listOf(record) }),
});

/**
 * Reads the outcome of each operation. Outcomes belong to operations by their index, so unreadable ones
 * become empty records.
 */
const outcomes: Read<readonly Fields[]> = (value) =>
  Array.isArray(value) ? value.map((entry) => outcome(entry) ?? {}) : undefined;

const reply = partOf({
  applied: flag,
  replayed: flag,
  results: outcomes,
  failed_index: number,
  warnings,
  revision_before: text,
  revision_after: text,
  revision: text,
  posted: flag,
  saved: flag,
  synced: flag,
});

/**
 * Reads the response to a batch, an undo or a save. The bridge sends `null` for missing values, but pages
 * expect the fields to be left out.
 */
export const readOpsReply = (value: Fields): RevitOpsReply & Fields => reply(value) ?? {};
