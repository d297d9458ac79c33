import { isRecord } from '../../../../shared/isRecord';
import type { EditSpec } from '../editorTypes';

/**
 * An edit that has waited since an earlier version of the app. Those had a `type` and not the operation's name, and
 * called some of their arguments otherwise.
 */
export function renewedSpec(kept: unknown): EditSpec {
  if (!isRecord(kept) || typeof kept.type !== 'string' || 'op' in kept) return kept as EditSpec;
  // Each of them was checked by the compiler when it was made.
  return operationOf(kept.type, kept) as EditSpec;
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
