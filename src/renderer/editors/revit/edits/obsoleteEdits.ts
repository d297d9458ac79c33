import { without } from '../../kit/ids';
import type { RevitPendingOp } from '../editorTypes';

/** Returns the waiting edit without the elements for which a newer edit has set the same value. */
export function withoutNewerEdit(waiting: RevitPendingOp, newer: RevitPendingOp): RevitPendingOp | null {
  const value = valueSetBy(waiting.spec);
  if (value === null || value !== valueSetBy(newer.spec)) return waiting;
  const ids = without(waiting.ids, newer.ids);
  if (ids === waiting.ids) return waiting;
  return ids.length > 0 ? { ...waiting, ids } : null;
}

/** Names the value that an edit sets. Returns null for edits that can't become obsolete, such as a move. */
function valueSetBy(spec: RevitPendingOp['spec']): string | null {
  switch (spec.type) {
    case 'set':
      return `set ${spec.key}`;
    case 'type':
    case 'pin':
    case 'workset':
    case 'text':
      return spec.type;
    default:
      return null;
  }
}
