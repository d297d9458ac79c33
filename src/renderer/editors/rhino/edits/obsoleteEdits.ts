import type { RhinoOp } from '../../../../shared/cad/rhino/operations';
import { isRecord } from '../../../../shared/isRecord';
import { type SetValues, withoutNewerValues } from '../../kit/edits/newerValues';
import type { RhinoQueuedEdit } from '../editorTypes';

type Fields = Readonly<Record<string, unknown>>;

/** Operations that only set the values they contain. */
const SETTING: ReadonlySet<RhinoOp['op']> = new Set<RhinoOp['op']>([
  'rh.attributes',
  'rh.visibility',
  'rh.usertext',
  'rh.doctext',
  'rh.notes',
  'rh.layer.update',
  'rh.material.update',
  'rh.linetype.current',
  'rh.light.update',
  'rh.sun',
  'rh.groundplane',
  'rh.safeframe',
  'rh.focalblur',
]);

/** Stands for the document in the ids of operations that change no objects. */
const DOCUMENT = 'document';

/**
 * Returns what a waiting edit still has to do after a newer edit has been done: null if nothing is left, and
 * the same object if they have no values in common.
 */
export function withoutNewerEdit(waiting: RhinoQueuedEdit, newer: RhinoQueuedEdit): RhinoQueuedEdit | null {
  let isSame = true;
  let left: readonly RhinoOp[] = waiting.operations;
  for (const done of newer.operations.filter(({ op }) => SETTING.has(op))) {
    left = left.flatMap((operation) => {
      if (operation.op !== done.op) return [operation];
      const values = valuesOf(operation);
      const parts = withoutNewerValues(values, valuesOf(done));
      if (parts[0] === values) return [operation];
      isSame = false;
      return parts.map((part) => withValues(operation, part));
    });
  }
  if (isSame) return waiting;
  return left.length > 0 ? { ...waiting, operations: left } : null;
}

/**
 * Returns the values by name. Values that Rhino can only set together, such as a colour and its source, are in
 * one list.
 */
function valuesOf({ op, ...rest }: RhinoOp): SetValues {
  const { ids, id, set, remove, ...others }: Fields = rest;
  const fields: Record<string, unknown[]> = {};
  const add = (name: string, entry: unknown) => {
    fields[name] = [...(fields[name] ?? []), entry];
  };
  for (const [name, value] of Object.entries(isRecord(set) ? set : {})) {
    add(op === 'rh.attributes' ? subjectOf(name) : name, ['set', name, value]);
  }
  for (const name of Array.isArray(remove) ? remove : []) add(String(name), ['remove', name]);
  for (const [name, value] of Object.entries(others)) add(name, ['', name, value]);
  // There is only one current layer, whichever layer the operation names.
  const isOfLayer = typeof id === 'string' && !('current' in others);
  return { ids: Array.isArray(ids) ? ids : [isOfLayer ? id : DOCUMENT], fields };
}

/** Returns the attribute to which a name such as "plot_color_source" belongs. */
const subjectOf = (name: string): string => name.replace(/^render_/, '').replace(/_(source|name)$/, '');

function withValues(operation: RhinoOp, { ids, fields }: SetValues): RhinoOp {
  const entries = Object.values(fields).flat() as (readonly [kind: string, name: string, value?: unknown])[];
  const ofKind = (wanted: string) =>
    entries.filter(([kind]) => kind === wanted).map(([, name, value]) => [name, value] as const);
  const set = ofKind('set');
  const remove = ofKind('remove').map(([name]) => name);
  return {
    op: operation.op,
    ...('ids' in operation && { ids }),
    ...('id' in operation && { id: operation.id }),
    ...(set.length > 0 && { set: Object.fromEntries(set) }),
    ...(remove.length > 0 && { remove }),
    ...Object.fromEntries(ofKind('')),
    // The cast is safe, because the operation only has fewer values.
  } as RhinoOp;
}
