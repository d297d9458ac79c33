import type { RevitActiveView, RevitDocument, RevitEvent } from '../../../shared/cad/revit/link';
import { isRecord } from '../../../shared/isRecord';
import { fieldsOf, numbersOf, textOr, textsOf } from '../../../shared/read';

type Fields = Readonly<Record<string, unknown>>;

/** An event that Revit posts when something happens to a document. */
export interface PostedEvent {
  readonly name: string;
  readonly path: unknown;
  readonly serial: RevitDocument['serial'];
  readonly isWorkshared: boolean | null;
  /** Revision after the change. */
  readonly revision: string | null;
  readonly data: Fields;
}

/** Returns null if the event names no document. */
export function postedEventOf(posted: unknown): PostedEvent | null {
  if (!isRecord(posted) || typeof posted.event !== 'string' || !isRecord(posted.document)) return null;
  const { event: name, revision, data } = posted;
  const { path, serial, is_workshared: isWorkshared } = posted.document;
  return {
    name,
    path,
    serial: typeof serial === 'number' || typeof serial === 'string' ? serial : null,
    isWorkshared: typeof isWorkshared === 'boolean' ? isWorkshared : null,
    revision: textOr(revision, null),
    data: fieldsOf(data),
  };
}

export interface PostedChange extends Pick<RevitEvent, 'transactions' | 'operation'> {
  /** Ids of new and modified elements. */
  readonly changed: readonly number[];
  readonly added: readonly number[];
  readonly deleted: readonly number[];
  /** Whether the change undid or redid an earlier one. Null for a new change. */
  readonly step: 'undo' | 'redo' | null;
  /** Whether the agent's scripts made the change. */
  readonly isAgents: boolean;
  /** Whether Revit shortened the list of ids. */
  readonly isCut: boolean;
}

export function changeOf({ added, modified, deleted, ...data }: Fields): PostedChange {
  const { transactions, operation } = data;
  return {
    changed: [...numbersOf(added), ...numbersOf(modified)],
    added: numbersOf(added),
    deleted: numbersOf(deleted),
    transactions: textsOf(transactions),
    operation: textOr(operation, null),
    step: operation === 'TransactionUndone' ? 'undo' : operation === 'TransactionRedone' ? 'redo' : null,
    isAgents: Boolean(data.dolva),
    isCut: data.truncated === true,
  };
}

export function activeViewOf(view: unknown): RevitActiveView | null {
  if (!isRecord(view) || typeof view.id !== 'number') return null;
  const { id, name, type, level_id: level } = view;
  return {
    id,
    name: textOr(name, ''),
    type: textOr(type, ''),
    level_id: typeof level === 'number' ? level : null,
  };
}
