import { elementOf } from './afterPage';
import { sendToHost } from './sendToHost';

/** Maximum number of characters of a tooltip, as in the browser. */
const TOOLTIP_LENGTH = 1024;

let last = '';

/**
 * Reports the cursor and the tooltip to the app. Pages can't read the cursor that the browser shows, so it is
 * computed by the same rules. Tooltips would open in a separate, invisible window.
 */
export function followCursor(): void {
  const update = (event: MouseEvent) => {
    const cursor = cursorAt(event);
    const tooltip = tooltipAt(event);
    if (`${cursor}\n${tooltip}` === last) return;
    last = `${cursor}\n${tooltip}`;
    sendToHost('cursor', cursor, tooltip);
  };
  for (const type of ['mousemove', 'mouseover'] as const) addEventListener(type, update, { capture: true });
  // When the pointer enters another frame, this frame reports its own cursor.
  document.addEventListener('mouseleave', () => {
    last = '';
  });
}

function cursorAt(event: MouseEvent): string {
  const element = elementOf(event);
  if (!element) return 'default';
  const { cursor, userSelect } = getComputedStyle(element);
  // Ignores cursor images, because the app's page must not load files from the web.
  if (cursor !== 'auto') return cursor.split(',').at(-1)?.trim() ?? 'default';
  if (element instanceof HTMLElement && element.isContentEditable) return 'text';
  return userSelect !== 'none' && isOverText(event.clientX, event.clientY) ? 'text' : 'default';
}

function tooltipAt(event: MouseEvent): string {
  for (const node of event.composedPath()) {
    const title =
      node instanceof SVGElement
        ? node.querySelector(':scope > title')?.textContent
        : node instanceof Element && node.getAttribute('title');
    // An empty title hides those of the elements around it.
    if (typeof title === 'string') return title.trim().slice(0, TOOLTIP_LENGTH);
  }
  return '';
}

function isOverText(x: number, y: number): boolean {
  const node = document.caretPositionFromPoint(x, y)?.offsetNode;
  if (!(node instanceof Text)) return false;
  const range = document.createRange();
  range.selectNodeContents(node);
  return [...range.getClientRects()].some(
    ({ left, right, top, bottom }) => x >= left && x <= right && y >= top && y <= bottom,
  );
}
