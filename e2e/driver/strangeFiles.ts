import { CFB, utils, write } from '@e965/xlsx';
import { ifcOfWalls } from '../../src/renderer/models/loading/ifc/testing/ifcOfWalls';
import { makeDocx, pdfOf } from './documents';

/** Returns a PDF that claims a million pages. Its last one exists. */
export const pdfOfMillionPages = (): Buffer =>
  pdfOf([
    '<</Type/Catalog/Pages 2 0 R>>',
    '<</Type/Pages/Count 1000000/Kids[3 0 R 4 0 R]>>',
    '<</Type/Pages/Parent 2 0 R/Count 999999/Kids[4 0 R]>>',
    '<</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]>>',
  ]);

/** Returns an SVG that repeats a square a billion times. */
export function svgOfRepetitions(): string {
  const levels = Array.from(
    { length: 9 },
    (_, level) => `<g id="g${level + 1}">${`<use href="#g${level}"/>`.repeat(10)}</g>`,
  );
  return `<svg xmlns="http://www.w3.org/2000/svg" width="90" height="90"><defs><rect id="g0" width="9" height="9"/>${levels.join('')}</defs><use href="#g9"/></svg>`;
}

/** Returns an SVG whose filters take very long. */
export const slowSvg = (): string =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="9000" height="9000"><filter id="f" x="0" y="0" width="1" height="1">${'<feTurbulence baseFrequency=".9" numOctaves="99"/><feMorphology operator="dilate" radius="400"/>'.repeat(12)}</filter><rect width="9000" height="9000" filter="url(#f)"/></svg>`;

const dataUrl = (bytes: Uint8Array) =>
  `data:application/octet-stream;base64,${Buffer.from(bytes).toString('base64')}`;

/** Returns a glTF with one mesh of 3,000 parts that is used by 3,000 nodes. */
export function gltfOfRepetitions(count = 3000): string {
  const bytes = new Uint8Array(new Float32Array([0, 0, 0, 1, 0, 0, 0, 1, 0]).buffer);
  return JSON.stringify({
    asset: { version: '2.0' },
    buffers: [{ byteLength: bytes.length, uri: dataUrl(bytes) }],
    bufferViews: [{ buffer: 0, byteLength: bytes.length }],
    accessors: [
      { bufferView: 0, componentType: 5126, count: 3, type: 'VEC3', min: [0, 0, 0], max: [1, 1, 0] },
    ],
    meshes: [{ primitives: Array(count).fill({ attributes: { POSITION: 0 } }) }],
    nodes: Array(count).fill({ mesh: 0 }),
    scenes: [{ nodes: Array.from({ length: count }, (_, node) => node) }],
    scene: 0,
  });
}

/** Returns a glTF with 400 million points that have no data. */
export const gltfWithoutData = (): string =>
  JSON.stringify({
    asset: { version: '2.0' },
    accessors: [{ componentType: 5126, count: 400_000_000, type: 'VEC3', min: [0, 0, 0], max: [1, 1, 1] }],
    meshes: [{ primitives: [{ attributes: { POSITION: 0 } }] }],
    nodes: [{ mesh: 0 }],
    scenes: [{ nodes: [0] }],
    scene: 0,
  });

/** Returns a layer of soil in a preliminary version of IFC, whose types were renamed later. */
export const ifcOfSoil = (): string =>
  ifcOfWalls(1, 1)
    .replace("'IFC4'", "'IFC4X3_RC3'")
    .replace(/=IFC(?:WALL|OPENINGELEMENT)\(/g, '=IFCSOLIDSTRATUM(');

/** Returns a Markdown table of 5,000 columns and 4,000 rows, which all have one cell. */
export const wideTable = (): string => `${'a|'.repeat(5000)}\n${'-|'.repeat(5000)}\n${'a\n'.repeat(4000)}`;

export const deepList = (): string =>
  Array.from({ length: 900 }, (_, level) => `${'  '.repeat(level)}- a`).join('\n');

/** Returns a workbook with 50,000 sheets, which all have the same content. */
export function workbookOfSheets(count = 50_000): Buffer {
  const book = utils.book_new();
  utils.book_append_sheet(book, utils.aoa_to_sheet([['Door', 7]]), 'S0');
  const files = CFB.read(write(book, { type: 'buffer' }), { type: 'buffer' });
  const entry = CFB.find(files, '/xl/workbook.xml');
  if (!entry) throw new Error('There is no list of sheets.');
  const repeated = (sheet: string) =>
    Array.from({ length: count }, (_, index) =>
      sheet.replace('"S0"', `"S${index}"`).replace('sheetId="1"', `sheetId="${index + 1}"`),
    ).join('');
  const text = Buffer.from(entry.content as Uint8Array).toString();
  entry.content = Buffer.from(text.replace(/<sheet [^>]*>/, repeated));
  entry.size = entry.content.length;
  return CFB.write(files, { type: 'buffer', fileType: 'zip', compression: true }) as Buffer;
}

/** Returns a Word document with a million empty paragraphs after its first line. */
export const docxOfMillionParagraphs = (): Buffer =>
  makeDocx([`First</w:t></w:r></w:p>${'<w:p/>'.repeat(1_000_000)}<w:p><w:r><w:t>Last`]);
