import { Refusal } from '../../frame/bridge';
import { itemsOf, numberOf, recordOf, recordsOf, textOf } from '../../frame/values';
import { point } from '../../geometry/points';
import type { ChangeSet, Document } from '../Document';
import { detailsOf } from '../details';
import type { Element } from '../elements';
import { withParameter } from '../parameters';
import { changedWith } from '../shapes';
import { create } from './create';
import { lookUp } from './lookups';
import { roomWarnings } from './rooms';
import { moved, movedBy, turnedBy } from './transform';

type Fields = Readonly<Record<string, unknown>>;

interface Outcome {
  readonly status: 'ok';
  readonly key?: unknown;
  readonly created?: readonly number[];
  readonly element_ids?: readonly number[];
  readonly readback?: readonly Fields[];
  readonly warnings?: readonly string[];
  readonly result?: Fields;
}

interface Done {
  readonly results: readonly Outcome[];
  /** Null if the batch changed nothing. */
  readonly set: ChangeSet | null;
}

/**
 * Runs all operations of a batch, or none of them if one fails. The error then contains the index of that
 * operation.
 */
export function runBatch(document: Document, batch: Fields, by = authorOf(batch)): Done {
  const operations = recordsOf(batch.operations);
  checkUnchanged(document, operations, recordOf(batch.expected).revision);
  const results: Outcome[] = [];
  const set = document.change(by.name, by.source, () => {
    for (const operation of operations) {
      try {
        results.push(run(document, operation, operations, results));
      } catch (error) {
        throw error instanceof Refusal && error.status === 422 ? rejection(error, results) : error;
      }
    }
  });
  return { results, set };
}

interface Author {
  /** Name of the step in Revit's undo list. */
  readonly name: string;
  readonly source: ChangeSet['source'];
}

function authorOf({ operations, options }: Fields): Author {
  const [first] = recordsOf(operations);
  const name = `Dolva: ${textOf(first?.kind) || textOf(first?.op)}`;
  return { name, source: recordOf(options).source === 'editor' ? 'editor' : 'agent' };
}

function rejection({ code, message, detail }: Refusal, before: readonly Outcome[]): Refusal {
  const failed = { status: 'failed', error: { code, message, detail: detail ?? null } };
  const results = [...before, failed];
  return new Refusal(422, 'rejected', message, { results, failed_index: before.length, warnings: [] });
}

const idsOf = ({ element_ids }: Fields): readonly number[] =>
  Array.isArray(element_ids) ? element_ids.filter((id) => typeof id === 'number') : [];

/** Throws if one of the elements has changed since the revision that the batch is based on. */
function checkUnchanged(document: Document, operations: readonly Fields[], expected: unknown): void {
  if (typeof expected !== 'string') return;
  const [session, counter] = expected.split('.');
  const isOld = (id: number) => (document.elements.get(id)?.version ?? 0) > Number(counter);
  const isStale = session !== document.session || operations.flatMap(idsOf).some(isOld);
  if (isStale) throw staleness(document, expected);
}

export const staleness = (document: Document, expected: string | null): Refusal =>
  new Refusal(409, 'precondition_failed', 'The model has changed since', {
    expected,
    current: document.revision,
  });

function run(
  document: Document,
  operation: Fields,
  operations: readonly Fields[],
  done: readonly Outcome[],
): Outcome {
  const { op, key } = operation;
  switch (op) {
    case 'revit.create': {
      const made = ({ ref, index }: Fields): number | null => {
        if (typeof ref !== 'string') return null;
        const operationIndex = operations.findIndex((other) => other.key === ref);
        const id = done[operationIndex]?.created?.[numberOf(index)];
        if (id === undefined) throw new Refusal(422, 'dependency_failed', `"${ref}" has made no element`);
        return id;
      };
      const elements = create(document, textOf(operation.kind), recordOf(operation.data), made);
      const created = elements.map(({ id }) => id);
      for (const related of elements.flatMap((element) => changedWith(document, element)))
        touch(document, related);
      const expected = elements.map(() => operation.expected);
      const warnings = elements.flatMap((element) => roomWarnings(document, element));
      return { status: 'ok', key, created, warnings, readback: readBack(document, created, expected) };
    }
    case 'revit.update':
      return { ...update(document, operation), key };
    case 'revit.delete':
      return { ...remove(document, operation), key };
    case 'revit.lookup':
      return { status: 'ok', result: { items: lookUp(document, operation.what, operation.category) } };
    default:
      throw new Refusal(400, 'unsupported_kind', `This bridge can't carry out ${String(op)}`);
  }
}

function named(document: Document, operation: Fields): readonly Element[] {
  const before = recordsOf(operation.before_expected);
  return idsOf(operation).map((id, index) => {
    const element = document.elements.get(id);
    if (!element) throw new Refusal(422, 'not_found', `There is no element ${id}`);
    const problems = differences(before[index] ?? {}, detailsOf(document, element), 0.002);
    if (problems.length > 0) throw staleness(document, null);
    return element;
  });
}

function update(document: Document, operation: Fields): Outcome {
  const changes = recordOf(operation.changes);
  const elements = named(document, operation);
  for (const element of elements) {
    const before = changedWith(document, element);
    const now = document.put(changed(document, element, changes));
    for (const related of [...before, ...changedWith(document, now)]) touch(document, related);
  }
  const ids = elements.map(({ id }) => id);
  const expected = Array.isArray(operation.expected) ? operation.expected : [];
  const readback = readBack(document, ids, expected, numberOf(operation.tolerance, 0.001));
  return { status: 'ok', element_ids: ids, readback };
}

/** Marks an element as modified, because a related element has changed. */
function touch(document: Document, { id }: Element): void {
  const element = document.elements.get(id);
  if (element) document.put(element);
}

function changed(document: Document, element: Element, changes: Fields): Element {
  const { set, type, move, rotate, pin, workset, text } = changes;
  if (set !== undefined) {
    return Object.entries(recordOf(set)).reduce(
      (given, [key, value]) => withParameter(document, given, key, value),
      element,
    );
  }
  if (type !== undefined) return withType(document, element, numberOf(recordOf(type).id, -1));
  if (typeof pin === 'boolean') return { ...element, pinned: pin };
  if (workset !== undefined) return withParameter(document, element, 'ELEM_PARTITION_PARAM', workset);
  if (typeof text === 'string' && element.shape.kind === 'text') {
    return { ...element, shape: { ...element.shape, text } };
  }
  if (element.pinned) throw new Refusal(422, 'pinned', 'The element is pinned');
  if (move !== undefined) {
    const [x, y, z] = itemsOf(recordOf(move).by);
    return moved(document, element, movedBy(point(numberOf(x), numberOf(y)), numberOf(z)));
  }
  if (rotate !== undefined) {
    const { angle_deg, axis } = recordOf(rotate);
    const [x, y] = itemsOf(recordOf(axis).origin);
    const turn = (numberOf(angle_deg) * Math.PI) / 180;
    return moved(document, element, turnedBy(turn, point(numberOf(x), numberOf(y))));
  }
  throw new Refusal(422, 'bad_data', 'There is no such change');
}

/** Changes the type of an element, which takes the dimensions of the new type. */
function withType(document: Document, element: Element, id: number): Element {
  const type = document.types.find((other) => other.id === id);
  if (type?.category !== element.category) throw new Refusal(422, 'not_found', `There is no such type ${id}`);
  const { shape } = element;
  const { width_m: width, height_m: height } = type.dims;
  if (shape.kind === 'wall' && width !== undefined) {
    const share = shape.left / (shape.left + shape.right);
    const sides = { left: width * share, right: width * (1 - share) };
    return { ...element, type: id, shape: { ...shape, ...sides } };
  }
  if (shape.kind !== 'opening') return { ...element, type: id };
  const size = { width: width ?? shape.width, height: height ?? shape.height };
  return { ...element, type: id, shape: { ...shape, ...size } };
}

function remove(document: Document, operation: Fields): Outcome {
  const elements = named(document, operation);
  const ids = elements.map(({ id }) => id);
  const cascade = ids.flatMap((id) => document.dependentsOf(id)).filter((id) => !ids.includes(id));
  if (cascade.length > 0 && operation.cascade !== 'allow') {
    const message = 'Other elements hang on these';
    throw new Refusal(422, 'cascade_refused', message, { cascade });
  }
  const relatedElements = elements.flatMap((element) => changedWith(document, element));
  const deleted = ids.flatMap((id) => document.remove(id));
  for (const related of relatedElements) touch(document, related);
  return { status: 'ok', element_ids: ids, result: { deleted } };
}

function readBack(
  document: Document,
  ids: readonly number[],
  expected: readonly unknown[],
  tolerance = 0.002,
): readonly Fields[] {
  return ids.map((id, index) => {
    const element = document.elements.get(id);
    const details: Fields = element ? detailsOf(document, element) : {};
    const problems = differences(recordOf(expected[index]), details, tolerance);
    if (problems.length === 0) return details;
    throw new Refusal(422, 'check_failed', 'The element is not as expected', {
      problems: problems.map((path) => ({ path })),
    });
  });
}

/** Returns the paths of all values that differ from the expected ones. Additional fields are allowed. */
function differences(expected: unknown, actual: unknown, tolerance: number, path = ''): readonly string[] {
  if (typeof expected === 'number' && typeof actual === 'number') {
    return Math.abs(expected - actual) <= tolerance ? [] : [path];
  }
  if (typeof expected !== 'object' || expected === null) return Object.is(expected, actual) ? [] : [path];
  if (typeof actual !== 'object' || actual === null) return [path];
  const found = actual as Fields;
  return Object.entries(expected).flatMap(([key, value]) =>
    differences(value, found[key], tolerance, path === '' ? key : `${path}.${key}`),
  );
}
