import type { CreatedType } from '../../../../shared/cad/archicad/operations';
import { isRecord } from '../../../../shared/isRecord';
import { filledText, itemsOf, textOr } from '../../../../shared/read';
import type { PerIdOutcome } from '../replies';
import { deleteCreated, undoneBy } from '../undo/inverses';
import { readDimensionForReplace } from '../undo/stateReaders';
import { type Creation, createElements, referenceIdRefusal, refusalsOf } from './createElements';
import { createDimensions, replaceDimension } from './dimensions';
import { type ElementChange, modifyElements, writeElements } from './elementTypes';
import type { EditedArchicad, OperationKinds, OpResult } from './operationKind';

type Fields = Readonly<Record<string, unknown>>;

/** Types that belong to no story when they are created in a worksheet. */
const STORYLESS = ['LevelDimension', 'RadialDimension', 'AngleDimension', 'Label'];

export const creation = {
  'ac.create': {
    showsInElements: true,
    makesUnknownIds: true,
    touches: ({ hostIds = [] }) => hostIds,
    async run(archicad, { kind, items, hostIds = [] }) {
      if (kind === 'Worksheet') {
        const ids = items.flatMap(({ referenceId }) => filledText(referenceId) ?? []);
        const message = await referenceIdRefusal(archicad, ids);
        if (message !== null) {
          return { failed: [{ id: 'new:0', message }], createdByItem: items.map(() => null) };
        }
      }
      const creating =
        kind === 'Dimension' ? createDimensions(archicad, items) : createWithPosts(archicad, kind, items);
      return resultOf(await creating, hostIds);
    },
    inverse: undoneBy((_op, result) => deleteCreated(result)),
  },
  'ac.dimension.replace': {
    showsInElements: true,
    makesUnknownIds: true,
    touches: ({ id }) => [id],
    run: (archicad, { id, item }) => replaceDimension(archicad, id, item),
    async inverse({ id }, archicad) {
      const item = await readDimensionForReplace(archicad, id);
      return (
        item && {
          undo: ({ replaced }) => replaced.map(([, now]) => ({ op: 'ac.dimension.replace', id: now, item })),
        }
      );
    },
  },
} satisfies Partial<OperationKinds>;

function resultOf({ made, warnings }: Creation, hostIds: readonly string[]): Partial<OpResult> {
  const createdByItem = made.map(({ id }) => id);
  const created = createdByItem.flatMap((id) => id ?? []);
  return {
    // The hosts of the new elements have changed as well, such as the wall of a door.
    ok: created.length > 0 ? hostIds : [],
    failed: made.flatMap(({ id, message }, index) => (id === null ? [{ id: `new:${index}`, message }] : [])),
    created,
    createdByItem,
    warnings,
  };
}

async function createWithPosts(
  archicad: EditedArchicad,
  kind: CreatedType,
  items: readonly Fields[],
): Promise<Creation> {
  const isStoryless = archicad.isWorksheet && STORYLESS.includes(kind);
  const sent = items.map(({ post, ...item }) => {
    if (!isStoryless) return item;
    const { floorIndex, floorInd, ...rest } = item;
    return rest;
  });
  const { made, warnings } = await createElements(archicad, kind, sent);
  const posts = items.flatMap(({ post }, index) => {
    const id = made[index]?.id;
    return id && isRecord(post) ? [{ id, post }] : [];
  });
  return { made, warnings: [...warnings, ...(await applyCreationPostSteps(archicad, kind, posts))] };
}

interface PostStep {
  readonly label: string;
  /** Returns false if the new element doesn't need this step. */
  readonly pick: (post: Fields) => Fields | false;
  readonly write: (
    archicad: EditedArchicad,
    kind: string,
    changes: readonly ElementChange[],
  ) => Promise<PerIdOutcome>;
}

const isFilled = (value: unknown): value is Fields => isRecord(value) && Object.keys(value).length > 0;

const writeInto =
  (command: string, list: string): PostStep['write'] =>
  (archicad, _kind, changes) =>
    writeElements(archicad, command, list, changes);

const POST_STEPS: readonly PostStep[] = [
  {
    label: 'Layer or ID',
    pick: ({ header }) => isFilled(header) && { details: header },
    write: writeInto('SetDetailsOfElements', 'elementsWithDetails'),
  },
  { label: 'Settings', pick: ({ modify }) => isFilled(modify) && modify, write: modifyElements },
  {
    label: 'Favorite',
    pick: ({ favorite }) => textOr(favorite, '') !== '' && { favorite },
    write: writeInto('ApplyFavoritesToElements', 'favoritesToApply'),
  },
  {
    label: 'Parameters',
    pick: ({ gdl }) => itemsOf(gdl).length > 0 && { gdlParameters: gdl },
    write: writeInto('SetGDLParametersOfElements', 'elementsWithGDLParameters'),
  },
];

/** Sets what Archicad only accepts for an existing element. The element is kept even if this fails. */
async function applyCreationPostSteps(
  archicad: EditedArchicad,
  kind: string,
  posts: readonly { readonly id: string; readonly post: Fields }[],
): Promise<readonly string[]> {
  const warnings: string[] = [];
  for (const { label, pick, write } of POST_STEPS) {
    const changes = posts.flatMap(({ id, post }) => {
      const fields = pick(post);
      return fields ? [{ id, fields }] : [];
    });
    if (changes.length > 0) warnings.push(...(await refusalsOf(label, write(archicad, kind, changes))));
  }
  return warnings;
}
