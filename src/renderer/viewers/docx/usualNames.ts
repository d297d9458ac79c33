import JSZip from 'jszip';

const TEXT = 'word/document.xml';
/** Number of characters from which parsing a text takes longer than writing the archive again. */
const LONG_TEXT = 1_000_000;

/** Matches the names of namespaces and relations in the "strict" variant of the format. */
const STRICT_NAME = /http:\/\/purl\.oclc\.org\/ooxml\/(\w+)\/(\w+)/g;

/** Changes the names in a Word file with which the library would fail or take long. */
export async function withUsualNames(bytes: Uint8Array): Promise<Uint8Array> {
  const archive = await JSZip.loadAsync(bytes);
  const changes = [await renameStrict(archive), await removeUnusedNamespaces(archive)];
  return changes.includes(true) ? archive.generateAsync({ type: 'uint8array' }) : bytes;
}

/** Without the usual names, the library finds no styles, list numbers, headers and pictures. */
async function renameStrict(archive: JSZip): Promise<boolean> {
  const relations = await archive.file('_rels/.rels')?.async('string');
  if (!relations?.match(STRICT_NAME)) return false;
  for (const part of archive.file(/\.(xml|rels)$/)) {
    const text = await part.async('string');
    archive.file(part.name, text.replaceAll(STRICT_NAME, 'http://schemas.openxmlformats.org/$1/2006/$2'));
  }
  return true;
}

/**
 * Removes the namespaces that a long text doesn't use. Word declares more than thirty, with which browsers take
 * three times as long to parse the text, and the page is blocked meanwhile.
 */
async function removeUnusedNamespaces(archive: JSZip): Promise<boolean> {
  const text = (await archive.file(TEXT)?.async('string')) ?? '';
  if (text.length < LONG_TEXT) return false;
  const [root = ''] = /<(?:\w+:)?document\s[^>]*>/.exec(text) ?? [];
  const needed = root.replaceAll(/\sxmlns:([\w-]+)="[^"]*"/g, (declaration, prefix) =>
    text.includes(`${prefix}:`) ? declaration : '',
  );
  archive.file(
    TEXT,
    text.replace(root, () => needed),
  );
  return true;
}
