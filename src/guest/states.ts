import { isTextField } from './clicks';
import { sendToHost } from './sendToHost';

export function followStates(): void {
  document.addEventListener('fullscreenchange', () => {
    // Only reported by the top frame, because the event also fires in all parent frames of a full-screen
    // frame.
    if (self === top) sendToHost('full-screen', document.fullscreenElement !== null);
  });
  document.addEventListener('pointerlockchange', () =>
    sendToHost('pointer-lock', document.pointerLockElement !== null),
  );

  addEventListener('dolva-print', () => sendToHost('print'));
  addEventListener('dolva-passkey-refused', () => sendToHost('passkey-refused'));
  addEventListener('dolva-password-refused', () => sendToHost('password-refused'));
  addEventListener('dolva-screen-refused', () => sendToHost('screen-refused'));
  if (location.protocol === 'chrome-extension:') addEventListener('click', replacePrintButton, true);
  if (self === top) {
    if (document.readyState === 'loading') addEventListener('DOMContentLoaded', followTitle);
    else followTitle();
  }

  let isDue = false;
  const caretMoves = () => {
    if (isDue) return;
    isDue = true;
    requestAnimationFrame(() => {
      isDue = false;
      tellCaret();
    });
  };
  for (const type of ['focusin', 'selectionchange']) document.addEventListener(type, caretMoves);
}

/** Asks the app to print instead of the browser's PDF viewer, whose print button crashes the page. */
function replacePrintButton(event: MouseEvent): void {
  if (!event.composedPath().some((node) => node instanceof Element && node.id === 'print')) return;
  event.stopImmediatePropagation();
  sendToHost('print');
}

/** Tells the page that it is printed, so that it can close itself. */
export function printed(): void {
  dispatchEvent(new Event('dolva-printed'));
}

function followTitle(): void {
  let { title } = document;
  new MutationObserver(() => {
    if (document.title === title) return;
    title = document.title;
    sendToHost('titled');
  }).observe(document.head ?? document, { childList: true, subtree: true, characterData: true });
}

function tellCaret(): void {
  const field = document.activeElement;
  if (!field || !isTextField(field)) return;
  const selection = getSelection();
  const isPlain = field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement;
  const range = !isPlain && selection?.rangeCount ? selection.getRangeAt(0).getClientRects()[0] : undefined;
  const { x, y, width, height } = range ?? field.getBoundingClientRect();
  sendToHost('caret', { x, y, width, height });
}
