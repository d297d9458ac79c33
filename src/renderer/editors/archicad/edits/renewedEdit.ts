import { upperGuids } from '../../../../shared/cad/archicad/guids';
import { isRecord } from '../../../../shared/isRecord';
import type { PendingEdit } from '../editorTypes';

/**
 * Converts an edit that has been held since an earlier version of the app. Those versions used a `type`
 * instead of `op`, other names for some arguments, and GUIDs in Archicad's spelling.
 */
export function renewedEdit(stored: PendingEdit): PendingEdit {
  const { spec, ids, databaseId } = stored;
  if ('op' in spec) return stored;
  const { spec: old, ...named } = withUpperGuids({ spec, ids, databaseId });
  // The specs were type-checked by the version that created them.
  return { ...stored, ...named, spec: renewedSpec(old) as PendingEdit['spec'] };
}

/** Also replaces texts that consist of nothing but a GUID, which users hardly ever write. */
const withUpperGuids = <Value>(value: Value): Value =>
  JSON.parse(JSON.stringify(value).replace(/"[\da-f-]{36}"/gi, upperGuids));

function renewedSpec(old: unknown): unknown {
  return isRecord(old) && typeof old.type === 'string' ? operationOf(old.type, old) : old;
}

function operationOf(kind: string, { type, ...rest }: Readonly<Record<string, unknown>>): object {
  const { name, params, category, ops, specs, ...others } = rest;
  switch (kind) {
    case 'create':
    case 'modify':
      return { op: kind, ...rest };
    case 'ops':
      return { op: 'batch', specs: ops, ...others };
    case 'batch':
      return { op: 'batch', specs: Array.isArray(specs) ? specs.map(renewedSpec) : [], ...others };
    case 'geom':
      return { op: 'ac.geom', ...others, ...(isRecord(params) && params) };
    case 'category':
      return { op: 'ac.category', type: category, named: name, ...others };
    case 'property':
    case 'classification':
      return { op: `ac.${kind}`, named: name, ...others };
    default:
      return { op: `ac.${kind}`, ...rest };
  }
}
