const FUNCTION = /^[a-z][\w.]*\(/i;
const CELL = /^(?:[\w.]+!|'[^']+'!)?\$?[a-z]{1,3}\$?\d+(?!\w)/i;
const SUM = /^\d[\d.]*\s*[-+*/^]/;

/** Whether Excel would calculate the value of a cell: “=SUM(A1:A3)” or “=B2*2”, but not “= see above”. */
export function isFormula(cell: unknown): boolean {
  const [, formula] = (typeof cell === 'string' && /^=\s*[-+(]*(.+)/.exec(cell)) || [];
  return formula !== undefined && [FUNCTION, CELL, SUM].some((beginning) => beginning.test(formula));
}
