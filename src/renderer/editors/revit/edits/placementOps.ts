import type { RevitCreateKind, RevitCreateOp, RevitOpRef } from '../../../../shared/cad/revit/operations';
import { isRecord } from '../../../../shared/isRecord';
import type { RevitCreateSpec, RevitPlacementRef } from '../editorTypes';
import type { CreatedData } from './createdData';

/** Builds the operations of placement tools, including references to elements that don't exist yet. */

type Fields = Readonly<Record<string, unknown>>;

export function revitCreateOp<Data extends Fields>(
  kind: RevitCreateKind,
  data: CreatedData<Data>,
  expected: Fields,
  count?: number,
): RevitCreateOp {
  return {
    op: 'revit.create',
    key: crypto.randomUUID(),
    kind,
    data,
    expected,
    ...(count !== undefined && { count }),
  };
}

/** Refers to an element created by another operation of the same placement. Revit resolves it. */
export function revitOpRef(
  op: RevitCreateOp | string,
  index = 0,
  connector?: RevitOpRef['connector'],
): RevitOpRef {
  return { ref: typeof op === 'string' ? op : op.key, index, ...(connector && { connector }) };
}

/** Refers to an element created by an earlier placement. The editor resolves it before sending. */
export const revitCreatedRef = (opKey: string, index = 0): RevitPlacementRef => ({ $created: opKey, index });

const isRevitPlacementRef = (value: unknown): value is RevitPlacementRef =>
  isRecord(value) && typeof value.$created === 'string';

export class PlacementRefError extends Error {
  constructor(readonly opKey: string) {
    super('The element this placement continues from was not created');
  }
}

/** Ids of the elements created in this tab, keyed by operation. */
export type CreatedIds = ReadonlyMap<string, readonly number[]>;

/** Replaces references with element ids. Throws a `PlacementRefError` if an element was not created. */
function resolveRevitPlacementRefs(data: unknown, created: CreatedIds): unknown {
  if (isRevitPlacementRef(data)) {
    const id = created.get(data.$created)?.[data.index ?? 0];
    if (id === undefined) throw new PlacementRefError(data.$created);
    return id;
  }
  if (Array.isArray(data)) return data.map((entry) => resolveRevitPlacementRefs(entry, created));
  return isRecord(data) ? resolvedFields(data, created) : data;
}

const resolvedFields = (data: Fields, created: CreatedIds): Fields =>
  Object.fromEntries(
    Object.entries(data).map(([key, value]) => [key, resolveRevitPlacementRefs(value, created)]),
  );

/** Returns the keys of the operations on which a placement depends. */
export function revitPlacementDeps({ ops }: Pick<RevitCreateSpec, 'ops'>): readonly string[] {
  return [...new Set(ops.flatMap(({ data }) => [...refKeysIn(data)]))];
}

function* refKeysIn(value: unknown): Generator<string> {
  if (isRevitPlacementRef(value)) yield value.$created;
  else if (Array.isArray(value) || isRecord(value)) {
    for (const entry of Object.values(value)) yield* refKeysIn(entry);
  }
}

const PHASELESS_KINDS: ReadonlySet<RevitCreateKind> = new Set([
  'Level',
  'Grid',
  'Room',
  'Space',
  'Text',
  'DetailLine',
  'FilledRegion',
  'RevisionCloud',
  'Tag',
  'Keynote',
  'Dimension',
  'SpotElevation',
]);

/** Assigns new elements to the phase of their view, unless the tool has set a phase. */
function withPhaseCreated(kind: RevitCreateKind, data: Fields, phase: number | null): Fields {
  const parameters = isRecord(data.parameters) ? data.parameters : {};
  if (phase === null || PHASELESS_KINDS.has(kind) || 'PHASE_CREATED' in parameters) return data;
  return { ...data, parameters: { ...parameters, PHASE_CREATED: { id: phase } } };
}

export function sendableCreateOps(
  { ops }: Pick<RevitCreateSpec, 'ops'>,
  created: CreatedIds,
  phase: number | null,
): readonly RevitCreateOp[] {
  return ops.map((op) => ({
    ...op,
    data: withPhaseCreated(op.kind, resolvedFields(op.data, created), phase),
  }));
}
