import { elementsOf } from '../bridge';
import { deleteCreated, undoneBy } from './inverses';
import type { OperationKinds } from './kinds';
import { notYet } from './notYet';
import { elementId, perIdOutcome, sentVector } from './replies';

export const transforms: OperationKinds<
  'ac.move' | 'ac.rotate' | 'ac.mirror' | 'ac.multiply' | 'ac.paste' | 'ac.delete'
> = {
  ...notYet('ac.rotate', 'ac.mirror', 'ac.multiply', 'ac.paste'),
  'ac.move': {
    async run(archicad, { ids, by }) {
      const elementsWithMoveVectors = ids.map((id) => ({ ...elementId(id), moveVector: sentVector(by) }));
      return perIdOutcome(await archicad.tapir('MoveElements', { elementsWithMoveVectors }), ids);
    },
    inverse: undoneBy(({ by: [x, y, z], copy }, result) =>
      copy ? deleteCreated(result) : [{ op: 'ac.move', ids: result.ok, by: [-x, -y, -z] }],
    ),
  },
  'ac.delete': {
    run: async (archicad, { ids }) =>
      perIdOutcome(await archicad.tapir('DeleteElements', { elements: elementsOf(ids) }), ids),
    inverse: null,
  },
};
