import JSZip from 'jszip';

const TEXT = 'word/document.xml';
/** Number of characters from which parsing a text takes longer than writing the archive again. */
const LONG_TEXT = 1_000_000;

/**
 * Removes the namespaces that the text of a long Word file doesn't use. Word declares more than thirty, with which
 * browsers take three times as long to parse the text, and the page is blocked meanwhile.
 */
export async function withoutUnusedNamespaces(bytes: Uint8Array): Promise<Uint8Array> {
  const archive = await JSZip.loadAsync(bytes);
  const text = (await archive.file(TEXT)?.async('string')) ?? '';
  if (text.length < LONG_TEXT) return bytes;
  const [root = ''] = /<(?:\w+:)?document\s[^>]*>/.exec(text) ?? [];
  const needed = root.replaceAll(/\sxmlns:([\w-]+)="[^"]*"/g, (declaration, prefix) =>
    text.includes(`${prefix}:`) ? declaration : '',
  );
  archive.file(
    TEXT,
    text.replace(root, () => needed),
  );
  return archive.generateAsync({ type: 'uint8array' });
}
