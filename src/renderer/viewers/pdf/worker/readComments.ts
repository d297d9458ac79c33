import type { PDFPageProxy } from 'pdfjs-dist';
import { clamp } from '../../../../shared/clamp';
import { fieldsOf } from '../../../../shared/read';
import type { PageComment } from './calls';

/** Annotations that a person can add without writing a text, and what is then shown in its place. */
const WORDLESS: ReadonlyMap<unknown, string> = new Map([
  ['Text', 'Note'],
  ['Stamp', 'Stamp'],
  ['FileAttachment', 'Attached file'],
  ['Caret', 'Insertion mark'],
  ['Sound', 'Sound recording'],
]);

/** Annotations that belong to the document or repeat the text of another annotation. */
const OTHERS: ReadonlySet<unknown> = new Set([
  ...['Link', 'Widget', 'Popup', 'Screen', 'Movie', '3D', 'RichMedia'],
  ...['Watermark', 'PrinterMark', 'TrapNet'],
]);

const HIDDEN = 2;

/** Returns the comments of a page in the order of the file. Replies follow the text to which they belong. */
export async function readComments(page: PDFPageProxy): Promise<readonly PageComment[]> {
  const viewport = page.getViewport({ scale: 1 });
  const annotations = (await page.getAnnotations()).map(fieldsOf);
  const parents = new Map(annotations.map(({ id, inReplyTo }) => [id, inReplyTo]));
  const threads = new Map<unknown, PageComment>();
  const add = (annotation: Readonly<Record<string, unknown>>) => {
    const { id, subtype, rect, annotationFlags, replyType } = annotation;
    const text = textOf(annotation);
    if (OTHERS.has(subtype) || !Array.isArray(rect) || text === '') return;
    const author = wordsOf(annotation.titleObj);
    const first = firstOf(id, parents);
    const thread = threads.get(first);
    if (first === id) {
      if (Number(annotationFlags) & HIDDEN) return;
      const [left, bottom, right, top] = rect;
      const [x0 = 0, y0 = 0] = viewport.convertToViewportPoint(left, bottom);
      const [x1 = 0, y1 = 0] = viewport.convertToViewportPoint(right, top);
      const x = clamp(Math.min(x0, x1) / viewport.width, 0, 1);
      const y = clamp(Math.min(y0, y1) / viewport.height, 0, 1);
      threads.set(id, { author, text, x, y });
    } else if (thread && replyType !== 'Group') {
      // The annotations of a group share one text.
      const reply = author ? `${author}: ${text}` : text;
      threads.set(first, { ...thread, text: `${thread.text}\n${reply}` });
    }
  };
  // A reply can come before its comment in the file.
  const isReply = ({ id }: Readonly<Record<string, unknown>>) => firstOf(id, parents) !== id;
  for (const annotation of annotations) if (!isReply(annotation)) add(annotation);
  for (const annotation of annotations) if (isReply(annotation)) add(annotation);
  return [...threads.values()];
}

/** Returns the id of the comment with which a thread of replies begins. */
function firstOf(id: unknown, parents: ReadonlyMap<unknown, unknown>): unknown {
  const seen = new Set<unknown>();
  let first = id;
  // Comments of a damaged file can reply to each other, or to a comment that is missing.
  while (parents.has(parents.get(first)) && !seen.has(first)) {
    seen.add(first);
    first = parents.get(first);
  }
  return first;
}

function textOf({ subtype, contentsObj, richText, file }: Readonly<Record<string, unknown>>): string {
  const { filename } = fieldsOf(file);
  const text = wordsOf(contentsObj) || wordsOf(richText);
  if (typeof filename === 'string') return [`Attached file ${filename}`, text].filter(Boolean).join('\n');
  return text || (WORDLESS.get(subtype) ?? '');
}

/** Returns a text of the PDF library. Some programs end lines with a carriage return. */
function wordsOf(value: unknown): string {
  const { str } = fieldsOf(value);
  return typeof str === 'string' ? str.replace(/\r\n?/g, '\n').trim() : '';
}
