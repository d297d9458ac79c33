import type { RhinoOp } from '../../../../shared/cad/rhino/operations';

/**
 * Returns a function that creates an operation for the row with this name. Rhino identifies rows by index,
 * which changes when another row is deleted.
 */
export const rowOf =
  (name: string, operationOf: (index: number) => RhinoOp) =>
  (now: readonly { readonly name: string; readonly index: number }[]): readonly RhinoOp[] | null => {
    const row = now.find((each) => each.name === name);
    return row ? [operationOf(row.index)] : null;
  };
