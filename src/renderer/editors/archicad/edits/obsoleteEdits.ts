import type { ArchicadOp } from '../../../../shared/cad/archicad/operations';
import type { PlanDocument } from '../../../../shared/cad/plan';
import { type SetValues, withoutNewerValues } from '../../kit/edits/newerValues';
import { union, without } from '../../kit/ids';
import type { PendingEdit } from '../editorTypes';
import { elementTypesOf, operationsOf } from './operations';

/** Values that an operation sets, and how to make the same operation with fewer of them. */
interface Setter {
  /** Operations set the same values only if their subjects are the same. */
  readonly subject: string;
  readonly values: SetValues;
  readonly withValues: (values: SetValues) => ArchicadOp;
}

/** Stands for the project in the ids of operations that change no elements. */
const PROJECT = ['project'];

/**
 * Returns what a waiting edit still has to do after a newer edit has been done: null if nothing is left, and
 * the same object if they have no values in common. `refused` are the elements that the newer edit has left as
 * they were.
 */
export function withoutNewerEdit(
  waiting: PendingEdit,
  newer: PendingEdit,
  refused: readonly string[],
  plan: PlanDocument | null,
): PendingEdit | null {
  if (waiting.spec.op === 'create') return waiting;
  const types = elementTypesOf(plan, union(waiting.ids, newer.ids));
  const setters = operationsOf(newer.spec, newer.ids, types).flatMap((op) => setterOf(op) ?? []);
  let left = operationsOf(waiting.spec, waiting.ids, types);
  let isSame = true;
  for (const { subject, values } of setters) {
    const done = { ...values, ids: without(values.ids, refused) };
    left = left.flatMap((op) => {
      const setter = setterOf(op);
      if (setter?.subject !== subject) return [op];
      const parts = withoutNewerValues(setter.values, done);
      if (parts[0] === setter.values) return [op];
      isSame = false;
      return parts.map(setter.withValues);
    });
  }
  if (isSame) return waiting;
  if (left.length === 0) return null;
  const ids = waiting.ids.filter((id) => left.some((op) => !('ids' in op) || op.ids.includes(id)));
  return { ...waiting, ids, spec: { op: 'batch', label: waiting.label, specs: left } };
}

function setterOf(op: ArchicadOp): Setter | null {
  const single = (subject: string, ids: readonly string[]): Setter => ({
    subject,
    values: { ids, fields: { value: true } },
    withValues: (values) => ({ ...op, ids: values.ids }) as ArchicadOp,
  });
  switch (op.op) {
    case 'ac.modify':
      return {
        subject: op.op,
        values: { ids: op.ids, fields: op.fields },
        withValues: ({ ids, fields }) => ({ ...op, ids, fields }),
      };
    case 'ac.header':
      return {
        subject: op.op,
        values: { ids: op.ids, fields: { ...op.set } },
        withValues: ({ ids, fields }) => ({ ...op, ids, set: fields }),
      };
    case 'ac.geom':
      return op.command === 'setGeometry' ? single('geometry', op.ids) : null;
    case 'ac.property':
      return single(`property ${op.propertyId}`, op.ids);
    case 'ac.classification':
      return single(`classification ${op.systemId}`, op.ids);
    case 'ac.category':
      return single(`category ${op.type}`, op.ids);
    case 'ac.libPart':
      return single(op.op, op.ids);
    case 'ac.lock':
    case 'ac.unlock':
      return single('lock', op.ids);
    case 'ac.gdl':
    case 'ac.marker': {
      const { params } = op;
      return {
        subject: op.op,
        values: { ids: op.ids, fields: Object.fromEntries(params.map(({ name }) => [name, true])) },
        withValues: ({ ids, fields }) => ({
          ...op,
          ids,
          params: params.filter(({ name }) => name in fields),
        }),
      };
    }
    case 'ac.prefs':
      return {
        subject: op.op,
        values: { ids: PROJECT, fields: op.set },
        withValues: ({ fields }) => ({ ...op, set: fields }),
      };
    default:
      return null;
  }
}
