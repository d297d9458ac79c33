import type { ClipboardEvent } from 'react';

/** Elements that give selected text its structure, such as the table around two selected rows. */
const STRUCTURE = 'table, thead, tbody, tr, ul, ol, pre, code';
/** Buttons and icons, which don't belong to the text. Pictures are buttons, too. */
const CONTROLS = '.markdown-code-tools, svg, button:not(:has(img))';
const PORTABLE_ATTRIBUTES: ReadonlySet<string> = new Set(['alt', 'start', 'type', 'checked']);
/** Other targets lead to this page's own address, which has no meaning elsewhere. */
const PORTABLE_ADDRESS = /^(https?|mailto|data):/i;

/**
 * Copies the selected text with its structure, but without its look. Otherwise the browser also copies the
 * colours, and text from the dark theme would be pasted into a letter as white on black.
 */
export function copyWithoutLook(event: ClipboardEvent): void {
  const selection = document.getSelection();
  if (event.defaultPrevented || !selection || selection.isCollapsed) return;
  event.preventDefault();
  event.clipboardData.setData('text/plain', selection.toString());
  const range = selection.getRangeAt(0);
  const common = range.commonAncestorContainer;
  let outer = common instanceof Element ? common : common.parentElement;
  // Several messages are copied as plain text, because their markup also contains buttons and names.
  if (!outer?.closest('.markdown')) return;
  let part: Node = range.cloneContents();
  for (; outer?.matches(STRUCTURE); outer = outer.parentElement) {
    const copy = outer.cloneNode();
    copy.appendChild(part);
    part = copy;
  }
  event.clipboardData.setData('text/html', portableMarkup(part));
}

/** Returns the HTML of a drawn text for other programs, such as a word processor. */
export function portableMarkup(drawn: Node): string {
  const box = document.createElement('div');
  box.append(drawn.cloneNode(true));
  for (const control of box.querySelectorAll(CONTROLS)) control.remove();
  for (const element of box.querySelectorAll<HTMLElement>('*')) {
    const { textAlign } = element.style;
    for (const { name, value } of [...element.attributes]) {
      if (!isPortable(name, value)) element.removeAttribute(name);
    }
    if (textAlign) element.setAttribute('align', textAlign);
  }
  for (const table of box.querySelectorAll('table')) {
    table.setAttribute('border', '1');
    table.setAttribute('cellspacing', '0');
    table.setAttribute('cellpadding', '4');
  }
  return box.innerHTML;
}

function isPortable(attribute: string, value: string): boolean {
  const isAddress = attribute === 'href' || attribute === 'src';
  return isAddress ? PORTABLE_ADDRESS.test(value) : PORTABLE_ATTRIBUTES.has(attribute);
}
