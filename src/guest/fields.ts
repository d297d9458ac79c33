import type { FieldChoice } from '../shared/guestWire';
import { afterPage, elementOf } from './afterPage';
import { sendToHost } from './sendToHost';

type Field = HTMLSelectElement | HTMLInputElement;

const PICKED = /^(?:color|date|datetime-local|month|time|week)$/;
const LIMITS = ['min', 'max', 'step'] as const;
/** Width in px of the button at the end of a date field. */
const PICKER_BUTTON = 28;

let asked: Field | null = null;
let isFilledIn = false;

export const isFilled = (): boolean => isFilledIn;

/**
 * Reports lists and pickers to the app, which shows its own. The browser would open them in separate,
 * invisible windows.
 */
export function followFields(): void {
  addEventListener(
    'input',
    () => {
      isFilledIn = true;
    },
    true,
  );
  afterPage('mousedown', (event) => {
    const field = fieldOf(event);
    if (event.button !== 0 || !field) return;
    const { x, y, right } = field.getBoundingClientRect();
    const isOnButton = field instanceof HTMLSelectElement || field.type === 'color';
    if (!isOnButton && event.clientX < right - PICKER_BUTTON) return;
    event.preventDefault();
    ask(field, event.clientX - x, event.clientY - y);
  });
  // Colour pickers open on a click, all others on `mousedown`.
  afterPage('click', (event) => {
    const field = fieldOf(event);
    if (field instanceof HTMLInputElement && field.type === 'color') event.preventDefault();
  });
  afterPage('keydown', (event) => {
    const field = fieldOf(event);
    const opens = event.key === ' ' || event.key === 'F4' || (event.altKey && event.key === 'ArrowDown');
    if (!opens || !field) return;
    event.preventDefault();
    ask(field, 0, 0);
  });
}

export function pick(value: string): void {
  if (!asked) return;
  if (asked instanceof HTMLSelectElement) asked.selectedIndex = Number(value);
  else asked.value = value;
  for (const type of ['input', 'change']) asked.dispatchEvent(new Event(type, { bubbles: true }));
}

function fieldOf(event: Event): Field | null {
  const element = elementOf(event);
  if (element instanceof HTMLInputElement) {
    return PICKED.test(element.type) && !element.readOnly && !element.disabled ? element : null;
  }
  const select = element?.closest('select');
  if (!select || select.disabled || select.multiple || select.size > 1) return null;
  // Selects with this appearance open inside the page.
  return getComputedStyle(select).getPropertyValue('appearance') === 'base-select' ? null : select;
}

function ask(field: Field, offsetX: number, offsetY: number): void {
  asked = field;
  field.focus();
  const { width, height } = field.getBoundingClientRect();
  const isSelect = field instanceof HTMLSelectElement;
  sendToHost('field', {
    around: { x: -offsetX, y: -offsetY, width, height },
    type: isSelect ? 'select' : field.type,
    value: isSelect ? String(field.selectedIndex) : field.value,
    choices: isSelect ? [...field.options].map(choiceOf) : [],
    limits: Object.fromEntries(
      LIMITS.flatMap((name) => {
        const value = field.getAttribute(name);
        return value === null ? [] : [[name, value]];
      }),
    ),
  });
}

function choiceOf({ label, disabled, parentElement }: HTMLOptionElement): FieldChoice {
  const group = parentElement instanceof HTMLOptGroupElement ? parentElement : null;
  return { label, disabled: disabled || group?.disabled === true, group: group?.label ?? '' };
}
