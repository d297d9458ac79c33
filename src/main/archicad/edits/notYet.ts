import type { ArchicadOpKind } from '../../../shared/cad/archicad/operations';
import type { OperationKinds } from './kinds';

/** Stands in for kinds of operations that aren't built yet. Nothing is sent to Archicad. */
export function notYet<Kind extends ArchicadOpKind>(...kinds: readonly Kind[]): OperationKinds<Kind> {
  const missing = kinds.map((kind) => [
    kind,
    {
      run: async () => {
        throw new Error('Dolva can’t do this yet.');
      },
      inverse: null,
    },
  ]);
  // The compiler doesn't follow the kinds through `fromEntries`.
  return Object.fromEntries(missing) as OperationKinds<Kind>;
}
