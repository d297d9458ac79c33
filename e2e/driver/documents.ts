import { utils, write } from '@e965/xlsx';
import { buildStoredZip } from '../../src/main/files/blank/storedZip';

const A4 = [595, 842] as const;

/** Returns a PDF with a line of text on each page. Sizes are in points, A4 by default. */
export function makePdf(
  lines: readonly string[],
  sizes: readonly (readonly [width: number, height: number])[] = [],
): Buffer {
  const pages = lines.map((_, index) => 4 + 2 * index);
  const objects = [
    '<</Type/Catalog/Pages 2 0 R>>',
    `<</Type/Pages/Count ${lines.length}/Kids[${pages.map((page) => `${page} 0 R`).join(' ')}]>>`,
    '<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>',
    ...lines.flatMap((line, index) => {
      const text = `BT/F1 24 Tf 72 720 Td(${line})Tj ET`;
      return [
        `<</Type/Page/Parent 2 0 R/MediaBox[0 0 ${(sizes[index] ?? A4).join(' ')}]/Resources<</Font<</F1 3 0 R>>>>/Contents ${5 + 2 * index} 0 R>>`,
        `<</Length ${text.length}>>stream\n${text}\nendstream\n`,
      ];
    }),
  ];
  return pdfOf(objects);
}

const COMMENT_KINDS = [
  '/Text',
  '/FreeText/DA(/Helv 9 Tf)',
  '/Line/L[300 300 340 310]',
  '/Square',
  '/Polygon/BE<</S/C/I 1>>/Vertices[60 400 100 400 100 420 60 420]',
  '/Highlight/QuadPoints[60 420 100 420 60 400 100 400]',
  '/Stamp',
  '/Caret',
  '/Ink/InkList[[60 400 80 420 100 400]]',
  '/FileAttachment/FS<</Type/Filespec/F(survey.txt)>>',
];

/**
 * Returns a PDF page with ten kinds of comments without pictures of their own. The first has a reply. The texts
 * are "Comment 1" to "Comment 10", by "Reviewer 1" to "Reviewer 10".
 */
export function makePdfWithComments(): Buffer {
  const comments = COMMENT_KINDS.map((kind, index) => {
    const bottom = 760 - 70 * index;
    return `<</Type/Annot/Subtype${kind}/Rect[60 ${bottom} 100 ${bottom + 20}]/T(Reviewer ${index + 1})/Contents(Comment ${index + 1})/C[1 0 0]>>`;
  });
  const reply =
    '<</Type/Annot/Subtype/Text/Rect[60 760 100 780]/T(Architect)/Contents(Agreed)/F 2/IRT 4 0 R>>';
  const annotations = [...comments, reply];
  return pdfOf([
    '<</Type/Catalog/Pages 2 0 R>>',
    '<</Type/Pages/Count 1/Kids[3 0 R]>>',
    `<</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]/Annots[${annotations.map((_, index) => `${index + 4} 0 R`).join(' ')}]>>`,
    ...annotations,
  ]);
}

/** Returns a PDF with these objects, of which the first is its catalog. */
export function pdfOf(objects: readonly string[]): Buffer {
  let file = '%PDF-1.4\n';
  const places = objects.map((content, index) => {
    const place = file.length;
    file += `${index + 1} 0 obj${content}endobj\n`;
    return `${String(place).padStart(10, '0')} 00000 n \n`;
  });
  const size = objects.length + 1;
  return Buffer.from(
    `${file}xref\n0 ${size}\n0000000000 65535 f \n${places.join('')}trailer<</Size ${size}/Root 1 0 R>>\nstartxref\n${file.length}\n%%EOF`,
    'latin1',
  );
}

const PACKAGE = 'http://schemas.openxmlformats.org/package/2006';
const OFFICE = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';
const WORD = 'http://schemas.openxmlformats.org/wordprocessingml/2006/main';
const COMPATIBILITY = 'http://schemas.openxmlformats.org/markup-compatibility/2006';
const VML = 'urn:schemas-microsoft-com:vml';
const DRAWING = ['wordprocessingDrawing', 'main', 'picture'].map(
  (name) => `http://schemas.openxmlformats.org/drawingml/2006/${name}`,
);

/** Returns a Word document with a line of text on each page, and with the given contents of `w:styles`. */
export function makeDocx(lines: readonly string[], styles = ''): Buffer {
  const paragraphs = lines.map((line) => `<w:p><w:r><w:t>${line}</w:t></w:r></w:p>`);
  return docxOf(paragraphs.join('<w:p><w:r><w:br w:type="page"/></w:r></w:p>'), { styles });
}

export interface DocxParts {
  /** Contents of `w:styles`. */
  readonly styles?: string;
  /** Contents of `w:numbering`. */
  readonly numbering?: string;
  /** Contents of `w:comments`. */
  readonly comments?: string;
  /** Contents of `w:footnotes`. */
  readonly footnotes?: string;
  /** Contents of headers, keyed by the ids of their relationships. They contain the same pictures as the text. */
  readonly headers?: Readonly<Record<string, string>>;
  /** Pictures by their file names. The ids of their relationships are the names without the ending. */
  readonly pictures?: Readonly<Record<string, Buffer>>;
}

/** Returns a Word document with the given contents of `w:body`. */
export function docxOf(
  body: string,
  { styles = '', numbering = '', comments = '', footnotes = '', headers = {}, pictures = {} }: DocxParts = {},
): Buffer {
  const types = 'application/vnd.openxmlformats-officedocument.wordprocessingml';
  const names = ['w', 'r', 'mc', 'v', 'wp', 'a', 'pic'].map(
    (name, at) => `xmlns:${name}="${[WORD, OFFICE, COMPATIBILITY, VML, ...DRAWING][at]}"`,
  );
  const images = Object.keys(pictures).map((name) => [name.replace(/\..*/, ''), 'image', `media/${name}`]);
  const relationships = (related: readonly (readonly string[])[]) => {
    const entries = related.map(
      ([id, type, target]) => `<Relationship Id="${id}" Type="${OFFICE}/${type}" Target="${target}"/>`,
    );
    return `<Relationships xmlns="${PACKAGE}/relationships">${entries.join('')}</Relationships>`;
  };
  const headerIds = Object.keys(headers);
  const named = Object.entries({ styles, numbering, comments, footnotes });
  const parts = [
    ['document', 'document.main'],
    ...named.map(([name]) => [name, name]),
    ...headerIds.map((id) => [id, 'header']),
  ].map(([part, type]) => `<Override PartName="/word/${part}.xml" ContentType="${types}.${type}+xml"/>`);
  const imageTypes = ['png', 'jpeg', 'tiff'].map(
    (type) => `<Default Extension="${type}" ContentType="image/${type}"/>`,
  );
  return buildStoredZip([
    {
      name: '[Content_Types].xml',
      data: `<Types xmlns="${PACKAGE}/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>${imageTypes.join('')}${parts.join('')}</Types>`,
    },
    {
      name: '_rels/.rels',
      data: `<Relationships xmlns="${PACKAGE}/relationships"><Relationship Id="rId1" Type="${OFFICE}/officeDocument" Target="word/document.xml"/></Relationships>`,
    },
    {
      name: 'word/_rels/document.xml.rels',
      data: relationships([
        ...named.map(([name]) => [name, name, `${name}.xml`]),
        ...headerIds.map((id) => [id, 'header', `${id}.xml`]),
        ...images,
      ]),
    },
    ...named.map(([name, content]) => ({
      name: `word/${name}.xml`,
      data: `<w:${name} xmlns:w="${WORD}">${content}</w:${name}>`,
    })),
    ...Object.entries(headers).flatMap(([id, content]) => [
      { name: `word/${id}.xml`, data: `<w:hdr ${names.join(' ')}>${content}</w:hdr>` },
      { name: `word/_rels/${id}.xml.rels`, data: relationships(images) },
    ]),
    ...Object.entries(pictures).map(([name, data]) => ({ name: `word/media/${name}`, data })),
    {
      name: 'word/document.xml',
      data: `<w:document ${names.join(' ')}><w:body>${body}<w:sectPr><w:pgSz w:w="11906" w:h="16838"/><w:pgMar w:top="1440" w:right="1440" w:bottom="1440" w:left="1440"/></w:sectPr></w:body></w:document>`,
    },
  ]);
}

/** Returns an Excel workbook with the rows of its sheets, which are keyed by their names. */
export function makeWorkbook(sheets: Readonly<Record<string, readonly (readonly unknown[])[]>>): Buffer {
  const book = utils.book_new();
  for (const [name, rows] of Object.entries(sheets)) {
    utils.book_append_sheet(book, utils.aoa_to_sheet(rows as unknown[][]), name);
  }
  return write(book, { type: 'buffer' });
}
