import JSZip from 'jszip';
import { expect, test } from 'vitest';
import { withUsualNames } from './usualNames';

test('a long text only keeps the namespaces that it uses', async () => {
  const archive = new JSZip();
  const declared = ['w', 'w14', 'v', 'wps'].map((prefix) => `xmlns:${prefix}="urn:${prefix}"`);
  const text = `<w:body><w:p\nw14:paraId="1"><v:line/></w:p>${'<w:p/>'.repeat(200_000)}</w:body></w:document>`;
  archive.file('word/document.xml', `<?xml version="1.0"?><w:document ${declared.join(' ')}>${text}`);
  archive.file('word/media/photo.png', 'photo');
  const shortened = await JSZip.loadAsync(
    await withUsualNames(await archive.generateAsync({ type: 'uint8array' })),
  );
  expect(await shortened.file('word/document.xml')?.async('string')).toBe(
    `<?xml version="1.0"?><w:document ${declared.slice(0, 3).join(' ')}>${text}`,
  );
  expect(await shortened.file('word/media/photo.png')?.async('string')).toBe('photo');
});

test('the names in a strict file become the usual ones', async () => {
  const archive = new JSZip();
  const relation = (start: string) => `<Relationship Type="${start}/officeDocument"/>`;
  archive.file('_rels/.rels', relation('http://purl.oclc.org/ooxml/officeDocument/relationships'));
  archive.file(
    'word/numbering.xml',
    '<w:numbering xmlns:w="http://purl.oclc.org/ooxml/wordprocessingml/main"/>',
  );
  const renamed = await JSZip.loadAsync(
    await withUsualNames(await archive.generateAsync({ type: 'uint8array' })),
  );
  expect(await renamed.file('_rels/.rels')?.async('string')).toBe(
    relation('http://schemas.openxmlformats.org/officeDocument/2006/relationships'),
  );
  expect(await renamed.file('word/numbering.xml')?.async('string')).toBe(
    '<w:numbering xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"/>',
  );
});
