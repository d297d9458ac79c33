import { afterPage } from './afterPage';
import { sendToHost } from './sendToHost';

/** Time in ms after a click or Enter in which a form counts as being sent by the user. */
const SENDING_MS = 1000;

/**
 * Reports why the browser refuses to send a form. It would say so in a separate, invisible window beside the
 * field.
 */
export function followInvalidFields(): void {
  let pressedAt = Number.NEGATIVE_INFINITY;
  const notePress = (event: Event) => {
    if (!(event instanceof KeyboardEvent) || event.key === 'Enter') pressedAt = event.timeStamp;
  };
  for (const type of ['click', 'keydown']) addEventListener(type, notePress, true);
  afterPage('invalid', ({ target, timeStamp }) => {
    if (timeStamp - pressedAt > SENDING_MS) return;
    // The browser focuses the field that it explains. Pages that only check their fields focus none.
    setTimeout(() => {
      if (isFormField(target) && target.matches(':focus')) {
        sendToHost('invalid', nameOf(target), target.validationMessage);
      }
    });
  });
}

type FormField = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

const isFormField = (target: EventTarget | null): target is FormField =>
  target instanceof HTMLInputElement ||
  target instanceof HTMLSelectElement ||
  target instanceof HTMLTextAreaElement;

function nameOf(field: FormField): string {
  // A label may contain its field, and the text of a select consists of all its options.
  const parts = [...(field.labels?.[0]?.childNodes ?? [])].filter((node) => !node.contains(field));
  const label = parts.map((node) => node.textContent).join('');
  return (label || field.ariaLabel || field.getAttribute('placeholder') || '').trim();
}
