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

/** Counts the earlier comments on the line of a comment, whose marks would cover its own. */
export function besideOthers(
  comment: DocumentComment,
  index: number,
  all: readonly DocumentComment[],
): DocumentComment {
  const { offsetParent, offsetTop } = comment.place;
  const isBeside = ({ place }: DocumentComment) =>
    place.offsetParent === offsetParent && Math.abs(place.offsetTop - offsetTop) < MARK;
  return { ...comment, before: all.slice(0, index).filter(isBeside).length };
}

function textOf(comment: Element): CommentText {
  const lines = [...comment.querySelectorAll('p')].map((paragraph) =>
    [...paragraph.querySelectorAll('t')].map(({ textContent }) => textContent).join(''),
  );
  return { author: attributeOf(comment, 'author') ?? '', text: lines.join('\n') };
}
