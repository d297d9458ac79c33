import { segmentsIntersect } from '../../../shared/geometry/overlap';
import { itemsOf, numberOf, recordOf, recordsOf } from '../../frame/values';
import { contains, distance, type Ring, signedArea } from '../../geometry/points';
import type { Document } from '../Document';
import type { ElementType } from '../elements';
import { roofCorners } from '../roofs';
import { lineStyleIn, revisions } from './lookups';
import { type Fields, type Maker, refuse, requiredElement, requiredPoint, ringIn, typeIn } from './making';

/** Minimum length of a line in metres. */
const MIN_LENGTH = 0.0008;

const thicknessOf = ({ name }: ElementType, usual: number): number =>
  Number(/\d+$/.exec(name)?.[0] ?? usual * 1000) / 1000;

/** Whether a line crosses itself: two of its edges meet that aren't neighbours. */
function crossesItself(line: Ring, isClosed: boolean): boolean {
  const edges = (isClosed ? line : line.slice(0, -1)).map(
    (a, index) => [a, line[(index + 1) % line.length] ?? a] as const,
  );
  return edges.some((edge, index) =>
    edges
      .slice(index + 2, isClosed && index === 0 ? -1 : undefined)
      .some((other) => segmentsIntersect(...edge, ...other)),
  );
}

function checkedLine(line: Ring, isClosed: boolean): Ring {
  const ends = isClosed ? [...line, ...line.slice(0, 1)] : line;
  if (ends.some((at, index) => index > 0 && distance(at, ends[index - 1] ?? at) < MIN_LENGTH)) {
    throw refuse('A line of the sketch is too short', 'too_short');
  }
  if (crossesItself(line, isClosed)) throw refuse('Lines of the sketch cross each other', 'failed');
  return line;
}

/** Returns the outline followed by its holes. */
function loopsIn({ outline, loops }: Fields): readonly [Ring, ...Ring[]] {
  const [first = [], ...holes] = outline === undefined ? itemsOf(loops).map(ringIn) : [ringIn(outline)];
  for (const ring of [first, ...holes]) {
    checkedLine(ring, true);
    if (Math.abs(signedArea(ring)) < 1e-6) throw refuse('The sketch encloses nothing');
  }
  const isOutside = (hole: Ring) => hole.some((corner) => !contains(first, corner));
  if (holes.some(isOutside)) throw refuse('The sketch has more than one outline', 'failed');
  return [first, ...holes];
}

const plate =
  (category: 'OST_Floors' | 'OST_Ceilings', usual: number): Maker =>
  (document, data) => {
    const level = requiredElement(document, data.level, 'level');
    const [outline, ...holes] = data.point === undefined ? loopsIn(data) : [roomAt(document, level.id, data)];
    const type = typeIn(document, data, category);
    const thickness = thicknessOf(type, usual);
    const offset = numberOf(data.offset);
    // The offset of a ceiling is measured to its underside.
    const top = category === 'OST_Ceilings' ? offset + thickness : offset;
    const shape = { kind: 'plate', outline, holes, top, thickness } as const;
    return [document.add({ category, type: type.id, level: level.id, shape })];
  };

function roomAt(document: Document, level: number, data: Fields): Ring {
  const at = requiredPoint(data.point, 'point');
  for (const { shape, level: own } of document.elements.values()) {
    if (shape.kind === 'room' && own === level && contains(shape.outline, at)) return shape.outline;
  }
  throw refuse('There is no room at the point', 'not_found');
}

const roof: Maker = (document, data) => {
  const level = requiredElement(document, data.level, 'level');
  const [outline, ...holes] = loopsIn(data);
  if (holes.length > 0) throw refuse('The footprint of a roof is one loop');
  const type = typeIn(document, data, 'OST_Roofs');
  const thickness = thicknessOf(type, 0.28);
  const each = new Map(recordsOf(data.slopes).map(({ edge, slope_deg }) => [edge, numberOf(slope_deg)]));
  const slopes = outline.map((_, edge) => each.get(edge) ?? numberOf(data.slope_deg));
  if (slopes.some((slope) => slope < 0 || slope >= 90)) throw refuse('The slope is out of range');
  const eaves = document.elevationOf(level.id) + numberOf(data.offset) + thickness;
  const shape = { kind: 'roof', corners: roofCorners(outline, slopes, eaves), thickness, slopes } as const;
  return [document.add({ category: 'OST_Roofs', type: type.id, level: level.id, shape })];
};

const railing: Maker = (document, data) => {
  const level = requiredElement(document, data.level, 'level');
  const isClosed = data.closed === true;
  const path = checkedLine(ringIn(data.path), isClosed);
  if (path.length < 2) throw refuse('The path needs two points');
  const { id: type } = typeIn(document, data, 'OST_StairsRailing');
  const line = isClosed ? [...path, ...path.slice(0, 1)] : path;
  const shape = { kind: 'railing', line, height: 1, bottom: numberOf(data.base_offset) } as const;
  return [document.add({ category: 'OST_StairsRailing', type, level: level.id, shape })];
};

const region: Maker = (document, data) => {
  const view = requiredElement(document, data.view, 'view');
  const [outline, ...holes] = loopsIn(data);
  lineStyleIn(document, data);
  const { id: type } = typeIn(document, data, 'OST_DetailComponents');
  const placed = { type, level: view.level, view: view.id };
  return [
    document.add({ category: 'OST_DetailComponents', ...placed, shape: { kind: 'region', outline, holes } }),
  ];
};

const cloud: Maker = (document, data) => {
  const view = requiredElement(document, data.view, 'view');
  const [outline, ...others] = loopsIn(data);
  if (others.length > 0) throw refuse('A cloud is one loop');
  const { id } = recordOf(data.revision);
  const revision = id === undefined ? revisions.at(-1) : revisions.find((each) => each.id === id);
  if (!revision) throw refuse(`There is no revision ${id}`, 'not_found');
  const shape = { kind: 'cloud', outline, revision: revision.sequence } as const;
  return [document.add({ category: 'OST_RevisionClouds', level: view.level, view: view.id, shape })];
};

export const sketchedMakers: Readonly<Record<string, Maker>> = {
  Floor: plate('OST_Floors', 0.2),
  Ceiling: plate('OST_Ceilings', 0.05),
  Roof: roof,
  Railing: railing,
  FilledRegion: region,
  RevisionCloud: cloud,
};
