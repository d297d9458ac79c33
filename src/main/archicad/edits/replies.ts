import { guidOf, namedGuidOf } from '../../../shared/cad/archicad/guids';
import type { OpPoint, OpVector, RefusedElement } from '../../../shared/cad/archicad/operations';
import { isRecord } from '../../../shared/isRecord';
import { fieldsOf, filledOr, itemsOf, recordsOf } from '../../../shared/read';
import { ArchicadBridgeError, elementGuids, elementsOf } from '../bridge';
import { askInBatches } from '../plan/client';
import type { EditedArchicad } from './kinds/operationKind';

type Fields = Readonly<Record<string, unknown>>;

const REFUSED = 'Archicad refused it';
const DETAILS_AT_ONCE = 100;
const STAMPS_AT_ONCE = 5000;

export interface PerIdOutcome {
  readonly ok: readonly string[];
  readonly failed: readonly RefusedElement[];
}

/**
 * Returns the outcome for each id. Archicad responds in the order of the request, and elements without a
 * failure were changed.
 */
export function perIdOutcome(reply: Fields, ids: readonly string[]): PerIdOutcome {
  const { executionResults, executionResult } = reply;
  const whole = isRecord(executionResult) ? executionResult : reply;
  const messages = ids.map((_, index) =>
    refusalMessage(Array.isArray(executionResults) ? executionResults[index] : whole),
  );
  return {
    ok: ids.filter((_, index) => messages[index] === null),
    failed: ids.flatMap((id, index) => {
      const message = messages[index] ?? null;
      return message === null ? [] : [{ id, message }];
    }),
  };
}

/** Returns null unless the response, or an entry of it, reports a failure. */
export function refusalMessage(reply: unknown, fallback = REFUSED): string | null {
  return isRecord(reply) && reply.success === false ? errorMessage(reply, fallback) : null;
}

/** Returns the error message of an entry that contains either the requested data or an `error`. */
export function errorMessage(entry: unknown, fallback = REFUSED): string {
  const error = fieldsOf(fieldsOf(entry).error);
  return filledOr(error.message, fallback);
}

/**
 * Returns a handler for reads that Archicad may refuse, for example because its add-on is too old. The result
 * is then the fallback. Any other error is thrown, because it says nothing about the project.
 */
export const ifRefused =
  <Fallback>(fallback: Fallback) =>
  (error: unknown): Fallback => {
    const isRefused =
      error instanceof ArchicadBridgeError &&
      (error.code === 'command_failed' || error.code === 'not_registered');
    if (!isRefused) throw error;
    return fallback;
  };

/**
 * Returns the GUID of a created item, which is in the given field. Returns null if the entry reports an
 * error.
 */
export function madeGuid(entry: unknown, field: string): string | null {
  if (!isRecord(entry) || entry.error) return null;
  return namedGuidOf(entry[field]);
}

/**
 * Runs a command with one entry for each id. The id is in a field that depends on its kind, and `fields` are
 * the same in all entries.
 */
export async function sendToEach(
  archicad: EditedArchicad,
  [command, list, idField]: readonly [command: string, list: string, idField: string],
  ids: readonly string[],
  fields: Fields = {},
): Promise<PerIdOutcome> {
  const entries = ids.map((guid) => ({ ...fields, [idField]: { guid } }));
  return perIdOutcome(await archicad.tapir(command, { [list]: entries }), ids);
}

/**
 * Returns the details of elements, keyed by id. By default, all fields are read. Elements are missing if
 * Archicad can't report their details.
 */
export async function readDetails(
  archicad: EditedArchicad,
  ids: readonly string[],
  fields?: readonly ('type' | 'id' | 'floorIndex' | 'layerIndex' | 'drawIndex' | 'details')[],
): Promise<ReadonlyMap<string, Fields>> {
  const entries = new Map<string, Fields>();
  const ask = async (batch: readonly string[]) => {
    const elements = elementsOf(batch);
    const reply = await archicad.tapir('GetDetailsOfElements', { elements, ...(fields && { fields }) });
    return itemsOf(reply.detailsOfElements);
  };
  await askInBatches(ids, DETAILS_AT_ONCE, ask, (id, entry) => {
    if (entry && !entry.error) entries.set(id, entry);
  });
  return entries;
}

/**
 * Returns the modification stamps of elements, keyed by id. An element gets another stamp with every change.
 * Those for which Archicad returns none are missing.
 */
export async function readModificationStamps(
  archicad: EditedArchicad,
  ids: readonly string[],
): Promise<ReadonlyMap<string, string>> {
  const stamps = new Map<string, string>();
  for (let start = 0; start < ids.length; start += STAMPS_AT_ONCE) {
    const elements = elementsOf(ids.slice(start, start + STAMPS_AT_ONCE));
    const parameters = { elements, maxCount: STAMPS_AT_ONCE };
    const reply = await archicad.tapir('GetModificationStampsOfElements', parameters).catch(ifRefused({}));
    for (const entry of recordsOf(fieldsOf(reply).stamps)) {
      const id = guidOf(entry);
      if (id && entry.modiStamp != null) stamps.set(id, String(entry.modiStamp));
    }
  }
  return stamps;
}

/** Returns the ids of the openings, doors, windows or skylights in each element, keyed by its id. */
export async function readConnected(
  archicad: EditedArchicad,
  ids: readonly string[],
  connectedElementType: 'Opening' | 'Door' | 'Window' | 'Skylight',
): Promise<ReadonlyMap<string, readonly string[]>> {
  if (ids.length === 0) return new Map();
  const elements = elementsOf(ids);
  const reply = await archicad.tapir('GetConnectedElements', { elements, connectedElementType });
  const entries = itemsOf(reply.connectedElements);
  return new Map(
    ids.map((id, index) => {
      const entry = entries[index];
      return [id, isRecord(entry) ? elementGuids(entry.elements) : []];
    }),
  );
}

export const elementId = (guid: string) => ({ elementId: { guid } });

export const sentPoint = ([x, y]: OpPoint) => ({ x, y });
export const sentVector = ([x, y, z]: OpVector) => ({ x, y, z });

/**
 * Converts a point from Archicad's format without rounding it, because values that are written back must
 * equal the original ones.
 */
export function exactPoint(value: unknown): OpPoint | null {
  const { x, y } = fieldsOf(value);
  return Number.isFinite(x) && Number.isFinite(y) ? [Number(x), Number(y)] : null;
}

export const uniqueIds = (ids: readonly string[]): readonly string[] => [...new Set(ids)];
