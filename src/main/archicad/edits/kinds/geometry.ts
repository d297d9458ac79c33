import { namedGuidOf } from '../../../../shared/cad/archicad/guids';
import type { ArchicadOp } from '../../../../shared/cad/archicad/operations';
import { itemsOf, textOr } from '../../../../shared/read';
import { elementsOf } from '../../bridge';
import { elementId, errorMessage, perIdOutcome, readDetails, sentPoint, sentVector } from '../replies';
import {
  openingsBeyondSplit,
  snapshotGeometry,
  trimTouchesOpenings,
  undoesCut,
} from '../undo/geometrySnapshots';
import { deleteCreated, restoreValues, undoIfChanged } from '../undo/inverses';
import { type GeometryOp, insertWallNode, sentLine, split, trim } from './cutting';
import { geometrySnapshotFields, modifyElements, writablePolygon } from './elementTypes';
import type { EditedArchicad, OperationKinds, OpResult, Undoing } from './operationKind';

type Result = Promise<Partial<OpResult>>;

export const geometry = {
  'ac.geom': { showsInElements: true, run: runGeometryCommand, inverse: geometryInverse },
} satisfies Partial<OperationKinds>;

async function runGeometryCommand(archicad: EditedArchicad, op: GeometryOp): Result {
  switch (op.command) {
    case 'split':
      return split(archicad, op);
    case 'adjust':
      return adjust(archicad, op);
    case 'intersect':
      return intersect(archicad, op);
    case 'fillet':
    case 'chamfer':
      return connect(archicad, op);
    case 'offsetEdge':
      return offsetEdges(archicad, op);
    case 'trim':
      return trim(archicad, op);
    case 'setGeometry':
      return setGeometry(archicad, op);
    case 'wallNode':
      return insertWallNode(archicad, op);
    case 'stretch':
      return stretch(archicad, op);
    case 'resize':
      return resize(archicad, op);
    default: {
      const unknown: never = op;
      throw new Error(`Dolva does not support the geometry command “${String(Object(unknown).command)}”.`);
    }
  }
}

async function adjust(archicad: EditedArchicad, { ids, target }: GeometryOp<'adjust'>): Result {
  const to =
    'line' in target ? { targetLine: sentLine(target.line) } : { targetElementId: { guid: target.id } };
  return perIdOutcome(await archicad.tapir('AdjustElements', { elements: elementsOf(ids), ...to }), ids);
}

const sentPair = ([one, other]: readonly [string, string]) => ({
  elementId1: { guid: one },
  elementId2: { guid: other },
});

async function intersect(archicad: EditedArchicad, { pairs }: GeometryOp<'intersect'>): Result {
  const reply = await archicad.tapir('IntersectElements', { elementPairs: pairs.map(sentPair) });
  const indexes = pairs.map((_, index) => String(index));
  const { failed } = perIdOutcome(reply, indexes);
  const messages = new Map(failed.map(({ id, message }) => [id, message]));
  return {
    ok: [...new Set(pairs.filter((_, index) => !messages.has(String(index))).flat())],
    failed: pairs.flatMap(([one, other], index) => {
      const message = messages.get(String(index));
      return message === undefined
        ? []
        : [
            { id: one, message },
            { id: other, message: 'Archicad refused it' },
          ];
    }),
  };
}

async function connect(archicad: EditedArchicad, op: GeometryOp<'fillet' | 'chamfer'>): Result {
  const { pairs } = op;
  const [command, shape] =
    op.command === 'fillet'
      ? ['FilletElements', { radius: op.radius }]
      : [
          'ChamferElements',
          { distance1: op.distance1, ...(op.distance2 !== undefined && { distance2: op.distance2 }) },
        ];
  const elementPairs = pairs.map((pair) => ({ ...sentPair(pair), ...shape }));
  const entries = itemsOf((await archicad.tapir(command, { elementPairs })).connectingElements);
  const made = pairs.map((_, index) => namedGuidOf(entries[index]));
  return {
    ok: [...new Set(pairs.filter((_, index) => made[index]).flat())],
    failed: pairs.flatMap((pair, index) => {
      const message = errorMessage(entries[index], 'Archicad could not join them');
      return made[index] ? [] : pair.map((id) => ({ id, message }));
    }),
    created: made.filter((id) => id !== null),
  };
}

async function offsetEdges(archicad: EditedArchicad, { edges }: GeometryOp<'offsetEdge'>): Result {
  const edgesToOffset = edges.map(({ id, contour, edge, offset }) => ({
    ...elementId(id),
    ...(contour !== undefined && { contourIndex: contour }),
    edgeIndex: edge,
    offset,
  }));
  const reply = await archicad.tapir('OffsetEdges', { edgesToOffset });
  const indexes = edges.map((_, index) => String(index));
  const { ok: moved, failed } = perIdOutcome(reply, indexes);
  const idAt = (index: string) => edges[Number(index)]?.id ?? '';
  return {
    ok: [...new Set(moved.map(idAt))],
    failed: failed.map(({ id: index, message }) => ({ id: idAt(index), message })),
    movedEdges: moved.map(Number),
  };
}

async function setGeometry(
  archicad: EditedArchicad,
  { ids: [id = ''], fields }: GeometryOp<'setGeometry'>,
): Result {
  const type = textOr((await readDetails(archicad, [id], ['type'])).get(id)?.type, '');
  if (!geometrySnapshotFields[type]) {
    const message = `The geometry of a ${type || 'element'} cannot be changed here`;
    return { failed: [{ id, message }] };
  }
  return modifyElements(archicad, type, [{ id, fields: writablePolygon(type, fields) }]);
}

async function stretch(archicad: EditedArchicad, { ids, polygon, vector }: GeometryOp<'stretch'>): Result {
  const area = { polygon: polygon.map(sentPoint), vector: sentVector(vector) };
  return perIdOutcome(await archicad.tapir('StretchElements', { elements: elementsOf(ids), ...area }), ids);
}

async function resize(archicad: EditedArchicad, { ids, origin, ratio, copy }: GeometryOp<'resize'>): Result {
  const parameters = { origin: sentPoint(origin), ratio, ...(copy && { copy }) };
  const reply = await archicad.tapir('ResizeElements', { elements: elementsOf(ids), ...parameters });
  const entries = itemsOf(reply.resizedElements);
  const resized = ids.map((_, index) => namedGuidOf(entries[index]));
  return {
    ok: ids.filter((_, index) => resized[index]),
    failed: ids.flatMap((id, index) => {
      const message = errorMessage(entries[index], 'Archicad could not resize it');
      return resized[index] ? [] : [{ id, message }];
    }),
    created: copy ? resized.filter((id) => id !== null) : [],
  };
}

async function geometryInverse(op: GeometryOp, archicad: EditedArchicad): Promise<Undoing | null> {
  if (op.command === 'resize') {
    const back = { ...op, ratio: 1 / op.ratio };
    return {
      undo: (result) =>
        op.copy ? deleteCreated(result) : undoIfChanged(result, (ids) => ({ ...back, ids })),
    };
  }
  if (op.command === 'offsetEdge') return { undo: ({ movedEdges }) => moveEdgesBack(op, movedEdges) };
  const ids = 'pairs' in op ? [...new Set(op.pairs.flat())] : op.ids;
  const snapshots = await snapshotGeometry(archicad, ids);
  if (!snapshots || !(await canPutBack(archicad, op, snapshots))) return null;
  return {
    undo: (result) =>
      result.originalGone
        ? null
        : [
            ...deleteCreated(result),
            ...restoreValues(snapshots, result, (changed, { type, fields }) => ({
              op: 'ac.modify',
              elementType: type,
              ids: changed,
              fields,
            })),
          ],
  };
}

/**
 * Moves the edges back in reverse order, because the position of each edge depends on its neighbours at the
 * time.
 */
function moveEdgesBack(op: GeometryOp<'offsetEdge'>, moved: readonly number[]): readonly ArchicadOp[] {
  const edges = moved.toReversed().flatMap((index) => {
    const edge = op.edges[index];
    return edge ? [{ ...edge, offset: -edge.offset }] : [];
  });
  return edges.length > 0 ? [{ ...op, ids: [...new Set(edges.map(({ id }) => id))], edges }] : [];
}

async function canPutBack(
  archicad: EditedArchicad,
  op: GeometryOp,
  snapshots: NonNullable<Awaited<ReturnType<typeof snapshotGeometry>>>,
): Promise<boolean> {
  const all = [...snapshots.values()];
  switch (op.command) {
    case 'setGeometry':
      return true;
    case 'split':
    case 'wallNode':
      return all.every(undoesCut) && !(await openingsBeyondSplit(archicad, snapshots, op.line));
    case 'trim':
      return all.every(undoesCut) && !(await trimTouchesOpenings(archicad, op.ids));
    default:
      return all.every(({ type }) => type !== 'Mesh');
  }
}
