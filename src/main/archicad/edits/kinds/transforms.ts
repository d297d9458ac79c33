import { withoutGuids } from '../../../../shared/cad/archicad/guids';
import { type ArchicadOp, OPENING_REFUSALS } from '../../../../shared/cad/archicad/operations';
import { roundTo } from '../../../../shared/geometry/roundTo';
import { isRecord } from '../../../../shared/isRecord';
import { fieldsOf, itemsOf, numberOr, textOr } from '../../../../shared/read';
import { elementGuids, elementsOf } from '../../bridge';
import {
  elementId,
  errorMessage,
  ifRefused,
  type PerIdOutcome,
  perIdOutcome,
  readDetails,
  sentPoint,
  sentVector,
} from '../replies';
import { deleteCreated, restoreValues, undoIfChanged, undoneBy } from '../undo/inverses';
import {
  applyCarrierResults,
  type CarriedSelection,
  carriedSelection,
  mirrorOpeningRefusals,
} from './carried';
import type { EditedArchicad, OperationKinds, OpResult } from './operationKind';

type Fields = Readonly<Record<string, unknown>>;

const OWNERS_MS = 30_000;

/** Sends the selected elements that don't move together with another one. All of them get the same fields. */
async function transform(
  archicad: EditedArchicad,
  ids: readonly string[],
  command: string,
  list: string,
  fields: Fields,
): Promise<Partial<OpResult>> {
  const selection = await carriedSelection(archicad, ids, false);
  const { send } = selection;
  const entries = send.map((id) => ({ ...elementId(id), ...fields }));
  return applyCarrierResults(
    perIdOutcome(await archicad.tapir(command, { [list]: entries }), send),
    selection,
  );
}

const allElements = async (archicad: EditedArchicad): Promise<readonly string[]> =>
  elementGuids((await archicad.tapir('GetAllElements')).elements);

/** Returns the elements that were added since, without those that are parts of others. */
async function newRoots(archicad: EditedArchicad, before: readonly string[]): Promise<readonly string[]> {
  const old = new Set(before);
  const added = (await allElements(archicad)).filter((id) => !old.has(id));
  if (added.length === 0) return added;
  const parameters = { elements: elementsOf(added), ownerMode: 'root' };
  const owners = await archicad
    .tapir('GetHierarchicalElementOwners', parameters, OWNERS_MS)
    .then((reply) => itemsOf(reply.owners))
    .catch(() => []);
  return added.filter((_, index) => {
    const owner = owners[index];
    return !isRecord(owner) || owner.hierarchicalElementType !== 'ChildElement';
  });
}

/**
 * Returns the copies that were added since. They are sorted by their content, because a redo creates the same
 * copies again and must list them in the same order.
 */
async function newCopies(
  archicad: EditedArchicad,
  before: readonly string[],
): Promise<Pick<OpResult, 'created' | 'createdUnordered'>> {
  const created = await newRoots(archicad, before);
  if (created.length < 2) return { created, createdUnordered: false };
  const fields = ['type', 'floorIndex', 'layerIndex', 'details'] as const;
  const entries = await readDetails(archicad, created, fields).catch(ifRefused(null));
  if (created.some((id) => !entries?.has(id))) return { created, createdUnordered: true };
  const contents = new Map(created.map((id) => [id, contentOf(entries?.get(id))]));
  const contentById = (id: string) => contents.get(id) ?? '';
  return {
    created: created.toSorted((one, other) => (contentById(one) < contentById(other) ? -1 : 1)),
    createdUnordered: false,
  };
}

/** Returns the same text for elements that differ only in their GUIDs or by rounding errors. */
function contentOf(entry: Fields | undefined): string {
  const rounded = (_: string, part: unknown) => (typeof part === 'number' ? roundTo(part, 4) : part);
  return withoutGuids(JSON.stringify(entry, rounded) ?? '');
}

async function multiply(
  archicad: EditedArchicad,
  { ids, count, by, rotation, distribute }: ArchicadOp<'ac.multiply'>,
): Promise<Partial<OpResult>> {
  const selection = await carriedSelection(archicad, ids, true);
  const message = OPENING_REFUSALS.rotatedCopy;
  const refused = rotation ? selection.lone.map(({ id }) => ({ id, message })) : [];
  const send = withoutRefused(selection, refused);
  if (send.length === 0) return applyCarrierResults({ ok: [], failed: refused }, selection);

  const before = count > 1 || selection.grouped ? await allElements(archicad) : null;
  const reply = await archicad.tapir('MultiplyElements', {
    elements: elementsOf(send),
    numberOfCopies: count,
    ...(by && { moveVector: sentVector(by) }),
    ...(rotation && { rotation: { origin: sentPoint(rotation.origin), angle: rotation.angle } }),
    ...(distribute && { distribute: true }),
  });
  const answers = itemsOf(reply.copiesOfElements);
  const copies = send.map((id, index) => {
    const answer = answers[index];
    return { id, answer, made: isRecord(answer) ? elementGuids(answer.elements) : [] };
  });
  const failed = copies
    .filter(({ made }) => made.length === 0)
    .map(({ id, answer }) => ({ id, message: errorMessage(answer, 'Archicad did not copy it') }));
  const ok = copies.filter(({ made }) => made.length > 0).map(({ id }) => id);
  // For a group, Archicad only reports the copies of the element that was sent.
  const isUnclear = before !== null && (selection.grouped || failed.length > 0);
  return {
    ...applyCarrierResults({ ok, failed: [...refused, ...failed] }, selection),
    ...(isUnclear ? await newCopies(archicad, before) : { created: copies.flatMap(({ made }) => made) }),
  };
}

const withoutRefused = ({ send }: CarriedSelection, refused: PerIdOutcome['failed']): readonly string[] =>
  send.filter((id) => !refused.some((refusal) => refusal.id === id));

async function mirror(
  archicad: EditedArchicad,
  { ids, axis, copy }: ArchicadOp<'ac.mirror'>,
): Promise<Partial<OpResult>> {
  const isCopy = copy === true;
  const selection = await carriedSelection(archicad, ids, isCopy);
  const refused = await mirrorOpeningRefusals(archicad, selection.lone, axis, isCopy);
  const send = withoutRefused(selection, refused);
  if (send.length === 0) return applyCarrierResults({ ok: [], failed: refused }, selection);

  const before = isCopy ? await allElements(archicad) : null;
  const mirrorAxis = { beginPoint: sentPoint(axis[0]), endPoint: sentPoint(axis[1]) };
  const elementsWithMirrorAxes = send.map((id) => ({ ...elementId(id), mirrorAxis, copy: isCopy }));
  const outcome = perIdOutcome(await archicad.tapir('MirrorElements', { elementsWithMirrorAxes }), send);
  return {
    ...applyCarrierResults({ ok: outcome.ok, failed: [...refused, ...outcome.failed] }, selection),
    ...(before && (await newCopies(archicad, before))),
  };
}

/**
 * Returns the positions of doors and windows in their walls, keyed by id. Mirroring one of them back doesn't
 * restore its position unless the axis is exactly perpendicular to the wall.
 */
async function readPlacesInWalls(archicad: EditedArchicad, ids: readonly string[]) {
  const types = await readDetails(archicad, ids, ['type']);
  const openings = ids.filter((id) => ['Door', 'Window'].includes(textOr(types.get(id)?.type, '')));
  const places = new Map<string, Pick<ArchicadOp<'ac.modify'>, 'elementType' | 'fields'>>();
  for (const [id, { type, details }] of await readDetails(archicad, openings, ['type', 'details'])) {
    const { centerOffset } = fieldsOf(details);
    if (typeof centerOffset === 'number') {
      places.set(id, { elementType: textOr(type, ''), fields: { centerOffset } });
    }
  }
  return places;
}

async function paste(
  archicad: EditedArchicad,
  { ids, by, cut, floorIndex }: ArchicadOp<'ac.paste'>,
): Promise<Partial<OpResult>> {
  const result = await archicad.run(
    cut ? { op: 'ac.move', ids, by } : { op: 'ac.multiply', ids, count: 1, by },
  );
  const pasted = cut ? result.ok : result.created;
  if (floorIndex === undefined || pasted.length === 0) return result;
  const elementsWithDetails = pasted.map((id) => ({ ...elementId(id), details: { floorIndex } }));
  const reply = await archicad.tapir('SetDetailsOfElements', { elementsWithDetails });
  const warnings = perIdOutcome(reply, pasted).failed.map(
    ({ message }) => `Could not move an element to the story: ${message}`,
  );
  return { ...result, warnings };
}

/** Operations that move, copy or delete elements without changing them otherwise. */
export const transforms = {
  'ac.move': {
    showsInElements: true,
    run: (archicad, { ids, by, copy }) =>
      copy
        ? archicad.run({ op: 'ac.multiply', ids, count: 1, by })
        : transform(archicad, ids, 'MoveElements', 'elementsWithMoveVectors', { moveVector: sentVector(by) }),
    inverse: undoneBy(({ by, copy }, result) =>
      copy ? deleteCreated(result) : undoIfChanged(result, (ids) => ({ op: 'ac.move', ids, by: back(by) })),
    ),
  },
  'ac.rotate': {
    showsInElements: true,
    run(archicad, { ids, origin, angle, copy }) {
      if (copy) return archicad.run({ op: 'ac.multiply', ids, count: 1, rotation: { origin, angle } });
      const [x, y] = origin;
      return transform(archicad, ids, 'RotateElements', 'elementsWithRotations', {
        rotation: {
          origin: { x, y },
          beginPoint: { x: x + 1, y },
          endPoint: { x: x + Math.cos(angle), y: y + Math.sin(angle) },
        },
      });
    },
    inverse: undoneBy(({ origin, angle, copy }, result) =>
      copy
        ? deleteCreated(result)
        : undoIfChanged(result, (ids) => ({ op: 'ac.rotate', ids, origin, angle: -angle })),
    ),
  },
  'ac.mirror': {
    showsInElements: true,
    run: mirror,
    async inverse({ ids, axis, copy }, archicad) {
      if (copy === true) return { undo: deleteCreated };
      const places = await readPlacesInWalls(archicad, ids);
      return {
        undo: (result) => [
          ...undoIfChanged(result, (changed) => ({ op: 'ac.mirror', ids: changed, axis })),
          ...restoreValues(places, result, (changed, place) => ({ op: 'ac.modify', ids: changed, ...place })),
        ],
      };
    },
  },
  'ac.multiply': {
    showsInElements: true,
    run: multiply,
    inverse: undoneBy((_, result) => deleteCreated(result)),
  },
  'ac.paste': {
    showsInElements: true,
    run: paste,
    async inverse({ ids, by, cut, floorIndex }, archicad) {
      if (!cut) return { undo: deleteCreated };
      const stories = new Map<string, number>();
      if (floorIndex !== undefined) {
        for (const [id, entry] of await readDetails(archicad, ids, ['floorIndex'])) {
          const story = numberOr(entry.floorIndex, null);
          if (story !== null) stories.set(id, story);
        }
      }
      return {
        undo: (result) => [
          ...restoreValues(stories, result, (changed, story) => ({
            op: 'ac.header',
            ids: changed,
            set: { floorIndex: story },
          })),
          ...undoIfChanged(result, (changed) => ({ op: 'ac.move', ids: changed, by: back(by) })),
        ],
      };
    },
  },
  'ac.delete': {
    showsInElements: true,
    async run(archicad, { ids }) {
      const reply = await archicad.tapir('DeleteElements', { elements: elementsOf(ids) });
      const { ok, failed } = perIdOutcome(reply, ids);
      if (failed.length === 0) return { ok, failed };
      // A door is deleted together with its wall, and Archicad then reports it as missing.
      const refused = failed.map(({ id }) => id);
      const existing = await readDetails(archicad, refused, ['type']).catch(() => null);
      const isDeleted = (id: string) => existing !== null && !existing.has(id);
      return { ok: [...ok, ...refused.filter(isDeleted)], failed: failed.filter(({ id }) => !isDeleted(id)) };
    },
    inverse: null,
  },
} satisfies Partial<OperationKinds>;

const back = ([x, y, z]: ArchicadOp<'ac.move'>['by']) => [-x, -y, -z] as const;
