import { toast } from 'sonner';
import type { FieldContext, FieldValue, InfoField } from '../../editorTypes';
import { VARIES_TEXT } from '../../fields/fields';
import { refusalOfValue, sharedFieldValue } from '../../fields/selectionFields';
import type { ShownSetting } from './settings';

/** Converts a field to a setting for display. `take` is called with valid values only. */
export function fieldSetting(
  field: InfoField,
  context: FieldContext,
  writeBlock: string | null,
  take: (value: FieldValue) => Promise<boolean> | boolean,
): ShownSetting {
  const { key, label, kind, options, blocked, clearable } = field;
  const shared = sharedFieldValue(field, context);
  const value = shared.kind === 'known' ? shared.value : null;
  const isOff = clearable === true && value === '';
  return {
    key,
    label,
    kind,
    value: isOff ? null : value,
    placeholder: isOff ? 'Off' : shared.kind === 'varies' ? VARIES_TEXT : '—',
    options: options?.(context) ?? [],
    blocked: writeBlock ?? blocked?.(context) ?? null,
    ...(clearable && { emptyLabel: 'Off' }),
    commit(next) {
      const entered = typeof next === 'boolean' ? String(next) : (next ?? '');
      const refusal = refusalOfValue(field, entered, context);
      if (refusal !== null) toast.message(refusal, { id: 'typed' });
      return refusal === null && take(entered);
    },
  };
}
