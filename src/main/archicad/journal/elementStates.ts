import { guidOf, namedGuidOf } from '../../../shared/cad/archicad/guids';
import { recordsOf } from '../../../shared/read';
import { ArchicadBridgeError, elementsOf, floorPlanGuids, tapirCall } from '../bridge';
import { listIn } from '../values';
import { elementGuid, guidsOf } from './references';

const CAPTURE_MS = 60_000;
const CHANGES_MS = 120_000;
const STAMPS_MS = 60_000;
const OWNERS_MS = 30_000;
const RELEASE_MS = 5000;

const STAMPS_AT_ONCE = 5000;

/** The modification stamp of each element on the floor plan; empty where Archicad gave none. */
export type Stamps = ReadonlyMap<string, string>;

/** Lets Archicad remember how its elements are now. What is captured has to be released. */
export async function captureState(port: number): Promise<string> {
  const { stateId } = await tapirCall(port, 'CaptureElementState', { type: 'ModificationStamp' }, CAPTURE_MS);
  const guid = guidOf(stateId);
  if (guid) return guid;
  throw new ArchicadBridgeError(
    'command_failed',
    'CaptureElementState',
    'CaptureElementState returned no state',
  );
}

/** Never fails: an Archicad that can't be asked keeps no states either. */
export async function releaseState(port: number, guid: string): Promise<void> {
  await tapirCall(port, 'ReleaseElementState', { stateId: { guid } }, RELEASE_MS).catch(() => {});
}

export async function changesBetween(port: number, from: string, to: string) {
  const parameters = { stateId: { guid: from }, toStateId: { guid: to } };
  const changes = await tapirCall(port, 'GetElementChangesSince', parameters, CHANGES_MS);
  return {
    added: guidsOf(changes.newElements),
    modified: guidsOf(changes.modifiedElements),
    deleted: guidsOf(changes.deletedElements),
  };
}

/** Null when they can't be had. */
export async function readStamps(port: number): Promise<Stamps | null> {
  try {
    const guids = await floorPlanGuids(port);
    const stamps = new Map<string, string>();
    for (const guid of guids) stamps.set(guid, '');
    for (let start = 0; start < guids.length; start += STAMPS_AT_ONCE) {
      const elements = elementsOf(guids.slice(start, start + STAMPS_AT_ONCE));
      const answer = await tapirCall(
        port,
        'GetModificationStampsOfElements',
        { elements, maxCount: STAMPS_AT_ONCE },
        STAMPS_MS,
      );
      for (const entry of recordsOf(listIn(answer))) {
        const guid = guidOf(entry);
        const { modiStamp } = entry;
        const isStamp = typeof modiStamp === 'string' || typeof modiStamp === 'number';
        if (guid && isStamp && stamps.has(guid)) stamps.set(guid, String(modiStamp));
      }
    }
    return stamps;
  } catch {
    return null;
  }
}

/** The elements of which the given ones are parts, such as the curtain wall of a panel. */
export async function ownersOf(port: number, guids: readonly string[]): Promise<readonly string[]> {
  if (guids.length === 0) return [];
  const parameters = { elements: elementsOf(guids), ownerMode: 'root' };
  const answer = await tapirCall(port, 'GetHierarchicalElementOwners', parameters, OWNERS_MS).catch(
    () => ({}),
  );
  return recordsOf(listIn(answer))
    .filter(({ hierarchicalElementType }) => hierarchicalElementType === 'ChildElement')
    .flatMap(({ ownerElementId }) => elementGuid(namedGuidOf(ownerElementId)) ?? []);
}
