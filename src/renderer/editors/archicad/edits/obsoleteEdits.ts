import type { ArchicadOp } from '../../../../shared/cad/archicad/operations';
import type { PlanDocument } from '../../../../shared/cad/plan';
import { isRecord } from '../../../../shared/isRecord';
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

type Fields = Readonly<Record<string, unknown>>;

/** Settings that lose their meaning once another one has been set, keyed by that one. */
const REPLACED: Readonly<Record<string, readonly string[]>> = {
  structureType: ['buildingMaterialId', 'compositeId', 'profileId'],
  height: ['relativeTopStory', 'topOffset'],
  relativeTopStory: ['height'],
};

/** Returns fields that also name what they replace. Overrides are replaced as a whole, so they have no parts. */
function withReplaced(fields: Fields): Fields {
  // A wall that is no longer linked to a story above has a height of its own.
  const names = Object.keys(fields).filter((name) => name !== 'relativeTopStory' || fields[name] !== 0);
  const replaced = names.flatMap((name) => REPLACED[name] ?? []).map((name) => [name, null] as const);
  const given = Object.entries(fields).map(
    ([name, value]) => [name, isRecord(value) && 'overridden' in value ? null : value] as const,
  );
  return Object.fromEntries([...replaced, ...given]);
}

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
    const fields = subject === 'ac.modify' ? withReplaced(values.fields) : values.fields;
    const done = { ids: without(values.ids, refused), fields };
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
