import type { RhinoOp } from '../../../../shared/cad/rhino/operations';

/** Rhino takes places in its lists, which shift when somebody deletes a row there: the name finds the row again. */
export const rowOf =
  (name: string, operationOf: (index: number) => RhinoOp) =>
  (now: readonly { readonly name: string; readonly index: number }[]): readonly RhinoOp[] | null => {
    const row = now.find((each) => each.name === name);
    return row ? [operationOf(row.index)] : null;
  };
