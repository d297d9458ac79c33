import { elementOf } from './afterPage';
import { sendToHost } from './tell';

let told = '';

/** The engine keeps its cursor to itself, so it is worked out as the engine does it. */
export function followCursor(): void {
  const look = (event: MouseEvent) => {
    const cursor = cursorAt(event);
    if (cursor === told) return;
    told = cursor;
    sendToHost('cursor', cursor);
  };
  for (const type of ['mousemove', 'mouseover'] as const) addEventListener(type, look, { capture: true });
  // The next frame that the pointer enters says its own.
  document.addEventListener('mouseleave', () => {
    told = '';
  });
}

function cursorAt(event: MouseEvent): string {
  const element = elementOf(event);
  if (!element) return 'default';
  const { cursor, userSelect } = getComputedStyle(element);
  // Pictures come from the web; the app's own page must not load them.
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
