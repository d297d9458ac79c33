import { crc32 } from 'node:zlib';
import { describe, expect, it } from 'vitest';
import { blankFileContent } from './blankFileContent';
import { newIfcGuid } from './ifc';
import { buildStoredZip } from './storedZip';

describe('blankFileContent', () => {
  it.each([
    ['a.docx', 1412],
    ['a.XLSX', 3229],
    ['a.pdf', 437],
    ['a.dxf', 102],
    ['data.csv', 0],
    ['model.rvt', 0],
    ['.md', 0],
  ])('creates %s with %i bytes', (name, size) => {
    expect(blankFileContent(name)).toHaveLength(size);
  });

  it('names notes and models after their file', () => {
    expect(blankFileContent('Notes.md').toString()).toBe('# Notes\n');
    const model = blankFileContent("Café's.ifc").toString();
    expect(model).toContain("FILE_NAME('Caf\\X2\\00E9\\X0\\''s.ifc',");
    expect(model).toMatch(/^#1=IFCPROJECT\('[0-3][\w$]{21}',\$,'Caf\\X2\\00E9\\X0\\''s',/m);
    expect(newIfcGuid()).not.toBe(newIfcGuid());
  });

  it('the table of a PDF has the offsets of its objects', () => {
    const pdf = blankFileContent('a.pdf').toString('latin1');
    const offsets = [...pdf.matchAll(/^(\d{10}) 00000 n $/gm)].map(([, offset]) => Number(offset));
    expect(offsets).toEqual([15, 64, 121, 225]);
    expect(pdf.indexOf('xref')).toBe(274);
    expect(pdf).toContain('startxref\n274\n');
  });
});

describe('buildStoredZip', () => {
  it('writes time and checksum of each part', () => {
    const zip = buildStoredZip(
      [
        { name: 'ä', data: 'one' },
        { name: 'b', data: 'two' },
      ],
      new Date(1979, 11, 31, 23, 59, 59),
    );
    const directory = zip.readUInt32LE(zip.length - 6);
    const second = directory + 46 + 2;
    expect(zip.readUInt32LE(second)).toBe(0x02014b50);
    expect(zip.readUInt32LE(second + 16)).toBe(crc32('two'));
    const local = zip.readUInt32LE(second + 42);
    expect(zip.subarray(local + 30, local + 34).toString()).toBe('btwo');
    // The format doesn't support years before 1980.
    expect(zip.readUInt16LE(local + 12)).toBe((12 << 5) | 31);
    expect(zip.readUInt16LE(local + 10)).toBe((23 << 11) | (59 << 5) | 29);
  });
});
