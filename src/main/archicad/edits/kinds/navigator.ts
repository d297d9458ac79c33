import { itemsOf } from '../../../../shared/read';
import { ArchicadBridgeError } from '../../bridge';
import { errorMessage, madeGuid, perIdOutcome, sendToEach } from '../replies';
import { undoneBy } from '../undo/inverses';
import type { OperationKinds, OpResult } from './operationKind';

/** Error messages of older add-ons, each with the kind of item that they can't rename. */
const TOO_OLD: readonly (readonly [said: string, item: string])[] = [
  ['only those of sections', 'an independent worksheet'],
  ['kept its old name after the element behind it was renamed', 'a worksheet that has a marker'],
];

/** Operations on the trees that list the project's views. */
export const navigator = {
  'ac.nav.rename': {
    async run(archicad, { itemId, name, id }) {
      const parameters = { navigatorItemId: { guid: itemId }, newName: name, newId: id };
      const reply = await archicad.tapir('RenameNavigatorItem', parameters).catch((error: unknown) => {
        throw renamingError(error);
      });
      return perIdOutcome(reply, [itemId]);
    },
    inverse: undoneBy(({ itemId, before }, { failed }) => {
      // Archicad can't restore an empty ID.
      if (!before?.id) return null;
      return failed.length > 0 ? [] : [{ op: 'ac.nav.rename', itemId, name: before.name, id: before.id }];
    }),
  },
  'ac.nav.delete': {
    run: async (archicad, { itemIds }) =>
      itemIds.length > 0
        ? sendToEach(archicad, ['DeleteNavigatorItems', 'navigatorItemIds', 'navigatorItemId'], itemIds)
        : {},
    inverse: null,
  },
  'ac.nav.clone': {
    async run(archicad, { itemId, parentId }) {
      const view = { navigatorItemId: { guid: itemId }, parentNavigatorItemId: { guid: parentId } };
      const reply = await archicad.tapir('CloneProjectMapItemToViewMap', { viewsData: [view] });
      const [entry] = itemsOf(reply.navigatorItems);
      const made = madeGuid(entry, 'navigatorItemId');
      return made
        ? { ok: [itemId], createdNavigatorItems: [made] }
        : { failed: [{ id: itemId, message: errorMessage(entry, 'Archicad did not clone it') }] };
    },
    inverse: undoneBy((_op, result) => deleteCreatedItems(result)),
  },
} satisfies Partial<OperationKinds>;

export const deleteCreatedItems = ({ createdNavigatorItems: itemIds }: OpResult) =>
  itemIds.length > 0 ? [{ op: 'ac.nav.delete', itemIds } as const] : [];

function renamingError(error: unknown): unknown {
  if (!(error instanceof ArchicadBridgeError)) return error;
  const item = TOO_OLD.find(([said]) => error.reason.includes(said))?.[1];
  if (item === undefined) return error;
  const advice = 'Update it in Settings → Plugins, then restart Archicad.';
  const reason = `This Archicad plugin cannot rename ${item}. ${advice}`;
  return new ArchicadBridgeError('command_failed', error.command, reason);
}
