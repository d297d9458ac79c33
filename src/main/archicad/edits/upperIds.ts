import { upperGuids } from '../../../shared/cad/archicad/guids';
import type { ArchicadOpsRequest } from '../../../shared/cad/archicad/operations';
import { isRecord } from '../../../shared/isRecord';

/**
 * The fields of edits that name something in Archicad, beside those that end in "Id" or "Ids". All others may hold what
 * somebody wrote, which stays as it is, so those that mean either count only in their place.
 */
const NAMING: ReadonlySet<string> = new Set([
  'option',
  'active',
  'system',
  'parent',
  'elements',
  'element',
  'guid',
  'pairs',
  'pairs.id',
  'trimmer',
  'edges.id',
  'target',
  'target.id',
  'operator',
  'ac.dimension.replace.id',
  'ac.group.before',
]);
const isNaming = (field: string) =>
  NAMING.has(field) || (/^ids$|Ids?$/.test(field) && field !== 'referenceId');
const MEANING_EITHER = ['id', 'before'];

/** A page may have kept the edit, or know its elements from somewhere else than Archicad. */
export function withUpperIds(request: ArchicadOpsRequest): ArchicadOpsRequest {
  const { databaseId, operations } = request;
  return {
    ...request,
    ...(databaseId !== undefined && { databaseId: upperGuids(databaseId) }),
    operations: operations.map((operation) => upperIn(operation, operation.op)),
  };
}

function upperIn<Value>(value: Value, field: string): Value;
function upperIn(value: unknown, field: string): unknown {
  if (typeof value === 'string') return isNaming(field) ? upperGuids(value) : value;
  if (Array.isArray(value)) return value.map((entry) => upperIn(entry, field));
  if (!isRecord(value)) return value;
  return Object.fromEntries(
    Object.entries(value).map(([name, entry]) => [
      name,
      upperIn(entry, MEANING_EITHER.includes(name) ? `${field}.${name}` : name),
    ]),
  );
}
