import { elementOf } from './afterPage';
import { sendToHost } from './sendToHost';

let lastCursor = '';

/**
 * Reports the cursor to the app. Pages can't read the cursor that the browser shows, so it is computed by the
 * same rules.
 */
export function followCursor(): void {
  const update = (event: MouseEvent) => {
    const cursor = cursorAt(event);
    if (cursor === lastCursor) return;
    lastCursor = cursor;
    sendToHost('cursor', cursor);
  };
  for (const type of ['mousemove', 'mouseover'] as const) addEventListener(type, update, { capture: true });
  // When the pointer enters another frame, this frame reports its own cursor.
  document.addEventListener('mouseleave', () => {
    lastCursor = '';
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

function isOverText(x: number, y: number): boolean {
  const node = document.caretPositionFromPoint(x, y)?.offsetNode;
  if (!(node instanceof Text)) return false;
  const range = document.createRange();
  range.selectNodeContents(node);
  return [...range.getClientRects()].some(
    ({ left, right, top, bottom }) => x >= left && x <= right && y >= top && y <= bottom,
  );
}
