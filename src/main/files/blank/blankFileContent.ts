import { parse } from 'node:path';
import { blankDxf, blankPdf } from './drawings';
import { blankIfc } from './ifc';
import { blankDocx, xlsxOf } from './office';

/** What a new file of this name begins with: enough to open in the program it is for, or nothing. */
export function blankFileContent(fileName: string): Buffer {
  const { name: stem, ext } = parse(fileName);
  switch (ext.toLowerCase()) {
    case '.docx':
      return blankDocx();
    case '.xlsx':
      return xlsxOf([]);
    case '.pdf':
      return blankPdf();
    case '.dxf':
      return blankDxf();
    case '.ifc':
      return blankIfc(fileName, stem);
    case '.md':
      return Buffer.from(`# ${stem}\n`);
    default:
      return Buffer.alloc(0);
  }
}
