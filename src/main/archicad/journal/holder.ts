import type { ArchicadPlugin } from '../../../shared/cad/archicad/link';
import { sameDocument } from '../../cad/documents';
import { ArchicadBridgeError, archicadCall, archicadRefusing, tapirCall } from '../bridge';
import type { ArchicadInstances } from '../parts';

const PROJECT_MS = 15_000;
const PRODUCT_MS = 5000;
const ADDON_MS = 20_000;
const REMOVE_MS = 5000;
const SELECTED_AT_MOST = 1000;

export interface Holder {
  readonly port: number;
  readonly addon: ArchicadPlugin | null;
}

type Found =
  | ({ readonly kind: 'held' } & Holder)
  /** The Archicad that had it is there, but too busy to say. */
  | { readonly kind: 'unclear' }
  | { readonly kind: 'none'; readonly isAnyBusy: boolean };

/** Which Archicad has the project open; `last` is the one that had it. */
export async function findHolder(
  file: string,
  last: Holder | null,
  instances: ArchicadInstances,
): Promise<Found> {
  const withAddon = async ({ port, addon }: Holder) => ({
    kind: 'held' as const,
    port,
    addon: addon?.ok ? addon : ((await instances.archicadAddonOf(port, ADDON_MS)) ?? addon),
  });
  if (last) {
    const has = await hasOpen(last.port, file);
    if (has === true) return withAddon(last);
    if (has === null) return { kind: 'unclear' };
  }
  const running = await instances.archicadInstances();
  const holder = running.find(({ tapir, projectPath }) => tapir && sameDocument(projectPath, file));
  return holder ? withAddon(holder) : { kind: 'none', isAnyBusy: running.some(({ busy }) => busy) };
}

/** Null when it does not say. */
async function hasOpen(port: number, file: string): Promise<boolean | null> {
  try {
    const { projectPath, projectLocation } = await tapirCall(port, 'GetProjectInfo', {}, PROJECT_MS);
    return sameDocument(projectPath || projectLocation, file);
  } catch (error) {
    // Both are clear answers: it runs without a project, or without the add-on.
    const code = error instanceof ArchicadBridgeError ? error.code : null;
    if (code === 'no_project' || code === 'not_registered') return false;
  }
  const reply = await archicadCall(port, { command: 'API.GetProductInfo' }, PRODUCT_MS).catch(() => null);
  return reply && (reply.succeeded || archicadRefusing(reply)) ? null : false;
}

/** Has Archicad report what happens in it. Done again and again, as it forgets. */
export async function listenTo({ port, addon }: Holder, listenPort: number): Promise<void> {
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
