import type { RevitJournalLine } from '../../../../shared/cad/revit/link';
import { countLabel } from '../../../kit/text/text';
import type { RevitHistoryEntry } from '../editorTypes';

type Category = 'change' | 'undo' | 'redo' | 'save';

/** A row in the history. */
export interface HistoryRow {
  readonly key: string;
  readonly t: string;
  readonly source: RevitHistoryEntry['source'];
  readonly text: string;
  /** Whether the text is the label that an editor gave to the change. */
  readonly labelled: boolean;
  /** Whether Dolva named the step in Revit. Such technical names are not shown to the user. */
  readonly isOwnStep: boolean;
  /** Number of affected elements. `created` is the number of new ones. */
  readonly ids: number;
  readonly created: number;
  readonly result: RevitHistoryEntry['result'];
  readonly revision: string | null;
  readonly category: Category;
  /** For undo and redo steps: the affected change, if it is known. */
  readonly step?: string;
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

/** Matches the names that Dolva gives to steps in Revit if the edit has no label. */
const OWN_STEP = /^Dolva: /;
const OPERATIONS: Readonly<Record<string, string | undefined>> = {
  'revit.create': 'Create',
  'revit.update': 'Change',
  'revit.delete': 'Delete',
};

function inWords(name: string, ids: RevitHistoryEntry['ids']): string {
  const plain = name.replace(OWN_STEP, '');
  const done = OPERATIONS[plain];
  return done ? `${done} ${countLabel(ids.length, 'element')}` : plain;
}

function revitHistoryText(entry: RevitHistoryEntry): string {
  const { label, transactions = [], kind, result, op, ids } = entry;
  if (label) return label;
  if (transactions.length > 0) return transactions.map((name) => inWords(name, ids)).join(', ');
  if (kind === 'save') return result === 'failed' ? 'Save' : 'Saved';
  // A failed undo or redo is recorded with the name of its operation only.
  return op && op !== `revit.${kind}` ? inWords(op, ids) : (KIND_TEXTS[kind] ?? kind);
}

/** Requests that are still open. Revit reports them once they are done. */
const OPEN_RESULTS: ReadonlySet<RevitHistoryEntry['result']> = new Set(['requested', 'posted']);

/**
 * Returns the rows, newest first. An edit recorded by the editor and Revit's report of the same change are
 * merged into one row.
 */
export function revitHistoryRows(entries: readonly RevitHistoryEntry[]): readonly HistoryRow[] {
  const rows: HistoryRow[] = [];
  for (const [at, entry] of entries.toReversed().entries()) {
    if (OPEN_RESULTS.has(entry.result)) continue;
    const row = rowOf(entry, at);
    const newer = rows.at(-1);
    if (newer && isSameChange(newer, row)) rows[rows.length - 1] = merged(newer, row, entry);
    else if (!newer || !isRepeatedBy(newer, row)) rows.push(row);
  }
  return withStepsNamed(rows);
}

/** Adds the name of the affected change to undo and redo steps. */
function withStepsNamed(rows: readonly HistoryRow[]): readonly HistoryRow[] {
  const done: string[] = [];
  const undone: string[] = [];
  const named = rows.toReversed().map((row) => {
    const { category, text, isOwnStep } = row;
    if (hasFailed(row) || category === 'save') return row;
    if (category === 'change') {
      done.push(text);
      undone.length = 0;
      return row;
    }
    const [from, to, word] = category === 'undo' ? [done, undone, 'Undo'] : [undone, done, 'Redo'];
    const last = from.pop();
    const step = isOwnStep || text === word ? last : text;
    if (last !== undefined) to.push(last);
    return step ? { ...row, text: `${word} ${step}`, step } : { ...row, text: word };
  });
  return named.reverse();
}

function rowOf(entry: RevitHistoryEntry, at: number): HistoryRow {
  const { t, source, label, ids, created = [], result, revision_after: revision = null, kind, op } = entry;
  return {
    key: `${t}:${at}`,
    t,
    source,
    result,
    revision,
    text: revitHistoryText(entry),
    labelled: Boolean(label),
    isOwnStep: OWN_STEP.test(op ?? ''),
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

const hasFailed = ({ result }: Pick<HistoryRow, 'result'>) => result === 'failed' || result === 'refused';

/**
 * Whether the newer row repeats a failed one. Revit refuses to delete elements with dependent elements at first, and
 * the editor then repeats the edit. Other failures are recorded by the core and by the page.
 */
const isRepeatedBy = (newer: HistoryRow, row: HistoryRow): boolean =>
  hasFailed(row) && row.text === newer.text && row.source === newer.source;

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

/** Returns the change that Undo would revert: the latest one that has not been undone. */
export function undoableRow(rows: readonly HistoryRow[]): HistoryRow | undefined {
  let undone = 0;
  for (const row of rows) {
    if (hasFailed(row) || row.category === 'save') continue;
    if (row.category === 'undo') undone++;
    else if (undone === 0) return row;
    else undone--;
  }
  return undefined;
}

const isKind = (kind: unknown): kind is RevitHistoryEntry['kind'] =>
  typeof kind === 'string' && Object.hasOwn(CATEGORIES, kind);

const keyOf = ({ t, kind, result }: RevitHistoryEntry) => `${t}|${kind}|${result}`;

/** Merges the journal of the document with the entries of this tab. */
export function withJournal(
  journal: readonly RevitJournalLine[],
  own: readonly RevitHistoryEntry[],
): readonly RevitHistoryEntry[] {
  // Scripts of the agent write to the journal as well, so fields may be missing.
  const journalEntries = journal.flatMap(({ kind, ids, source = 'revit', result = 'observed', ...line }) => {
    if (!isKind(kind)) return [];
    const { op, label, ...rest } = line;
    const texts = { ...(op && { op }), ...(label && { label }) };
    return { ...rest, ...texts, kind, source, result, ids: Array.isArray(ids) ? ids : [] };
  });
  const known = new Set(journalEntries.map(keyOf));
  const entries = [...journalEntries, ...own.filter((entry) => !known.has(keyOf(entry)))];
  return entries.sort((a, b) => (a.t < b.t ? -1 : a.t > b.t ? 1 : 0));
}
