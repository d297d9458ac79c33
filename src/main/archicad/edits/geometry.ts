import { namedGuidOf } from '../../../shared/cad/archicad/guids';
import type { ArchicadOp } from '../../../shared/cad/archicad/operations';
import { itemsOf, textOr } from '../../../shared/read';
import { elementsOf } from '../bridge';
import { type GeometryOp, insertWallNode, sentLine, split, trim } from './cutting';
import { geometrySnapshotFields, modifyElements, writablePolygon } from './elementTypes';
import { openingsBeyondSplit, snapshotGeometry, trimTouchesOpenings, undoesCut } from './geometrySnapshots';
import { deleteCreated, restoreValues, undoIfChanged } from './inverses';
import type { EditedArchicad, OperationKinds, OpResult, Undoing } from './kinds';
import { elementId, errorMessage, perIdOutcome, readDetails, sentPoint, sentVector } from './replies';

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
  const places = pairs.map((_, place) => String(place));
  const { failed } = perIdOutcome(reply, places);
  const messages = new Map(failed.map(({ id, message }) => [id, message]));
  return {
    ok: [...new Set(pairs.filter((_, place) => !messages.has(String(place))).flat())],
    failed: pairs.flatMap(([one, other], place) => {
      const message = messages.get(String(place));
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
  const made = pairs.map((_, place) => namedGuidOf(entries[place]));
  return {
    ok: [...new Set(pairs.filter((_, place) => made[place]).flat())],
    failed: pairs.flatMap((pair, place) => {
      const message = errorMessage(entries[place], 'Archicad could not join them');
      return made[place] ? [] : pair.map((id) => ({ id, message }));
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
  const places = edges.map((_, place) => String(place));
  const { ok: moved, failed } = perIdOutcome(reply, places);
  const idAt = (place: string) => edges[Number(place)]?.id ?? '';
  return {
    ok: [...new Set(moved.map(idAt))],
    failed: failed.map(({ id: place, message }) => ({ id: idAt(place), message })),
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
  const resized = ids.map((_, place) => namedGuidOf(entries[place]));
  return {
    ok: ids.filter((_, place) => resized[place]),
    failed: ids.flatMap((id, place) => {
      const message = errorMessage(entries[place], 'Archicad could not resize it');
      return resized[place] ? [] : [{ id, message }];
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
  const edges = moved.toReversed().flatMap((place) => {
    const edge = op.edges[place];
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
