import type { FieldChoice } from '../shared/guestWire';
import { afterPage, elementOf } from './afterPage';
import { sendToHost } from './sendToHost';

type Field = HTMLSelectElement | HTMLInputElement;

const PICKED = /^(?:color|date|datetime-local|month|time|week)$/;
const LIMITS = ['min', 'max', 'step'] as const;
/** Width in px of the button at the end of a date field. */
export const PICKER_BUTTON = 28;

let asked: Field | null = null;
let isFilledIn = false;
/** Position of the last click in this frame. The app knows it as well, but not the position of the frame. */
let pressedAt = { x: 0, y: 0 };

export const isFilled = (): boolean => isFilledIn;

/**
 * Reports lists and pickers to the app, which shows its own. The browser would open them in separate,
 * invisible windows.
 */
export function followFields(): void {
  addEventListener(
    'input',
    () => {
      if (!isFilledIn) sendToHost('filled');
      isFilledIn = true;
    },
    true,
  );
  addEventListener(
    'mousedown',
    ({ clientX: x, clientY: y }) => {
      pressedAt = { x, y };
    },
    true,
  );
  afterPage('mousedown', (event) => {
    const field = fieldOf(event);
    if (event.button !== 0 || !field) return;
    const isOnButton = field instanceof HTMLSelectElement || field.type === 'color';
    if (!isOnButton && event.clientX < field.getBoundingClientRect().right - PICKER_BUTTON) return;
    event.preventDefault();
    ask(field);
  });
  // Colour pickers open on a click, all others on `mousedown`.
  afterPage('click', (event) => {
    const field = fieldOf(event);
    if (field instanceof HTMLInputElement && field.type === 'color') event.preventDefault();
  });
  afterPage('keydown', (event) => {
    const field = fieldOf(event);
    if (!field || !opensPicker(event, field)) return;
    event.preventDefault();
    ask(field);
  });
  // The page has called `showPicker`. Without a response, the browser's own function is called.
  addEventListener('dolva-show-picker', (event) => {
    const field = fieldOf(event);
    if (!field) return;
    event.preventDefault();
    ask(field);
  });
}

function opensPicker({ key, altKey }: KeyboardEvent, field: Field): boolean {
  const isArrow = key === 'ArrowDown' || key === 'ArrowUp';
  if (key === ' ' || key === 'F4' || (altKey && isArrow)) return true;
  const isMac = navigator.platform.startsWith('Mac');
  return field instanceof HTMLSelectElement && (isMac ? isArrow : key === 'Enter');
}

export function pick(value: string): void {
  if (asked) fill(asked, value);
}

/** Changes the value of a field as if the user had done it. For a select, the value is the index of the option. */
export function fill(field: Field, value: string): void {
  if (field instanceof HTMLSelectElement) field.selectedIndex = Number(value);
  else field.value = value;
  for (const type of ['input', 'change']) field.dispatchEvent(new Event(type, { bubbles: true }));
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

function ask(field: Field): void {
  asked = field;
  field.focus();
  const { x, y, width, height } = field.getBoundingClientRect();
  const isSelect = field instanceof HTMLSelectElement;
  sendToHost('field', {
    around: { x: x - pressedAt.x, y: y - pressedAt.y, width, height },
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
