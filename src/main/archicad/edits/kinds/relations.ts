import { guidOf, namedGuidOf } from '../../../../shared/cad/archicad/guids';
import type { ArchicadOp, SolidLink } from '../../../../shared/cad/archicad/operations';
import { fieldsOf, filledOr, itemsOf, recordsOf } from '../../../../shared/read';
import { ArchicadBridgeError, elementGuids, elementsOf } from '../../bridge';
import { askInBatches } from '../../plan/client';
import {
  elementId,
  errorMessage,
  madeGuid,
  perIdOutcome,
  readModificationStamps,
  sendToEach,
} from '../replies';
import { undoneBy } from '../undo/inverses';
import { favoriteSnapshot, readSolidLinks, solidLinkKey } from '../undo/stateReaders';
import type { EditedArchicad, OperationKinds, OpResult } from './operationKind';

type Ids = readonly string[];

const GROUPS_AT_ONCE = 1000;

const forElements =
  (command: string) =>
  async (archicad: EditedArchicad, { ids }: { readonly ids: Ids }): Promise<Partial<OpResult>> =>
    perIdOutcome(await archicad.tapir(command, { elements: elementsOf(ids) }), ids);

/**
 * Locks or unlocks elements. Archicad can't report which ones are locked, but only an element that has changed
 * gets another modification stamp.
 */
const changeLocks =
  (command: 'LockElements' | 'UnlockElements') =>
  async (archicad: EditedArchicad, { ids }: { readonly ids: Ids }): Promise<Partial<OpResult>> => {
    const before = await readModificationStamps(archicad, ids);
    const outcome = perIdOutcome(await archicad.tapir(command, { elements: elementsOf(ids) }), ids);
    const after = await readModificationStamps(archicad, ids).catch(() => before);
    return { ...outcome, relocked: outcome.ok.filter((id) => after.get(id) !== before.get(id)) };
  };

/**
 * Returns null if no stamp has changed. Either all elements already were as wanted, or this Archicad doesn't
 * stamp locks, and then an undo might change the locks of colleagues.
 */
const undoLocks = ({ ok, relocked }: OpResult, op: 'ac.lock' | 'ac.unlock'): readonly ArchicadOp[] | null => {
  if (relocked.length > 0) return [{ op, ids: relocked }];
  return ok.length > 0 ? null : [];
};

const linkedIds = ({ links }: { readonly links: readonly SolidLink[] }): Ids => [
  ...new Set(links.flatMap(({ target, operator }) => [target, operator])),
];

/** Operations on how elements belong together, who may change them, and which favorites they use. */
export const relations = {
  'ac.favorite': {
    async run(archicad, { op: _op, ids, favorite, keepFields = [], ...flags }) {
      const reply = await archicad.tapir('ApplyFavoritesToElements', {
        ...flags,
        favoritesToApply: ids.map((id) => ({ ...elementId(id), favorite })),
        ...(keepFields.length > 0 && { keepFields }),
      });
      return perIdOutcome(reply, ids);
    },
    inverse: ({ ids }, archicad, position) => favoriteSnapshot(archicad, ids, position),
  },
  'ac.favorites.delete': {
    async run(archicad, { names }) {
      if (names.length === 0) return {};
      await archicad.tapir('DeleteFavorites', { favorites: names }).catch((error: unknown) => {
        // The favorites may already have been deleted, which is fine. After any other error, they may still
        // exist.
        if (!(error instanceof ArchicadBridgeError) || error.code !== 'command_failed') throw error;
      });
      return {};
    },
    inverse: null,
  },

  'ac.group': {
    async run(archicad, { ids, recreates }) {
      const elementGroups = [{ elements: elementsOf(ids) }];
      const [entry] = itemsOf((await archicad.tapir('CreateGroups', { elementGroups })).groupGuids);
      const group = madeGuid(entry, 'groupId');
      if (!group) {
        const message = errorMessage(entry, 'Archicad did not group them');
        return { failed: ids.map((id) => ({ id, message })) };
      }
      return {
        ok: ids,
        createdGroups: [group],
        replaced: recreates === undefined ? [] : [[recreates, group]],
      };
    },
    inverse: undoneBy((_op, { createdGroups: groupIds }) =>
      groupIds.length > 0 ? [{ op: 'ac.ungroup', groupIds }] : [],
    ),
  },
  'ac.ungroup': {
    run: (archicad, { groupIds }) => sendToEach(archicad, ['UngroupElements', 'groups', 'groupId'], groupIds),
    async inverse(_op, archicad) {
      const members = await readGroupMembers(archicad);
      return {
        undo: ({ ok }) =>
          ok.flatMap((recreates): readonly ArchicadOp[] => {
            const ids = members.get(recreates) ?? [];
            return ids.length > 1 ? [{ op: 'ac.group', ids, recreates }] : [];
          }),
      };
    },
  },

  'ac.lock': {
    run: changeLocks('LockElements'),
    inverse: undoneBy((_op, result) => undoLocks(result, 'ac.unlock')),
  },
  'ac.unlock': {
    run: changeLocks('UnlockElements'),
    inverse: undoneBy((_op, result) => undoLocks(result, 'ac.lock')),
  },
  'ac.reserve': { leavesNoStep: true, run: reserve, inverse: null },
  'ac.release': { leavesNoStep: true, run: forElements('ReleaseElements'), inverse: null },
  'ac.merge': { run: forElements('MergeElements'), inverse: null },

  'ac.solidLink': {
    touches: linkedIds,
    run: (archicad, { links }) => writeSolidLinks(archicad, 'CreateSolidElementLinks', links),
    async inverse({ links }, archicad) {
      const before = await readSolidLinks(archicad, targetsOf(links));
      return {
        undo(result) {
          const made = changedLinks(links, result);
          const added = made.filter((link) => !before.has(solidLinkKey(link)));
          const changed = made.filter((link) => isOther(link, before.get(solidLinkKey(link))));
          return [
            ...forLinks('ac.solidUnlink', added),
            ...forLinks('ac.solidLink', asBefore(changed, before)),
          ];
        },
      };
    },
  },
  'ac.solidUnlink': {
    touches: linkedIds,
    run: (archicad, { links }) =>
      writeSolidLinks(
        archicad,
        'RemoveSolidElementLinks',
        links.map(({ target, operator }) => ({ target, operator })),
      ),
    async inverse({ links }, archicad) {
      const before = await readSolidLinks(archicad, targetsOf(links));
      return {
        undo: (result) => forLinks('ac.solidLink', asBefore(changedLinks(links, result), before)),
      };
    },
  },
} satisfies Partial<OperationKinds>;

async function reserve(
  archicad: EditedArchicad,
  { ids }: ArchicadOp<'ac.reserve'>,
): Promise<Partial<OpResult>> {
  const reply = await archicad.tapir('ReserveElements', { elements: elementsOf(ids) });
  const holders = new Map(
    recordsOf(reply.conflicts).map((conflict) => {
      const { userName } = fieldsOf(conflict.user);
      return [guidOf(conflict), filledOr(userName, 'another user')];
    }),
  );
  if (holders.size === 0) return perIdOutcome(reply, ids);
  const holderOf = (id: string) => holders.get(id);
  return {
    ok: ids.filter((id) => !holderOf(id)),
    failed: ids.flatMap((id) => (holderOf(id) ? [{ id, message: `Reserved by ${holderOf(id)}` }] : [])),
  };
}

/**
 * Returns the elements of each group. Archicad only reports the group of an element, so all elements are
 * read.
 */
async function readGroupMembers(archicad: EditedArchicad): Promise<ReadonlyMap<string, Ids>> {
  const members = new Map<string, string[]>();
  const { elements } = await archicad.tapir('GetAllElements');
  const ask = async (batch: Ids) =>
    (await archicad.tapir('GetGroupsOfElements', { elements: elementsOf(batch) })).groupGuids;
  await askInBatches(elementGuids(elements), GROUPS_AT_ONCE, ask, (id, entry) => {
    const group = namedGuidOf(entry?.groupId);
    if (group) members.set(group, [...(members.get(group) ?? []), id]);
  });
  return members;
}

const targetsOf = (links: readonly SolidLink[]): Ids => links.map(({ target }) => target);

async function writeSolidLinks(
  archicad: EditedArchicad,
  command: string,
  links: readonly SolidLink[],
): Promise<Partial<OpResult>> {
  const solidLinks = links.map(({ target, operator, operation, skipHoles }) => ({
    targetId: { guid: target },
    operatorId: { guid: operator },
    operation,
    ...(skipHoles !== undefined && { linkFlags: { skipPolygonHoles: skipHoles } }),
  }));
  const reply = await archicad.tapir(command, { solidLinks });
  const byIndex = perIdOutcome(
    reply,
    links.map((_, index) => String(index)),
  );
  return {
    ...perIdOutcome(reply, targetsOf(links)),
    refusedLinks: byIndex.failed.map(({ id }) => Number(id)),
  };
}

function changedLinks(links: readonly SolidLink[], { ok, refusedLinks }: OpResult): readonly SolidLink[] {
  const changed = new Set(ok);
  const refused = new Set(refusedLinks);
  return links.filter(({ target }, index) => changed.has(target) && !refused.has(index));
}

const forLinks = (
  op: 'ac.solidLink' | 'ac.solidUnlink',
  links: readonly SolidLink[],
): readonly ArchicadOp[] => (links.length > 0 ? [{ op, links }] : []);

type EarlierLinks = Awaited<ReturnType<typeof readSolidLinks>>;

const asBefore = (links: readonly SolidLink[], before: EarlierLinks): readonly SolidLink[] =>
  links.flatMap(({ target, operator }) => {
    const old = before.get(solidLinkKey({ target, operator }));
    return old ? [{ target, operator, ...old }] : [];
  });

/**
 * Whether the operation has changed an existing link. Two elements have only one link, and linking them again
 * changes it.
 */
const isOther = (link: SolidLink, old: Pick<SolidLink, 'operation' | 'skipHoles'> | undefined): boolean =>
  old !== undefined &&
  (link.operation !== old.operation || (link.skipHoles ?? false) !== (old.skipHoles ?? false));
