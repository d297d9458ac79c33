import { randomBytes } from 'node:crypto';

/** Returns an IFC4 model that contains only its project. */
export function blankIfc(fileName: string, projectName: string): Buffer {
  const time = new Date().toISOString().slice(0, 19);
  const lines = [
    'ISO-10303-21;',
    'HEADER;',
    "FILE_DESCRIPTION(('ViewDefinition [ReferenceView_V1.2]'),'2;1');",
    `FILE_NAME('${stepString(fileName)}','${time}',(''),(''),'','Dolva','');`,
    "FILE_SCHEMA(('IFC4'));",
    'ENDSEC;',
    'DATA;',
    `#1=IFCPROJECT('${newIfcGuid()}',$,'${stepString(projectName)}',$,$,$,$,$,$);`,
    'ENDSEC;',
    'END-ISO-10303-21;',
  ];
  return Buffer.from(lines.map((line) => `${line}\n`).join(''), 'latin1');
}

const GUID_ALPHABET = '0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz_$';

/**
 * Returns a random GUID of 128 bits as 22 characters of 6 bits each. The first character has only two bits.
 */
export function newIfcGuid(): string {
  let rest = BigInt(`0x${randomBytes(16).toString('hex')}`);
  let guid = '';
  for (let place = 0; place < 22; place++) {
    guid = GUID_ALPHABET.charAt(Number(rest & 63n)) + guid;
    rest >>= 6n;
  }
  return guid;
}

/** Escapes a text for a string in a STEP file, which may only contain ASCII. */
function stepString(text: string): string {
  return text.replace(/['\\]/g, '$&$&').replace(/[^ -~]+/g, (run) => {
    const units = Array.from({ length: run.length }, (_, index) =>
      run.charCodeAt(index).toString(16).toUpperCase().padStart(4, '0'),
    );
    return `\\X2\\${units.join('')}\\X0\\`;
  });
}
