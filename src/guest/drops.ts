import { afterPage, elementOf } from './afterPage';
import { sendToHost } from './sendToHost';

/**
 * Refuses files where the page doesn't accept them. The browser would otherwise open the file in place of the
 * page, and everything that the user has filled in would be lost.
 */
export function followDrops(): void {
  afterPage('dragover', (event) => {
    const { dataTransfer } = event;
    // Text and images of the page can be dragged as well. A dragged image has more types than “Files”.
    if (dataTransfer?.types.join() !== 'Files') return;
    const field = elementOf(event)?.closest('input[type=file]');
    if (field instanceof HTMLInputElement && !field.disabled) return;
    event.preventDefault();
    dataTransfer.dropEffect = 'none';
    sendToHost('drop-refused');
  });
}
