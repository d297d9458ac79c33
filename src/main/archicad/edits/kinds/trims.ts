import { guidOf } from '../../../../shared/cad/archicad/guids';
import type { ArchicadOp } from '../../../../shared/cad/archicad/operations';
import { isRecord } from '../../../../shared/isRecord';
import { filledText, itemsOf, recordsOf } from '../../../../shared/read';
import { elementGuids, elementsOf } from '../../bridge';
import { perIdOutcome, uniqueIds } from '../replies';
import type { EditedArchicad, OperationKinds } from './operationKind';

/** An element and the roof or shell that trims it. */
interface TrimPair {
  readonly id: string;
  readonly trimmer: string;
  readonly trimType?: string;
}

const keyOf = ({ id, trimmer }: TrimPair): string => `${id}|${trimmer}`;

/** Operations that trim elements along a roof or shell. */
export const trims = {
  'ac.trim': {
    async run(archicad, { ids, trimmer, trimType }) {
      const before = new Set((await readElementTrims(archicad, ids)).map(keyOf));
      const reply = await archicad.tapir('TrimElements', {
        elements: elementsOf(ids),
        ...(trimmer !== undefined && { trimmingElement: { guid: trimmer } }),
        ...(trimType !== undefined && { trimType }),
      });
      const made = (await readElementTrims(archicad, ids)).filter((pair) => !before.has(keyOf(pair)));
      return {
        ...perIdOutcome(reply, ids),
        trimsMade: made.map(({ id, trimmer: by }) => ({ id, trimmer: by })),
      };
    },
    inverse: () => ({
      undo: ({ trimsMade: pairs }) => (pairs.length > 0 ? [{ op: 'ac.untrim', pairs }] : []),
    }),
  },
  'ac.untrim': {
    touches: ({ pairs = [], elements = [] }) => [
      ...new Set([...pairs.flatMap(({ id, trimmer }) => [id, trimmer]), ...elements]),
    ],
    async run(archicad, { pairs, elements = [] }) {
      const removed = pairs ?? (await readElementTrims(archicad, elements));
      if (removed.length === 0) {
        return { failed: elements.map((id) => ({ id, message: 'Not trimmed by a roof or shell' })) };
      }
      const elementPairs = removed.map(({ id, trimmer }) => ({
        elementId: { guid: id },
        trimmingElementId: { guid: trimmer },
      }));
      const reply = await archicad.tapir('RemoveElementTrims', { elementPairs });
      return perIdOutcome(
        reply,
        removed.map(({ id }) => id),
      );
    },
    async inverse({ pairs, elements = [] }, archicad) {
      const read = await readElementTrims(archicad, pairs?.map(({ id }) => id) ?? elements);
      const typeOf = new Map(read.map((pair) => [keyOf(pair), pair.trimType]));
      const removed = (pairs ?? read).map(
        (pair): TrimPair => ({ ...pair, trimType: pair.trimType ?? typeOf.get(keyOf(pair)) }),
      );
      return { undo: ({ ok }) => trimAgain(removed, new Set(ok)) };
    },
  },
} satisfies Partial<OperationKinds>;

/** Returns one operation for all elements that the same roof or shell has trimmed in the same way. */
function trimAgain(pairs: readonly TrimPair[], done: ReadonlySet<string>): readonly ArchicadOp[] {
  const operations = new Map<string, ArchicadOp<'ac.trim'>>();
  for (const { id, trimmer, trimType } of pairs.filter((pair) => done.has(pair.id))) {
    const key = `${trimmer}|${trimType}`;
    const ids = [...(operations.get(key)?.ids ?? []), id];
    operations.set(key, { op: 'ac.trim', ids, trimmer, ...(trimType !== undefined && { trimType }) });
  }
  return [...operations.values()];
}

const readTrims = async (archicad: EditedArchicad, ids: readonly string[]): Promise<readonly unknown[]> =>
  itemsOf((await archicad.tapir('GetElementTrims', { elements: elementsOf(ids) })).elementTrims);

/** Returns the roofs and shells that trim the elements. */
async function readElementTrims(
  archicad: EditedArchicad,
  ids: readonly string[],
): Promise<readonly TrimPair[]> {
  const requested = uniqueIds(ids);
  if (requested.length === 0) return [];
  const answers = await readTrims(archicad, requested);
  const silent = new Set<string>();
  const pairs = requested.flatMap((id, index): readonly TrimPair[] => {
    const answer = answers[index];
    if (isRecord(answer) && !answer.error) {
      return recordsOf(answer.trimmedBy).flatMap((trim) => {
        const trimmer = guidOf(trim);
        return trimmer ? [{ id, trimmer, trimType: filledText(trim.trimType) }] : [];
      });
    }
    silent.add(id);
    return [];
  });
  return silent.size === 0 ? pairs : [...pairs, ...(await trimsByRoofs(archicad, silent))];
}

/** Finds the trims of elements that don't report them. The roofs and shells always do. */
async function trimsByRoofs(
  archicad: EditedArchicad,
  trimmed: ReadonlySet<string>,
): Promise<readonly TrimPair[]> {
  const trimmers: string[] = [];
  for (const elementType of ['Roof', 'Shell']) {
    const reply = await archicad.tapir('GetElementsByType', { elementType }).catch(() => null);
    trimmers.push(...elementGuids(reply?.elements));
  }
  const answers = trimmers.length > 0 ? await readTrims(archicad, trimmers) : [];
  return trimmers.flatMap((trimmer, index) => {
    const answer = answers[index];
    const ids = uniqueIds(elementGuids(isRecord(answer) ? answer.trims : []));
    return ids.filter((id) => trimmed.has(id)).map((id) => ({ id, trimmer }));
  });
}
