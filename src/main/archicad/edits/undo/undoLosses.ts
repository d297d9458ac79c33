import { namedGuidOf } from '../../../../shared/cad/archicad/guids';
import type { ArchicadOp } from '../../../../shared/cad/archicad/operations';
import { fieldsOf, itemsOf, recordsOf } from '../../../../shared/read';
import { elementGuids, floorPlanGuids } from '../../bridge';
import { readOptions } from '../kinds/designOptions';
import type { EditedArchicad } from '../kinds/operationKind';
import { ifRefused, readConnected, readDetails } from '../replies';

/** Hosts with the types of elements that Archicad deletes together with them. */
const HOSTED = {
  Wall: ['Door', 'Window'],
  Roof: ['Skylight'],
  Shell: ['Skylight'],
} as const;

/** Number of elements whose design option is read at once. */
const OPTIONS_AT_ONCE = 1000;

/** What an undo would delete besides the elements of its own step. */
export interface UndoLosses {
  /** Doors, windows and skylights in the elements that the undo deletes. */
  readonly hosted: readonly string[];
  /**
   * What the undo does or may do, as the end of a sentence. The user has to decide, because Archicad can't
   * report whether something would be lost.
   */
  readonly unknown: string | null;
  /** The reason why the undo must not run, because what it deletes has been filled in the meantime. */
  readonly filled: string | null;
}

const UNCHECKED = 'may also delete what others have added since, which Archicad does not report';

const NO_LOSSES: UndoLosses = { hosted: [], unknown: null, filled: null };

/** Reads what would be lost if the operations ran as an undo. The caller must hold the port's lock. */
export async function readUndoLosses(
  archicad: EditedArchicad,
  inverse: readonly ArchicadOp[],
): Promise<UndoLosses> {
  const deletedOptions = inverse.flatMap((op) => (op.op === 'ac.option.delete' ? op.optionIds : []));
  let all = NO_LOSSES;
  for (const op of inverse) {
    const found = await lossesOf(archicad, op, deletedOptions).catch(
      ifRefused<Partial<UndoLosses>>({ unknown: UNCHECKED }),
    );
    all = {
      hosted: [...all.hosted, ...(found.hosted ?? [])],
      unknown: all.unknown ?? found.unknown ?? null,
      filled: all.filled ?? found.filled ?? null,
    };
  }
  return all;
}

async function lossesOf(
  archicad: EditedArchicad,
  op: ArchicadOp,
  deletedOptions: readonly string[],
): Promise<Partial<UndoLosses>> {
  switch (op.op) {
    case 'ac.delete':
      return { hosted: await readHosted(archicad, op.ids) };
    case 'ac.nav.delete':
      return op.contents && (await hasOthers(archicad, op.itemIds, op.contents))
        ? { filled: 'somebody has drawn on the worksheet since' }
        : {};
    case 'ac.option.delete':
      return (await hasElements(archicad, op.optionIds))
        ? { filled: 'the design option contains elements now' }
        : {};
    case 'ac.option.setDelete':
      return (await hasOptions(archicad, op.setIds, deletedOptions))
        ? { filled: 'the set contains design options now' }
        : {};
    // Archicad can't list what uses these, so the user has to decide.
    case 'ac.prop.delete':
      return { unknown: 'deletes the property with all values that elements have received since' };
    case 'ac.prop.groupDelete':
      return { unknown: 'deletes the property group with all properties that it has received since' };
    case 'ac.class.delete':
      return { unknown: 'removes the classification of all elements that have received it since' };
    case 'ac.attr.delete':
      return { unknown: 'removes the new attribute from all elements that use it by now' };
    default:
      return {};
  }
}

async function readHosted(archicad: EditedArchicad, ids: readonly string[]): Promise<readonly string[]> {
  const types = await readDetails(archicad, ids, ['type']);
  const hosted: string[] = [];
  for (const [host, kinds] of Object.entries(HOSTED)) {
    const hosts = ids.filter((id) => types.get(id)?.type === host);
    for (const kind of kinds) {
      hosted.push(...[...(await readConnected(archicad, hosts, kind)).values()].flat());
    }
  }
  return hosted;
}

/** Whether one of the worksheets has elements other than the given ones. */
async function hasOthers(
  archicad: EditedArchicad,
  itemIds: readonly string[],
  contents: readonly string[],
): Promise<boolean> {
  const navigatorItemIds = itemIds.map((guid) => ({ navigatorItemId: { guid } }));
  const reply = await archicad.tapir('GetDatabaseIdFromNavigatorItemId', { navigatorItemIds });
  const databases = itemsOf(reply.databases).flatMap((entry) => {
    const guid = namedGuidOf(fieldsOf(entry).databaseId);
    return guid ? [guid] : [];
  });
  const drawn = await readDatabaseElements(archicad, databases);
  return drawn.some((guid) => !contents.includes(guid));
}

export async function readDatabaseElements(
  archicad: EditedArchicad,
  databaseIds: readonly string[],
): Promise<readonly string[]> {
  if (databaseIds.length === 0) return [];
  const databases = databaseIds.map((guid) => ({ databaseId: { guid } }));
  return elementGuids((await archicad.tapir('GetAllElements', { databases })).elements);
}

async function hasElements(archicad: EditedArchicad, optionIds: readonly string[]): Promise<boolean> {
  const all = await floorPlanGuids(archicad.port);
  for (let start = 0; start < all.length; start += OPTIONS_AT_ONCE) {
    const options = await readOptions(archicad, all.slice(start, start + OPTIONS_AT_ONCE));
    if ([...options.values()].some((option) => option !== null && optionIds.includes(option))) return true;
  }
  return false;
}

/** Whether one of the sets has design options other than those that are deleted in the same undo. */
async function hasOptions(
  archicad: EditedArchicad,
  setIds: readonly string[],
  deletedOptions: readonly string[],
): Promise<boolean> {
  const sets = recordsOf((await archicad.tapir('GetDesignOptionSets')).designOptionSets);
  return sets.some(
    ({ designOptionSetId, designOptions }) =>
      setIds.includes(namedGuidOf(designOptionSetId) ?? '') &&
      recordsOf(designOptions).some(
        ({ designOptionId }) => !deletedOptions.includes(namedGuidOf(designOptionId) ?? ''),
      ),
  );
}
