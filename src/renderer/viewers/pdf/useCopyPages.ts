import { type RefObject, useEffect } from 'react';
import { toast } from 'sonner';
import { copyWithNotice } from '../../kit/notices/copyWithNotice';
import { withLoadingToast } from '../../kit/notices/loadingToast';
import type { PdfDocument } from './PdfDocument';
import { readSelection, selectedPages } from './readSelection';

/**
 * Copies a text that extends over several pages. The browser would leave out the pages that it doesn't display.
 */
export function useCopyPages(ref: RefObject<HTMLElement | null>, pdf: PdfDocument | null): void {
  useEffect(() => {
    if (!pdf) return;
    let latest: Event | null = null;
    const onCopy = (event: ClipboardEvent) => {
      latest = event;
      const selection = document.getSelection();
      const range = selection?.rangeCount ? selection.getRangeAt(0) : null;
      if (!range || !ref.current?.contains(range.commonAncestorContainer)) return;
      const { length } = selectedPages(range);
      if (length < 2) return;
      event.preventDefault();
      // The text layers have listeners of their own, which copy only what the browser displays.
      event.stopPropagation();
      // Reading can take longer than the event, whose clipboard can't be used afterwards.
      const reading = Promise.resolve(readSelection(pdf, range));
      withLoadingToast(`Reading the text of ${length} pages…`, reading).then(
        (text) => {
          // The user may have copied something else meanwhile.
          if (latest === event) void copyWithNotice(text, `Text of ${length} pages`);
        },
        () => toast.error('Could not read the text of all pages'),
      );
    };
    document.addEventListener('copy', onCopy, { capture: true });
    return () => document.removeEventListener('copy', onCopy, { capture: true });
  }, [ref, pdf]);
}
