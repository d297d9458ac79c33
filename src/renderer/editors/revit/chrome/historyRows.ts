import type { RevitJournalLine } from '../../../../shared/cad/revit/link';
import type { RevitHistoryEntry } from '../editorTypes';

type Category = 'change' | 'undo' | 'redo' | 'save';

/** A line of the history. */
export interface HistoryRow {
  readonly key: string;
  readonly t: string;
  readonly source: RevitHistoryEntry['source'];
  readonly text: string;
  /** The text is what an editor called it. */
  readonly labelled: boolean;
  /** How many elements it touched, and how many it made. */
  readonly ids: number;
  readonly created: number;
  readonly result: RevitHistoryEntry['result'];
  readonly revision: string | null;
  readonly category: Category;
}

const CATEGORIES: Readonly<Record<RevitHistoryEntry['kind'], Category>> = {
  ops: 'change',
  'doc-changed': 'change',
  undo: 'undo',
  redo: 'redo',
  save: 'save',
  saved: 'save',
  synced: 'save',
  'doc-saved': 'save',
  'doc-synced': 'save',
};

const KIND_TEXTS: Readonly<Partial<Record<RevitHistoryEntry['kind'], string>>> = {
  saved: 'Saved',
  'doc-saved': 'Saved',
  undo: 'Undo',
  redo: 'Redo',
  synced: 'Synchronized with central',
  'doc-synced': 'Synchronized with central',
};

export function revitHistoryText({ label, transactions = [], kind, result, op }: RevitHistoryEntry): string {
  if (label) return label;
  if (transactions.length > 0) return transactions.join(', ');
  if (kind === 'save') return result === 'failed' ? 'Save' : 'Saved';
  return op || KIND_TEXTS[kind] || kind;
}

/** The newest first. What the editor noted and what Revit then reported of the same change is one row. */
export function revitHistoryRows(entries: readonly RevitHistoryEntry[]): readonly HistoryRow[] {
  const rows: HistoryRow[] = [];
  for (const [at, entry] of entries.toReversed().entries()) {
    if (entry.result === 'requested') continue;
    const row = rowOf(entry, at);
    const newer = rows.at(-1);
    if (newer && isSameChange(newer, row)) rows[rows.length - 1] = merged(newer, row, entry);
    else rows.push(row);
  }
  return rows;
}

function rowOf(entry: RevitHistoryEntry, at: number): HistoryRow {
  const { t, source, label, ids, created = [], result, revision_after: revision = null, kind } = entry;
  return {
    key: `${t}:${at}`,
    t,
    source,
    result,
    revision,
    text: revitHistoryText(entry),
    labelled: Boolean(label),
    ids: ids.length,
    created: created.length,
    category: CATEGORIES[kind],
  };
}

const isSameChange = (newer: HistoryRow, row: HistoryRow): boolean =>
  row.revision !== null &&
  row.revision === newer.revision &&
  row.category === newer.category &&
  (row.source === newer.source || [row.source, newer.source].includes('editor'));

function merged(newer: HistoryRow, row: HistoryRow, { transactions = [] }: RevitHistoryEntry): HistoryRow {
  const text = row.labelled
    ? row.text
    : newer.labelled || transactions.length === 0
      ? newer.text
      : transactions.join(', ');
  return {
    ...newer,
    text,
    labelled: newer.labelled || row.labelled,
    ids: Math.max(newer.ids, row.ids),
    created: Math.max(newer.created, row.created),
    source: row.source === 'editor' ? 'editor' : newer.source,
  };
}

/** The latest change, unless the latest attempt came to nothing. */
export const undoableRow = (rows: readonly HistoryRow[]): HistoryRow | undefined =>
  rows.find(({ category, result }) => category !== 'save' && !UNDONE.has(result));

const UNDONE: ReadonlySet<HistoryRow['result']> = new Set(['failed', 'refused', 'posted']);

const isKind = (kind: unknown): kind is RevitHistoryEntry['kind'] =>
  typeof kind === 'string' && Object.hasOwn(CATEGORIES, kind);

const keyOf = ({ t, kind, result }: RevitHistoryEntry) => `${t}|${kind}|${result}`;

/** The document's journal together with what this tab has noted itself. */
export function withJournal(
  journal: readonly RevitJournalLine[],
  own: readonly RevitHistoryEntry[],
): readonly RevitHistoryEntry[] {
  // Scripts of the agent write to it as well, and not always all of it.
  const told = journal.flatMap(({ kind, ids, source = 'revit', result = 'observed', ...line }) => {
    if (!isKind(kind)) return [];
    const { op, label, ...rest } = line;
    const texts = { ...(op && { op }), ...(label && { label }) };
    return { ...rest, ...texts, kind, source, result, ids: Array.isArray(ids) ? ids : [] };
  });
  const known = new Set(told.map(keyOf));
  const entries = [...told, ...own.filter((entry) => !known.has(keyOf(entry)))];
  return entries.sort((a, b) => (a.t < b.t ? -1 : a.t > b.t ? 1 : 0));
}
