import { fieldsOf, numberOr } from '../../../../shared/read';
import { readDetails } from '../replies';
import { readWallOpenings } from '../undo/geometrySnapshots';
import type { EditedArchicad } from './operationKind';

/** Ids of doors and windows, keyed by the id of their wall and then by their position in it. */
export type WallOpenings = ReadonlyMap<string, ReadonlyMap<string, string>>;

/**
 * Returns the doors and windows of all walls among the elements. Returns nothing if Archicad can't be asked,
 * because an undo or redo is possible without them.
 */
export async function readOpeningsByPosition(
  archicad: EditedArchicad,
  ids: readonly string[],
): Promise<WallOpenings> {
  try {
    const types = await readDetails(archicad, ids, ['type']);
    const walls = await readWallOpenings(
      archicad,
      ids.filter((id) => types.get(id)?.type === 'Wall'),
    );
    const entries = await readDetails(archicad, [...walls.values()].flat(), ['details']);
    const positionOf = (id: string): string => {
      const { centerOffset, sillHeight } = fieldsOf(entries.get(id)?.details);
      return [centerOffset, sillHeight].map((value) => numberOr(value, 0).toFixed(3)).join(' ');
    };
    return new Map([...walls].map(([wall, own]) => [wall, new Map(own.map((id) => [positionOf(id), id]))]));
  } catch (error) {
    console.warn('[archicad] doors and windows not read', error);
    return new Map();
  }
}
