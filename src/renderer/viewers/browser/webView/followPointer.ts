import type { Stop } from '../../../../shared/lifecycle';
import { modifiersOf, pointerInputOf } from './inputs';
import type { WebViewClient } from './WebViewClient';

/** The buttons at the side of a mouse. */
const BACK = 3;
const FORWARD = 4;

/** Hands on to the web page what the pointer does on its picture. */
export function followPointer(client: WebViewClient, surface: HTMLElement, focus: () => void): Stop {
  const { post } = client;
  const listening = new AbortController();
  const how = { signal: listening.signal, passive: false };
  /** A locked pointer stands still, and tells only how far it would have gone. */
  let locked = { x: 0, y: 0 };

  // A selection goes on outside of the picture.
  surface.addEventListener(
    'pointerdown',
    ({ pointerId, clientX: x, clientY: y }) => {
      client.pressedAt = { x, y };
      if (!document.pointerLockElement) surface.setPointerCapture(pointerId);
    },
    how,
  );
  surface.addEventListener(
    'mousemove',
    (event) => {
      const input = pointerInputOf(event, 'mouseMoved');
      const isLocked = document.pointerLockElement === surface;
      locked = isLocked ? { x: locked.x + event.movementX, y: locked.y + event.movementY } : input;
      post('pointer', { ...input, x: locked.x, y: locked.y });
    },
    how,
  );
  surface.addEventListener(
    'mousedown',
    (event) => {
      // Else the focus would leave the field that holds it for the web page.
      event.preventDefault();
      focus();
      if (event.button < BACK) post('pointer', pointerInputOf(event, 'mousePressed'));
    },
    how,
  );
  surface.addEventListener(
    'mouseup',
    (event) => {
      event.preventDefault();
      if (event.button === BACK) post('go', 'back');
      else if (event.button === FORWARD) post('go', 'forward');
      else post('pointer', pointerInputOf(event, 'mouseReleased'));
    },
    how,
  );
  // The web page's own menu comes from the core.
  surface.addEventListener('contextmenu', (event) => event.preventDefault(), how);
  surface.addEventListener(
    'wheel',
    (event) => {
      event.preventDefault();
      const { offsetX: x, offsetY: y, deltaX, deltaY, deltaMode } = event;
      // Some mice count lines, or pages.
      const unit = [1, 16, surface.clientHeight][deltaMode] ?? 1;
      post('wheel', { x, y, deltaX: deltaX * unit, deltaY: deltaY * unit, modifiers: modifiersOf(event) });
    },
    how,
  );
  return () => listening.abort();
}
