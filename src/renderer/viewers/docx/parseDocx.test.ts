import { expect, test } from 'vitest';
import { readable } from './parseDocx';

const STRICT = 'http://purl.oclc.org/ooxml';
const USUAL = 'http://schemas.openxmlformats.org';

test.each([
  [
    'a text only keeps the namespaces that it uses',
    '<?xml version="1.0"?><w:document xmlns:w="urn:w" xmlns:w14="urn:w14" xmlns:wps="urn:wps"><w:p\nw14:paraId="1"/></w:document>',
    '<?xml version="1.0"?><w:document xmlns:w="urn:w" xmlns:w14="urn:w14"><w:p\nw14:paraId="1"/></w:document>',
  ],
  [
    'the names in a strict file become the usual ones',
    `<w:numbering xmlns:w="${STRICT}/wordprocessingml/main"/><R Type="${STRICT}/officeDocument/relationships/styles"/>`,
    `<w:numbering xmlns:w="${USUAL}/wordprocessingml/2006/main"/><R Type="${USUAL}/officeDocument/2006/relationships/styles"/>`,
  ],
  [
    'fonts for Asian letters are left out, unless there is one for others as well',
    '<w:rFonts w:eastAsia="Batang"/><w:rFonts w:eastAsia="Batang" w:ascii="Arial"/>',
    '<w:rFonts w:eastAsia="Batang" w:ascii="Arial"/>',
  ],
])('%s', (_title, text, expected) => {
  expect(readable(text)).toBe(expected);
});
