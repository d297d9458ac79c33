import type { ClipboardEvent } from 'react';

/** Elements that give selected text its structure, such as the table around two selected rows. */
const STRUCTURE = 'table, thead, tbody, tr, ul, ol, pre, code';
const KEPT_ATTRIBUTES: ReadonlySet<string> = new Set(['alt', 'start', 'type', 'checked']);
/** Other targets lead to this page's own address, which has no meaning elsewhere. */
const PORTABLE_ADDRESS = /^(https?|mailto|data):/i;

/**
 * Copies the selected text with its structure, but without its look. Otherwise the browser also copies the
 * colours, and text from the dark theme would be pasted into a letter as white on black.
 */
export function copyWithoutLook(event: ClipboardEvent): void {
  const selection = document.getSelection();
  if (!selection || selection.isCollapsed) return;
  const range = selection.getRangeAt(0);
  const common = range.commonAncestorContainer;
  let part: Node = range.cloneContents();
  let outer = common instanceof Element ? common : common.parentElement;
  for (; outer?.matches(STRUCTURE); outer = outer.parentElement) {
    const copy = outer.cloneNode();
    copy.appendChild(part);
    part = copy;
  }
  event.clipboardData.setData('text/plain', selection.toString());
  event.clipboardData.setData('text/html', portableMarkup(part));
  event.preventDefault();
}

/** Returns the HTML of a drawn text for other programs, such as a word processor. */
export function portableMarkup(drawn: Node): string {
  const box = document.createElement('div');
  box.append(drawn.cloneNode(true));
  for (const extra of box.querySelectorAll('.markdown-code-tools, svg, button:not(:has(img))'))
    extra.remove();
  for (const element of box.querySelectorAll<HTMLElement>('*')) {
    const { textAlign } = element.style;
    for (const { name, value } of [...element.attributes]) {
      const isAddress = name === 'href' || name === 'src';
      if (isAddress ? !PORTABLE_ADDRESS.test(value) : !KEPT_ATTRIBUTES.has(name))
        element.removeAttribute(name);
    }
    if (textAlign) element.setAttribute('align', textAlign);
  }
  for (const table of box.querySelectorAll('table')) {
    for (const [name, value] of Object.entries({ border: '1', cellspacing: '0', cellpadding: '4' })) {
      table.setAttribute(name, value);
    }
  }
  return box.innerHTML;
}
