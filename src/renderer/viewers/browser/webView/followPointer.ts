import type { Stop } from '../../../../shared/lifecycle';
import { hasExplorerDrag, readExplorerDrag } from '../../../app/explorer/tree/explorerDrag';
import { droppedPaths } from '../../../app/files/droppedPaths';
import { modifiersOf, pointerInputOf } from './inputs';
import type { WebViewClient } from './WebViewClient';

/** Buttons on the side of a mouse. */
const BACK = 3;
const FORWARD = 4;

function bringsFiles(event: DragEvent): boolean {
  return event.dataTransfer?.types.includes('Files') === true || hasExplorerDrag(event);
}

function pathsOf(event: DragEvent): readonly string[] {
  if (!hasExplorerDrag(event)) return event.dataTransfer ? droppedPaths(event.dataTransfer) : [];
  const file = readExplorerDrag(event);
  return file ? [file.path] : [];
}

/** Sends the pointer events on the image of a web page to that page. */
export function followPointer(client: WebViewClient, surface: HTMLElement, focus: () => void): Stop {
  const { post } = client;
  const listening = new AbortController();
  const how = { signal: listening.signal, passive: false };
  /**
   * Position while the pointer is locked, added up from its movements, because a locked pointer has no
   * position of its own.
   */
  let locked = { x: 0, y: 0 };

  // The pointer is captured, so that a selection can continue outside of the image.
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
      // Otherwise the field that receives the keys for the web page would lose the focus.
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
  // The core sends the web page's own menu.
  surface.addEventListener('contextmenu', (event) => event.preventDefault(), how);
  surface.addEventListener(
    'wheel',
    (event) => {
      event.preventDefault();
      const { offsetX: x, offsetY: y, deltaX, deltaY, deltaMode } = event;
      // Some mice report lines or pages instead of pixels.
      const unit = [1, 16, surface.clientHeight][deltaMode] ?? 1;
      post('wheel', { x, y, deltaX: deltaX * unit, deltaY: deltaY * unit, modifiers: modifiersOf(event) });
    },
    how,
  );
  // The web page decides what happens with files. The app would open them in tabs.
  surface.addEventListener(
    'dragover',
    (event) => {
      if (!event.dataTransfer || !bringsFiles(event)) return;
      event.preventDefault();
      event.dataTransfer.dropEffect = 'copy';
    },
    how,
  );
  surface.addEventListener(
    'drop',
    (event) => {
      if (!bringsFiles(event)) return;
      event.preventDefault();
      const { offsetX: x, offsetY: y } = event;
      const paths = pathsOf(event);
      if (paths.length > 0) post('drop', { x, y, paths, modifiers: modifiersOf(event) });
    },
    how,
  );
  return () => listening.abort();
}
