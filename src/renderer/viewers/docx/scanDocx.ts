import { ReadProblem } from '../../app/files/readAs';

/**
 * Maximum number of paragraphs, runs of text and breaks. Novels have far fewer, but a file of 100 KB can contain
 * millions of empty paragraphs, which would block the page for minutes.
 */
const MAX_PIECES = 500_000;
/** Maximum number of bytes that are read, because a small archive can contain any number of them. */
const MAX_BYTES = 1_000_000_000;

const PIECE = /<(?:[\w-]+:)?(?:p|r|br|tab)[\s/>]/g;
const CHART = /\suri="http:\/\/schemas\.openxmlformats\.org\/drawingml\/2006\/(?:chart|diagram)"/g;
/** Maximum length of a tag that continues in the next chunk. */
const MAX_TAG = 1000;

const END_OF_DIRECTORY = 0x06054b50;
const DIRECTORY_ENTRY = 0x02014b50;
const DEFLATED = 8;

/**
 * Throws if a Word document is too long for a window. Returns the number of its charts and diagrams, which the
 * library leaves out.
 */
export async function scanDocx(bytes: Uint8Array<ArrayBuffer>): Promise<number> {
  let charts = 0;
  let pieces = 0;
  let read = 0;
  for (const part of xmlParts(bytes)) {
    const decoder = new TextDecoder('latin1');
    let rest = '';
    for await (const chunk of part) {
      const text = rest + decoder.decode(chunk, { stream: true });
      // The last tag may be incomplete, so it is counted with the next chunk.
      const end = Math.max(text.lastIndexOf('<'), text.length - MAX_TAG);
      const whole = text.slice(0, end);
      pieces += whole.match(PIECE)?.length ?? 0;
      charts += whole.match(CHART)?.length ?? 0;
      rest = text.slice(end);
      read += chunk.length;
      if (pieces > MAX_PIECES || read > MAX_BYTES) {
        throw new ReadProblem('This Word file is too long to be shown here.');
      }
    }
  }
  return charts;
}

/** Returns the XML files of an archive. An unreadable archive has none, which the library reports. */
function* xmlParts(bytes: Uint8Array<ArrayBuffer>): Iterable<ReadableStream<Uint8Array>> {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  let end = bytes.length - 22;
  while (end >= 0 && view.getUint32(end, true) !== END_OF_DIRECTORY) end -= 1;
  if (end < 0) return;
  let at = view.getUint32(end + 16, true);
  while (at + 46 <= bytes.length && view.getUint32(at, true) === DIRECTORY_ENTRY) {
    const nameEnd = at + 46 + view.getUint16(at + 28, true);
    const name = new TextDecoder().decode(bytes.subarray(at + 46, nameEnd));
    const start = view.getUint32(at + 42, true);
    if (name.endsWith('.xml') && start + 30 <= bytes.length) {
      const dataStart = start + 30 + view.getUint16(start + 26, true) + view.getUint16(start + 28, true);
      const data = new Blob([bytes.subarray(dataStart, dataStart + view.getUint32(at + 20, true))]).stream();
      const isDeflated = view.getUint16(at + 10, true) === DEFLATED;
      yield isDeflated ? data.pipeThrough(new DecompressionStream('deflate-raw')) : data;
    }
    at = nameEnd + view.getUint16(at + 30, true) + view.getUint16(at + 32, true);
  }
}
