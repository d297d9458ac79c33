import { namedGuidOf } from '../../../../shared/cad/archicad/guids';
import {
  OPENING_REFUSALS,
  type OpPoint,
  type RefusedElement,
} from '../../../../shared/cad/archicad/operations';
import { isRecord } from '../../../../shared/isRecord';
import { itemsOf, textOr } from '../../../../shared/read';
import { elementsOf } from '../../bridge';
import { pointOf } from '../../values';
import { ifRefused, type PerIdOutcome, readConnected, readDetails } from '../replies';
import type { EditedArchicad } from './operationKind';

/**
 * The elements to send for a transform. Archicad also moves everything that is attached to an element, and
 * the rest of its group. These elements must not be sent as well, or they would move twice.
 */
export interface CarriedSelection {
  readonly send: readonly string[];
  /** Maps each element that isn't sent to the selected element that it moves with. */
  readonly carriedBy: ReadonlyMap<string, string>;
  /** Selected doors and windows whose wall isn't selected. */
  readonly lone: readonly { readonly id: string; readonly wall: string | null }[];
  readonly grouped: boolean;
}

const HUNG = ['Door', 'Window', 'Skylight', 'Label'];

export async function carriedSelection(
  archicad: EditedArchicad,
  ids: readonly string[],
  alwaysLooksUpGroups: boolean,
): Promise<CarriedSelection> {
  const selection = await withoutHung(archicad, ids).catch(
    ifRefused({ send: ids, carriedBy: new Map<string, string>(), lone: [], grouped: false }),
  );
  const { send, carriedBy } = selection;
  if (send.length === 0 || (send.length < 2 && !alwaysLooksUpGroups)) return selection;
  const groups = await readGroups(archicad, send).catch(ifRefused([]));
  const firsts = new Map<string, string>();
  const alsoCarried = new Map(carriedBy);
  send.forEach((id, index) => {
    const group = groups[index];
    if (!group) return;
    const first = firsts.get(group);
    if (first === undefined) firsts.set(group, id);
    else alsoCarried.set(id, first);
  });
  return {
    ...selection,
    send: send.filter((id) => !alsoCarried.has(id)),
    carriedBy: alsoCarried,
    grouped: firsts.size > 0,
  };
}

async function withoutHung(archicad: EditedArchicad, ids: readonly string[]): Promise<CarriedSelection> {
  const entries = await readDetails(archicad, ids, ['type']);
  const typeOf = (id: string) => textOr(entries.get(id)?.type, '');
  const selected = new Map(ids.map((id) => [id, id]));
  const carriedBy = new Map<string, string>();
  const lone: { readonly id: string; readonly wall: string | null }[] = [];

  const hung = ids.filter((id) => HUNG.includes(typeOf(id)));
  const details = await readDetails(archicad, hung, ['details']);
  for (const id of hung) {
    const own = details.get(id)?.details;
    const owner = isRecord(own) ? namedGuidOf(own.ownerElementId) : null;
    const carrier = selected.get(owner ?? '');
    if (carrier !== undefined) carriedBy.set(id, carrier);
    else if (typeOf(id) === 'Door' || typeOf(id) === 'Window') lone.push({ id, wall: owner });
  }

  const others = ids.filter((id) => typeOf(id) !== 'Opening');
  if (others.length > 0 && others.length < ids.length) {
    const connected = await readConnected(archicad, others, 'Opening').catch(
      ifRefused(new Map<string, []>()),
    );
    for (const [carrier, openings] of connected) {
      for (const opening of openings) {
        const id = selected.get(opening);
        if (id !== undefined) carriedBy.set(id, carrier);
      }
    }
  }
  return { send: ids.filter((id) => !carriedBy.has(id)), carriedBy, lone, grouped: false };
}

/**
 * Returns the group of each element, in the given order. Returns an empty list while groups are suspended.
 */
async function readGroups(
  archicad: EditedArchicad,
  ids: readonly string[],
): Promise<readonly (string | null)[]> {
  const { suspendGroups } = await archicad.tapir('GetSuspendGroupsMode');
  if (suspendGroups === true) return [];
  const { groupGuids } = await archicad.tapir('GetGroupsOfElements', { elements: elementsOf(ids) });
  return itemsOf(groupGuids).map((entry) => (isRecord(entry) ? namedGuidOf(entry.groupId) : null));
}

/** Adds the elements that moved with another one. They have the same result as that element. */
export function applyCarrierResults(
  { ok, failed }: PerIdOutcome,
  { carriedBy }: CarriedSelection,
): { readonly ok: readonly string[]; readonly failed: readonly RefusedElement[] } {
  const lastCarrier = (id: string): string => {
    const carrier = carriedBy.get(id);
    return carrier === undefined ? id : lastCarrier(carrier);
  };
  const done = new Set(ok);
  const messages = new Map(failed.map(({ id, message }) => [id, message]));
  const carried = [...carriedBy.keys()].map((id) => ({ id, carrier: lastCarrier(id) }));
  return {
    ok: [...ok, ...carried.filter(({ carrier }) => done.has(carrier)).map(({ id }) => id)],
    failed: [
      ...failed,
      ...carried
        .filter(({ carrier }) => !done.has(carrier))
        .map(({ id, carrier }) => ({ id, message: messages.get(carrier) ?? 'Archicad refused it' })),
    ],
  };
}

/** Returns the doors and windows that can't be mirrored, because they would leave their wall. */
export async function mirrorOpeningRefusals(
  archicad: EditedArchicad,
  lone: CarriedSelection['lone'],
  [a, b]: readonly [OpPoint, OpPoint],
  isCopy: boolean,
): Promise<readonly RefusedElement[]> {
  if (isCopy) {
    return lone.map(({ id }) => ({ id, message: OPENING_REFUSALS.mirroredCopy }));
  }
  const walls = lone.flatMap(({ wall }) => wall ?? []);
  const entries = await readDetails(archicad, walls, ['details']).catch(ifRefused(new Map()));
  const axis = { x: b[0] - a[0], y: b[1] - a[1] };
  const runsAlong = (details: unknown): boolean => {
    const begin = isRecord(details) ? pointOf(details.begCoordinate, 9) : null;
    const end = isRecord(details) ? pointOf(details.endCoordinate, 9) : null;
    if (!begin || !end) return false;
    const wall = { x: end.x - begin.x, y: end.y - begin.y };
    const across = Math.abs(wall.x * axis.y - wall.y * axis.x);
    return across <= 1e-6 * Math.hypot(wall.x, wall.y) * Math.hypot(axis.x, axis.y);
  };
  return lone
    .filter(({ wall }) => wall !== null && runsAlong(entries.get(wall)?.details))
    .map(({ id }) => ({ id, message: OPENING_REFUSALS.mirroredAlong }));
}
