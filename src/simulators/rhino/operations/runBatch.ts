import { Refusal } from '../../frame/bridge';
import { numberOf, recordOf, recordsOf, textOf, textsOf } from '../../frame/values';
import type { ChangeSet, Document } from '../Document';
import { layerOperations } from './layers';
import { objectOperations } from './objects';
import { type Done, type Fields, refuse } from './operation';
import { tableOperations } from './tables';

const operations = { ...objectOperations, ...layerOperations, ...tableOperations };

/** Runs all operations of a batch, or none of them if one fails. */
export function runBatch(
  document: Document,
  batch: Fields,
  source: ChangeSet['source'],
): { readonly results: readonly object[]; readonly set: ChangeSet | null } {
  const requested = recordsOf(batch.operations);
  checkUnchanged(document, requested, recordOf(batch.expected));
  const results: object[] = [];
  const next = requested.reduce((state, fields) => {
    const op = textOf(fields.op);
    const run = Object.hasOwn(operations, op) ? operations[op] : undefined;
    const { state: after, result = {} }: Done = run
      ? run(state, fields)
      : refuse(`This plug-in can't carry out ${op}.`, 'unsupported');
    results.push(result);
    return after;
  }, document.state);
  return { results, set: document.change(textOf(batch.label, 'Edit'), source, next) };
}

/** Throws if one of the objects has changed since the state that the batch is based on. */
function checkUnchanged(document: Document, requested: readonly Fields[], expected: Fields): void {
  if (expected.counter === undefined) return;
  const counter = numberOf(expected.counter);
  const ids = requested.flatMap(({ ids: own, curve, source }) => [
    ...textsOf(own),
    ...textsOf([curve, source]),
  ]);
  const isReopened = typeof expected.session === 'string' && expected.session !== document.session;
  const stale = isReopened ? ids : ids.filter((id) => document.versionOf(id) > counter);
  if (isReopened || stale.length > 0) {
    throw new Refusal(409, 'stale', 'The model has changed in Rhino since.', { ids: stale });
  }
}
