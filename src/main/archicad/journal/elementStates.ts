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

/**
 * Modification stamps of the elements on the floor plan, keyed by GUID. A stamp is empty if Archicad returned
 * none.
 */
export type Stamps = ReadonlyMap<string, string>;

/**
 * Makes Archicad store the current state of its elements, and returns its id. The state has to be released.
 */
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

/** Never rejects: an Archicad that doesn't respond has lost its states anyway. */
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

/** Returns null if the stamps can't be read. */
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

/** Returns the elements that the given ones are parts of, such as the curtain wall of a panel. */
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
