import { type FocusEvent, useState } from 'react';

interface Edited<Subject> {
  readonly subject: Subject;
  readonly key: string;
}

/**
 * Returns what the fields of a panel edit, such as the selected elements. While the user is in a text field, this
 * stays the same even if the selection changes, for example because a colleague deletes an element. Otherwise the
 * text would go to other elements, or its field would disappear.
 */
export function useEditedSubject<Subject>(current: Subject, ids: readonly string[]) {
  const [held, setHeld] = useState<(Edited<Subject> & { readonly field: EventTarget }) | null>(null);
  const now = { subject: current, key: ids.join() };
  // A field that is removed or disabled gets no blur event, so the focus is checked as well.
  const isHeld = held !== null && held.field === document.activeElement && held.key !== now.key;
  const { subject, key }: Edited<Subject> = isHeld ? held : now;
  return {
    subject,
    /** Key for the fields. It closes their lists and colour pickers when other elements are selected. */
    key,
    /** Listeners for the panel. */
    listeners: {
      onFocus({ target, currentTarget }: FocusEvent) {
        setHeld(isTextFieldIn(currentTarget, target) ? { field: target, subject, key } : null);
      },
      onBlur({ relatedTarget, currentTarget }: FocusEvent) {
        // Otherwise the next field would be removed before it gets the focus.
        if (!isTextFieldIn(currentTarget, relatedTarget)) setHeld(null);
      },
    },
  };
}

/** React also passes on the events of popovers, which are not in the panel. */
const isTextFieldIn = (panel: Element, target: EventTarget | null): boolean =>
  target instanceof HTMLInputElement && target.type === 'text' && panel.contains(target);
