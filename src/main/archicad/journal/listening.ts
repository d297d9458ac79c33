import { tapirCall } from '../bridge';
import type { ArchicadHolder } from '../instances';

const REMOVE_MS = 5000;
const SELECTED_AT_MOST = 1000;

/**
 * Subscribes to Archicad's events. This has to be repeated regularly, because Archicad drops subscriptions.
 */
export async function listenTo({ port, addon }: ArchicadHolder, listenPort: number): Promise<void> {
  await tapirCall(port, 'SetElementNotificationClient', {
    host: '127.0.0.1',
    port: listenPort,
    notifyOnNewElement: true,
    notifyOnModificationOfAnElement: true,
    notifyOnReservationChanges: false,
    ...(addon?.ok && {
      notifyOnSelectionChange: true,
      maxSelectedElementIds: SELECTED_AT_MOST,
      notifyOnProjectEvents: true,
      notifyOnUserInput: false,
    }),
  });
}

export async function stopListeningTo(port: number, listenPort: number): Promise<void> {
  const client = { host: '127.0.0.1', port: listenPort };
  await tapirCall(port, 'RemoveElementNotificationClient', client, REMOVE_MS).catch(() => {});
}
