import { parse } from 'node:path';
import { blankDxf, blankPdf } from './drawings';
import { blankIfc } from './ifc';
import { blankDocx, xlsxOf } from './office';

/**
 * Returns the initial content of a new file, depending on its extension: enough to open it in its program, or
 * nothing.
 */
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
