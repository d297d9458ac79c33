import { afterPage, elementOf } from './afterPage';
import { fill, PICKER_BUTTON } from './fields';

interface Suggestions {
  readonly host: HTMLElement;
  readonly lines: readonly HTMLElement[];
  /** Index of the line that Enter chooses, or -1. */
  active: number;
}

/** In number fields, the arrow keys change the value. */
const TEXT_TYPES = /^(?:email|search|tel|text|url)$/;
const STYLE = `
  :host { all: initial; position: fixed; inset: auto; margin: 0; padding: 2px; box-sizing: border-box;
    max-height: 240px; overflow: auto; border: 1px solid GrayText; background: Canvas; color: CanvasText }
  div { display: flex; justify-content: space-between; gap: 16px; padding: 4px 6px; white-space: nowrap }
  div:hover, .active { background: Highlight; color: HighlightText }
  span:empty { display: none }`;
const sheet = new CSSStyleSheet();
sheet.replaceSync(STYLE);

let shown: Suggestions | null = null;

/**
 * Shows the suggestions of text fields (`datalist`) inside the page. The browser would need a separate, invisible
 * window for them.
 */
export function followSuggestions(): void {
  addEventListener('input', (event) => event.isTrusted && showFor(fieldOf(event)), true);
  afterPage('mousedown', (event) => {
    const field = fieldOf(event);
    if (!field || event.button !== 0) return;
    const isOnButton = event.clientX > field.getBoundingClientRect().right - PICKER_BUTTON;
    if (shown) hide();
    else if (isOnButton || field.matches(':focus')) showFor(field);
  });
  afterPage('keydown', (event) => {
    const field = fieldOf(event);
    if (field && pressed(field, event.key)) event.preventDefault();
  });
  addEventListener('dolva-show-picker', (event) => {
    const field = fieldOf(event);
    if (!field) return;
    event.preventDefault();
    showFor(field);
  });
  addEventListener('focusout', hide, true);
  addEventListener('scroll', ({ target }) => target !== shown?.host && hide(), true);
  addEventListener('resize', hide);
}

/** Returns whether the key was meant for the suggestions. */
function pressed(field: HTMLInputElement, key: string): boolean {
  const step = { ArrowDown: 1, ArrowUp: -1 }[key];
  if (!shown) return step !== undefined && showFor(field);
  const { lines, active } = shown;
  if (step) {
    const next = (active + step + lines.length) % lines.length;
    shown.active = active < 0 && step < 0 ? lines.length - 1 : next;
    for (const [index, line] of lines.entries()) line.classList.toggle('active', index === shown.active);
    lines[shown.active]?.scrollIntoView({ block: 'nearest' });
    return true;
  }
  const chosen = key === 'Enter' ? lines[active] : undefined;
  chosen?.click();
  if (key === 'Enter' || key === 'Escape') hide();
  return chosen !== undefined || key === 'Escape';
}

function fieldOf(event: Event): HTMLInputElement | null {
  const field = elementOf(event);
  if (!(field instanceof HTMLInputElement) || !field.list || !TEXT_TYPES.test(field.type)) return null;
  return field.readOnly || field.disabled ? null : field;
}

/** Returns whether there are suggestions for the text of the field. */
function showFor(field: HTMLInputElement | null): boolean {
  hide();
  const typed = field?.value.toLowerCase() ?? '';
  const options = [...(field?.list?.options ?? [])].filter(
    ({ value, label, disabled }) =>
      value !== '' && !disabled && `${value}\n${label}`.toLowerCase().includes(typed),
  );
  const isFilledIn = options.length === 1 && options[0]?.value === field?.value;
  if (!field || options.length === 0 || isFilledIn) return false;

  const host = document.createElement('div');
  const root = host.attachShadow({ mode: 'closed' });
  root.adoptedStyleSheets = [sheet];
  const lines = options.map(({ value, label }) => {
    const line = document.createElement('div');
    for (const text of [value, label === value ? '' : label]) {
      line.append(Object.assign(document.createElement('span'), { textContent: text }));
    }
    line.addEventListener('click', () => {
      hide();
      fill(field, value);
    });
    return line;
  });
  root.append(...lines);
  // The field keeps the focus, and the page doesn't take the click for one beside its own menus and dialogs.
  for (const type of ['pointerdown', 'mousedown', 'pointerup', 'mouseup', 'click']) {
    host.addEventListener(type, (event) => {
      event.preventDefault();
      event.stopPropagation();
    });
  }
  const { left, top, bottom, width } = field.getBoundingClientRect();
  const { font, colorScheme } = getComputedStyle(field);
  Object.assign(host.style, {
    left: `${left}px`,
    top: `${bottom}px`,
    minWidth: `${width}px`,
    font,
    colorScheme,
  });
  host.popover = 'manual';
  // Nothing outside of a modal dialog can be clicked.
  (field.closest('dialog') ?? document.documentElement).append(host);
  host.showPopover();
  const { height } = host.getBoundingClientRect();
  if (bottom + height > innerHeight && top >= height) host.style.top = `${top - height}px`;
  shown = { host, lines, active: -1 };
  return true;
}

function hide(): void {
  shown?.host.remove();
  shown = null;
}
