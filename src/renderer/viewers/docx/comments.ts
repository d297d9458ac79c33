import { NodeMarks } from './NodeMarks';
import { nodesOf, type WordFile } from './wordFile';
import { attributeOf } from './xml';

interface CommentText {
  readonly author: string;
  readonly text: string;
}

export interface DocumentComment extends CommentText {
  /** Empty element in the text to which the comment belongs. */
  readonly place: HTMLElement;
  /** Number of earlier comments on the same line. */
  readonly before: number;
}

/** Height of a mark in pixels. */
const MARK = 16;

/** Reads the comments. Returns a function that finds their places in the rendered elements. */
export function readComments({
  parts,
}: WordFile): (elements: readonly HTMLElement[]) => readonly DocumentComment[] {
  const comments = new Map(
    parts
      .flatMap(({ _xmlDocument }) => [..._xmlDocument.querySelectorAll('comments > comment')])
      .map((comment) => [attributeOf(comment, 'id'), textOf(comment)]),
  );
  const marks = new NodeMarks<CommentText>('dolva-comment');
  for (const part of parts) {
    for (const node of nodesOf(part)) {
      const reference = node.children?.find(({ type }) => type === 'commentReference');
      const comment = reference && comments.get(reference.id ?? null);
      if (comment) marks.add(node, comment);
    }
  }
  return (elements) => marks.take(elements).map(([place, comment]) => ({ ...comment, place, before: 0 }));
}

/** Counts the earlier comments on the line of each comment, whose marks would cover its own. */
export function besideOthers(comments: readonly DocumentComment[]): readonly DocumentComment[] {
  const earlier: { readonly page: Element | null; readonly top: number }[] = [];
  return comments.map((comment) => {
    const page = comment.place.closest('section');
    const top = topOf(comment.place);
    const before = earlier.filter((other) => other.page === page && Math.abs(other.top - top) < MARK).length;
    earlier.push({ page, top });
    return { ...comment, before };
  });
}

/** Returns the distance in pixels from the top of the page. Cells of tables measure it from their own top. */
function topOf({ offsetTop, offsetParent }: HTMLElement): number {
  const isInPage = offsetParent instanceof HTMLElement && !offsetParent.matches('section');
  return offsetTop + (isInPage ? topOf(offsetParent) : 0);
}

function textOf(comment: Element): CommentText {
  const lines = [...comment.querySelectorAll('p')].map((paragraph) =>
    [...paragraph.querySelectorAll('t')].map(({ textContent }) => textContent).join(''),
  );
  return { author: attributeOf(comment, 'author') ?? '', text: lines.join('\n') };
}
