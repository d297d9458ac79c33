import type { Bounds2 } from '../../../shared/geometry/bounds';
import { roundTo } from '../../../shared/geometry/roundTo';
import type { PageComment } from '../../viewers/pdf/worker/calls';

/** Maximum number of comments whose texts the agent gets with one image. */
const MAX_COMMENTS = 40;
/** Maximum number of characters of all these texts together. */
const MAX_TEXT = 6000;
const MARK_SIZE = 12;

/** Returns the comments in the visible part of a page. */
export function commentsIn(
  comments: readonly PageComment[],
  { minX, minY, maxX, maxY }: Bounds2,
): readonly PageComment[] {
  return comments.filter(({ x, y }) => x >= minX && x <= maxX && y >= minY && y <= maxY);
}

/** Tells the agent what the comments say, and how to read what is cut. */
export function commentNotes(comments: readonly PageComment[]): readonly string[] {
  const listed = comments.slice(0, MAX_COMMENTS);
  const length = Math.floor(MAX_TEXT / Math.max(1, listed.length));
  const notes = listed.map(({ author, text, x, y }) => {
    const place = `comment${author && ` by ${author}`} at ${roundTo(x, 3)}, ${roundTo(y, 3)}`;
    if (text.length <= length) return `${place}: ${text}`;
    return `${place}: ${text.slice(0, length)}… (the first ${length} of ${text.length} characters; an image with fewer comments shows more)`;
  });
  const left = comments.length - listed.length;
  if (left > 0) notes.push(`${left} more comments are not listed: zoom in to read them`);
  return notes;
}

/** Marks the comments in an image, since a page shows some of them only in a viewer. */
export function drawCommentMarks(
  context: CanvasRenderingContext2D,
  comments: readonly PageComment[],
  { minX, minY, maxX, maxY }: Bounds2,
): void {
  const { width, height } = context.canvas;
  context.fillStyle = '#ffd43b';
  context.strokeStyle = '#333333';
  for (const { x, y } of comments) {
    // The mark is drawn outside the corner of the comment, so that it doesn't cover the comment.
    const left = Math.max(0, ((x - minX) / (maxX - minX)) * width - MARK_SIZE);
    const top = Math.max(0, ((y - minY) / (maxY - minY)) * height - MARK_SIZE);
    context.fillRect(left, top, MARK_SIZE, MARK_SIZE);
    context.strokeRect(left, top, MARK_SIZE, MARK_SIZE);
  }
}
