import { isRecord } from '../../../shared/isRecord';
import { numbersOf, recordsOf } from '../../../shared/read';

/** Fields of edit batches and of Revit's responses to them. Both arrive unchecked. */

type Fields = Readonly<Record<string, unknown>>;

const READ_ONLY_OPS: ReadonlySet<unknown> = new Set([
  'revit.probe',
  'revit.lookup',
  'revit.inventory',
  'revit.details',
  'revit.query',
  'revit.view_capture',
]);

/**
 * Whether a batch only reads. Such a batch may run while the agent works in the document, and isn't written
 * to the journal.
 */
export function isReadOnlyRevitBatch({ operations }: Fields): boolean {
  const isReadOnly = (operation: unknown) => isRecord(operation) && READ_ONLY_OPS.has(operation.op);
  return Array.isArray(operations) && operations.length > 0 && operations.every(isReadOnly);
}

/** Fields in the data of a new element that hold the ids of elements it builds on. */
const REFERENCES: ReadonlySet<string> = new Set(['host_id', 'element_id', 'curve']);

/** Returns the ids of all elements that a batch changes or builds on. */
export function revitOpIds(operations: readonly Fields[]): readonly number[] {
  const named = operations.flatMap(({ element_ids }) => numbersOf(element_ids));
  const creating = operations.filter(({ op }) => op === 'revit.create');
  return unique([...named, ...creating.flatMap(({ data }) => [...referencesIn(data, '')])]);
}

function* referencesIn(value: unknown, name: string): Generator<number> {
  if (typeof value === 'number') {
    if (REFERENCES.has(name)) yield value;
  } else if (Array.isArray(value)) {
    for (const entry of value) yield* referencesIn(entry, name);
  } else if (isRecord(value)) {
    for (const [key, entry] of Object.entries(value)) yield* referencesIn(entry, key);
  }
}

/** Returns the ids of all created elements, including those that Revit added on its own, such as fittings. */
export function revitCreatedIds(reply: Fields): readonly number[] {
  return unique(
    recordsOf(reply.results).flatMap(({ created, result }) => [
      ...numbersOf(created),
      ...recordsOf(isRecord(result) ? result.secondary : null).flatMap(({ id }) => numbersOf([id])),
    ]),
  );
}

export function revitResultElementIds(reply: Fields): readonly number[] {
  return recordsOf(reply.results).flatMap(({ element_ids }) => numbersOf(element_ids));
}

/** Returns undefined if there are no warnings. */
export function revitWarningTexts(warnings: unknown): readonly string[] | undefined {
  if (!Array.isArray(warnings) || warnings.length === 0) return undefined;
  return warnings.map((warning: unknown) => {
    if (typeof warning === 'string') return warning;
    return isRecord(warning) && typeof warning.text === 'string' ? warning.text : JSON.stringify(warning);
  });
}

export const unique = (ids: readonly number[]): readonly number[] => [...new Set(ids)];
