import type { EditCommand } from '../shared/guestWire';
import { afterPage, elementOf, linkOf } from './afterPage';
import { sendToHost } from './sendToHost';

let lastClicked: WeakRef<Element> | null = null;

/** Returns the element on which the last menu was opened. */
export function clicked(): Element | null {
  return lastClicked?.deref() ?? null;
}

export function followClicks(): void {
  afterPage('contextmenu', (event) => {
    event.preventDefault();
    const element = elementOf(event);
    if (!element) return;
    lastClicked = new WeakRef(element);
    const isEditable = isTextField(element);
    const selection = String(getSelection() ?? '');
    sendToHost('menu', {
      link: linkOf(event),
      ...mediaOf(element),
      selection,
      isEditable,
      edits: isEditable ? editsWith(selection) : [],
    });
  });

  // Handled here, because the browser would request the page before its new window can be rejected.
  const openApart = (event: MouseEvent) => {
    const link = linkOf(event);
    const asksForTab = event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey;
    if (link === '' || !asksForTab || event.button === 2) return;
    event.preventDefault();
    sendToHost('window', link);
  };
  afterPage('click', openApart);
  afterPage('auxclick', openApart);
}

function editsWith(selection: string): readonly EditCommand[] {
  return [
    ...(['undo', 'redo'] as const).filter((command) => document.queryCommandEnabled(command)),
    ...(selection === '' ? [] : (['cut', 'copy'] as const)),
    'paste',
    'select-all',
  ];
}

function mediaOf(element: Element): { readonly media: 'none' | 'image' | 'other'; readonly source: string } {
  if (element instanceof HTMLImageElement) {
    return { media: 'image', source: element.currentSrc || element.src };
  }
  if (element instanceof HTMLInputElement && element.type === 'image') {
    return { media: 'image', source: element.src };
  }
  const isOther = element instanceof HTMLMediaElement || element instanceof HTMLCanvasElement;
  return { media: isOther ? 'other' : 'none', source: '' };
}

const NO_TEXT = /^(?:button|checkbox|color|file|hidden|image|radio|range|reset|submit)$/;

export function isTextField(element: Element): boolean {
  if (element instanceof HTMLTextAreaElement) return !element.readOnly && !element.disabled;
  if (element instanceof HTMLInputElement) {
    return !NO_TEXT.test(element.type) && !element.readOnly && !element.disabled;
  }
  return element instanceof HTMLElement && element.isContentEditable;
}
