import JSZip from 'jszip';
import { expect, test } from 'vitest';
import { withoutUnusedNamespaces } from './namespaces';

test('a long text only keeps the namespaces that it uses', async () => {
  const archive = new JSZip();
  const declared = ['w', 'w14', 'v', 'wps'].map((prefix) => `xmlns:${prefix}="urn:${prefix}"`);
  const text = `<w:body><w:p\nw14:paraId="1"><v:line/></w:p>${'<w:p/>'.repeat(200_000)}</w:body></w:document>`;
  archive.file('word/document.xml', `<?xml version="1.0"?><w:document ${declared.join(' ')}>${text}`);
  archive.file('word/media/photo.png', 'photo');
  const shortened = await JSZip.loadAsync(
    await withoutUnusedNamespaces(await archive.generateAsync({ type: 'uint8array' })),
  );
  expect(await shortened.file('word/document.xml')?.async('string')).toBe(
    `<?xml version="1.0"?><w:document ${declared.slice(0, 3).join(' ')}>${text}`,
  );
  expect(await shortened.file('word/media/photo.png')?.async('string')).toBe('photo');
});
