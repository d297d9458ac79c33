import type { ReactNode } from 'react';
import type { FileKind } from './fileKind';

/** Letters as paths in a box of 2 by 3. Text of this size would be blurred. */
const LETTERS: Readonly<Record<string, string>> = {
  3: 'M0 0H2L.9 1.2Q2 1.2 2 2.1T1 3Q.3 3 0 2.5',
  A: 'M0 3V1Q0 0 1 0T2 1V3M0 1.9H2',
  C: 'M2 .5Q1.6 0 1 0Q0 0 0 1V2Q0 3 1 3Q1.6 3 2 2.5',
  D: 'M0 0V3H.8Q2 3 2 1.5T.8 0Z',
  F: 'M0 3V0H1.9M0 1.5H1.6',
  G: 'M2 .5Q1.6 0 1 0Q0 0 0 1V2Q0 3 1 3H2V1.7H1.2',
  I: 'M1 0V3',
  L: 'M0 0V3H1.8',
  M: 'M0 3V0L1 1.8L2 0V3',
  N: 'M0 3V0L2 3V0',
  P: 'M0 3V0H1.1Q2 0 2 .85T1.1 1.7H0',
  R: 'M0 3V0H1.1Q2 0 2 .8T1.1 1.6H0M1 1.6L2 3',
  T: 'M0 0H2M1 0V3',
  V: 'M0 0L1 3L2 0',
  W: 'M0 0L.5 3L1 .9L1.5 3L2 0',
  Z: 'M0 0H2L0 3H2',
};

function Label({ text, colour }: { readonly text: string; readonly colour: string }) {
  return (
    <>
      <rect x="1.2" y="9.8" width="17.6" height="7" rx="1.7" fill={colour} />
      <g fill="none" stroke="#fff" strokeLinecap="round" strokeLinejoin="round" strokeWidth=".8">
        {[...text].map((letter, at) => (
          <path key={letter} d={LETTERS[letter]} transform={`translate(${4.2 + at * 4.5} 11.5) scale(1.2)`} />
        ))}
      </g>
    </>
  );
}

function Square({ colour, children, x = 5.6 }: { colour: string; children: ReactNode; x?: number }) {
  return (
    <g transform={`translate(${x} 8) scale(1.12)`}>
      <rect width="8" height="8" rx="1.7" fill={colour} />
      <g fill="none" stroke="#fff" strokeLinecap="round" strokeLinejoin="round" strokeWidth=".9">
        {children}
      </g>
    </g>
  );
}

const LABELS: Partial<Record<FileKind, string>> = {
  revit: 'RVT',
  navisworks: 'NWD',
  archicad: 'PLN',
  pdf: 'PDF',
  ifc: 'IFC',
  rhino: '3DM',
  dwg: 'DWG',
  zip: 'ZIP',
};

const DRAWINGS: Partial<Record<FileKind, string>> = {
  excel: 'M2 4H6M4 2V6M2 2H6V6H2Z',
  word: 'M1.8 2.4L2.9 5.8L4 2.8L5.1 5.8L6.2 2.4',
  model: 'M4 1.4L6.4 2.7V5.3L4 6.6L1.6 5.3V2.7ZM1.6 2.7L4 4L6.4 2.7M4 4V6.6',
  image: 'M1.6 6L3.6 3.6L4.9 5.1L5.6 4.4L6.6 6M5.4 2.2h.01',
};

/** Draws the mark that shows the kind of a file, in the 20 by 20 grid of its sheet. */
export function FileKindMark({ kind, colour }: { readonly kind: FileKind; readonly colour: string }) {
  const label = LABELS[kind];
  if (label) return <Label text={label} colour={colour} />;
  return (
    <Square colour={colour} x={kind === 'word' ? 4.2 : 5.6}>
      <path d={DRAWINGS[kind] ?? 'M2 2.4H6M2 4H6M2 5.6H4.6'} />
    </Square>
  );
}
