import { useEffect, useRef, useState } from 'react';
import { CommentMark, MARK_DISTANCE } from '../kit/CommentMark';
import type { PdfDocument } from './PdfDocument';
import { runNearestFirst } from './runNearestFirst';
import type { PageComment } from './worker/calls';

export interface PageCommentsProps {
  readonly pdf: PdfDocument;
  readonly pageNumber: number;
  readonly active: boolean;
}

/** Distance within which marks could cover each other, as a fraction of the page. */
const CLOSE = 0.02;

/**
 * Moves a mark beside the corner of its comment, which it would cover otherwise, but keeps it on the page.
 * `shift` is in pixels.
 */
const placeOf = (share: number, shift = 0) => `clamp(0px, ${100 * share}% + ${shift - 12}px, 100% - 16px)`;

/** Returns the number of earlier comments in almost the same position, beside which a mark must move. */
function countBefore(
  comments: readonly PageComment[],
  index: number,
  { x, y }: Pick<PageComment, 'x' | 'y'>,
): number {
  const isClose = (other: PageComment) => Math.abs(other.x - x) < CLOSE && Math.abs(other.y - y) < CLOSE;
  return comments.slice(0, index).filter(isClose).length;
}

/** Marks the comments of a page. The drawing shows at most their symbols, so a tooltip shows author and text. */
export function PageComments({ pdf, pageNumber, active }: PageCommentsProps) {
  const holder = useRef<HTMLDivElement>(null);
  const [comments, setComments] = useState<readonly PageComment[] | null>(null);

  useEffect(() => {
    const element = holder.current;
    if (!active || !element || comments) return;
    const stop = new AbortController();
    runNearestFirst(element, stop.signal, () => pdf.comments(pageNumber)).then(
      (found) => found && !stop.signal.aborted && setComments(found),
      (error) =>
        stop.signal.aborted || console.error('[PdfViewer] reading comments failed', pageNumber, error),
    );
    return () => stop.abort();
  }, [pdf, pageNumber, active, comments]);

  return (
    <div ref={holder}>
      {comments?.map(({ author, text, x, y }, index, all) => (
        <CommentMark
          // biome-ignore lint/suspicious/noArrayIndexKey: the comments of a page never change.
          key={index}
          author={author}
          text={text}
          className="dolva-pdf-comment"
          style={{ left: placeOf(x, MARK_DISTANCE * countBefore(all, index, { x, y })), top: placeOf(y) }}
        />
      ))}
    </div>
  );
}
