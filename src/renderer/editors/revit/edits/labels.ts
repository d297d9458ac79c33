import { countLabel } from '../../../kit/text/text';
import type { RevitEditSpec } from '../editorTypes';

/** Returns the name of an edit for messages and the history. */
export function revitEditLabel(edit: RevitEditSpec, ids: readonly string[]): string {
  const elements = countLabel(ids.length, 'element');
  switch (edit.type) {
    case 'set':
      return `Set ${edit.name ?? edit.key}${ids.length > 1 ? ` on ${elements}` : ''}`;
    case 'type':
      return `Change type to ${edit.typeName}`;
    case 'move':
      return `Move ${elements}`;
    case 'rotate':
      return `Rotate ${elements} by ${edit.angleDeg}°`;
    case 'pin':
      return `${edit.pinned ? 'Pin' : 'Unpin'} ${elements}`;
    case 'workset':
      return `Move ${elements} to workset ${edit.name ?? edit.id}`;
    case 'text':
      return 'Edit Text';
    case 'delete':
      return `Delete ${elements}`;
  }
}
