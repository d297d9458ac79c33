import { type Options, parseAsync } from 'docx-preview';
import JSZip from 'jszip';
import { ReadProblem } from '../../app/files/readAs';
import type { WordFile } from './wordFile';

/**
 * Maximum number of paragraphs, runs of text and breaks. Novels have far fewer, but a file of 100 KB can contain
 * millions of empty paragraphs, which would block the page for minutes.
 */
const MAX_PIECES = 500_000;
const PIECE = /<(?:[\w-]+:)?(?:p|r|br|tab)[\s/>]/g;

/** Matches the names of namespaces and relations in the "strict" variant of the format. */
const STRICT_NAME = /http:\/\/purl\.oclc\.org\/ooxml\/(\w+)\/(\w+)/g;

/**
 * Matches a picture that is stored twice, such as a PDF logo from Word for Mac. The second one is for other programs.
 */
const PICTURES =
  /<mc:AlternateContent[^>]*>\s*<mc:Choice[^>]*>\s*<pic:blipFill.*?<mc:Fallback[^>]*>(.*?)<\/mc:Fallback>\s*<\/mc:AlternateContent>/gs;

/** Matches a choice of fonts for Asian letters only, which the library would use for all letters. */
const ASIAN_FONTS = /<w:rFonts(?![^>]*\sw:ascii)[^>]*\/>/g;

/** Parses a Word file. Throws if it is too long for a window. */
export async function parseDocx(bytes: Uint8Array, options: Partial<Options>): Promise<WordFile> {
  const archive = await JSZip.loadAsync(bytes);
  let pieces = 0;
  for (const part of archive.file(/\.(xml|rels)$/)) {
    const text = await part.async('string');
    pieces += text.match(PIECE)?.length ?? 0;
    if (pieces > MAX_PIECES) throw new ReadProblem('This Word file is too long to be shown here.');
    archive.file(part.name, readable(text));
  }
  const { loadAsync } = JSZip;
  // The library only accepts a whole file, which it would unzip again. It asks for the archive immediately.
  JSZip.loadAsync = async () => archive;
  try {
    // With `keepOrigin`, which the types lack, the library keeps the XML that it has parsed.
    return parseAsync(bytes, { ...options, keepOrigin: true } as typeof options);
  } finally {
    JSZip.loadAsync = loadAsync;
  }
}

/** Replaces what the library can't read, and removes what takes browsers long. */
export function readable(text: string): string {
  const [root = ''] = /<[\w-]+:\w+\s[^>]*>/.exec(text) ?? [];
  // Word declares more than thirty namespaces, with which browsers take three times as long to parse a text.
  const needed = root.replaceAll(/\sxmlns:([\w-]+)="[^"]*"/g, (declaration, prefix) =>
    text.includes(`${prefix}:`) ? declaration : '',
  );
  return (
    text
      .replace(root, () => needed)
      .replaceAll(STRICT_NAME, 'http://schemas.openxmlformats.org/$1/2006/$2')
      .replaceAll(PICTURES, '$1')
      .replaceAll(ASIAN_FONTS, '')
      // The library expects the indent of a table under the same name as that of a paragraph.
      .replaceAll('<w:tblInd w:w=', '<w:tblInd w:left=')
  );
}
