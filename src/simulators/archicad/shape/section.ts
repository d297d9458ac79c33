import { dot, leftOf, minus, type Point, point, type Ring, rectangle, unit } from '../../geometry/points';
import { PENS } from '../attributes';
import { type Element, levelOf, type Project } from '../Project';
import { type Fields, guidOf, recordOf, recordsOf } from '../values';
import { hatch, line, path, text } from './primitives';
import { type Body, bodyOf, placeOf, roofHeight } from './shapes';

/** Line from which a view looks at the building, towards the left of the direction from `a` to `b`. */
interface Sight {
  readonly a: Point;
  readonly b: Point;
  /**
   * Whether elements on the line are cut, as in a section. An elevation only shows what is behind the line.
   */
  readonly cuts: boolean;
}

export interface DrawnElement {
  /** Element of the model that is drawn; null for parts of the view itself, such as levels. */
  readonly owner: Element | null;
  readonly primitives: readonly Fields[];
}

interface Seen extends DrawnElement {
  readonly depth: number;
}

const shown = new Set([
  'Wall',
  'Slab',
  'Column',
  'Beam',
  'Roof',
  'Stair',
  'Door',
  'Window',
  'Railing',
  'Object',
]);

/** Returns the height of an element's top at a point. Roofs rise from their eaves. */
const topAt = (element: Element, { bottom, top }: Body, at: Point): number =>
  element.type === 'Roof' ? bottom + roofHeight(element.details, at) + 0.28 : top;

/**
 * Returns the drawing of a section or elevation. Elements are listed from the farthest to the nearest, so
 * that near ones hide those behind them. Cut elements are last.
 */
export function sectionDrawing(project: Project, sight: Sight): readonly DrawnElement[] {
  const way = unit(minus(sight.b, sight.a));
  const ahead = leftOf(way);
  const along = (at: Point) => dot(minus(at, sight.a), way);
  const depth = (at: Point) => dot(minus(at, sight.a), ahead);
  const seen: Seen[] = [];
  const cut: DrawnElement[] = [];
  for (const element of project.elements.values()) {
    const body = shown.has(element.type) ? bodyOf(project, element) : null;
    if (!body) continue;
    const beyond = body.outline.filter((at) => depth(at) > 0);
    if (beyond.length > 0) {
      const faces = facesBeyond(element, body, beyond, along);
      const farthest = Math.max(...beyond.map(depth));
      const nearest = Math.min(...beyond.map(depth));
      // Doors and windows are drawn after their wall, which would hide them otherwise.
      const place = placeOf(project, element);
      seen.push({
        owner: element,
        depth: place ? nearest - 0.01 : element.type === 'Wall' ? nearest : (farthest + nearest) / 2,
        primitives: hatch(faces, { doFrame: true, contourPen: PENS.thin }),
      });
    }
    if (sight.cuts && element.type !== 'Door' && element.type !== 'Window') {
      const faces = facesCut(project, element, body, sight.a, along, depth, way);
      if (faces.length > 0) {
        cut.push({ owner: element, primitives: faces.flatMap((face) => cutFace(project, element, face)) });
      }
    }
  }
  const order = seen.toSorted((a, b) => b.depth - a.depth);
  return [...order, ...cut, { owner: null, primitives: levels(project, along(sight.b)) }];
}

function facesBeyond(
  element: Element,
  body: Body,
  beyond: Ring,
  along: (at: Point) => number,
): readonly Ring[] {
  const places = beyond.map(along);
  const from = Math.min(...places);
  const to = Math.max(...places);
  if (recordOf(element.details.libPart).name === 'Tree') return tree(from, to, body);
  if (element.type !== 'Roof') return [rectangle(from, body.bottom, to, body.top)];
  const outline = beyond.map((at) => point(along(at), topAt(element, body, at)));
  return [outline];
}

/** Returns the outline of a tree: a round crown above a trunk. */
function tree(from: number, to: number, { bottom, top }: Body): readonly Ring[] {
  const middle = (from + to) / 2;
  const crown = bottom + (top - bottom) * 0.3;
  const width = (to - from) / 2;
  const height = (top - crown) / 2;
  const round = Array.from({ length: 32 }, (_, index) => {
    const angle = (index * Math.PI) / 16;
    return point(middle + width * Math.cos(angle), crown + height + height * Math.sin(angle));
  });
  return [rectangle(middle - 0.08, bottom, middle + 0.08, crown + 0.1), round];
}

/** Returns the parts of an element that a section cuts. Openings in a wall leave gaps. */
function facesCut(
  project: Project,
  element: Element,
  body: Body,
  origin: Point,
  along: (at: Point) => number,
  depth: (at: Point) => number,
  way: Point,
): readonly Ring[] {
  const spans = [body.outline, ...body.holes].flatMap((ring) => crossed(ring, along, depth));
  const sorted = spans.sort((a, b) => a - b);
  const faces: Ring[] = [];
  for (let index = 0; index + 1 < sorted.length; index += 2) {
    const [from = 0, to = 0] = sorted.slice(index, index + 2);
    if (to - from < 1e-6) continue;
    if (element.type === 'Roof') {
      const heights = [from, to].map((at) =>
        topAt(element, body, { x: origin.x + way.x * at, y: origin.y + way.y * at }),
      );
      const [start = 0, stop = 0] = heights;
      faces.push([point(from, start - 0.28), point(to, stop - 0.28), point(to, stop), point(from, start)]);
      continue;
    }
    for (const [bottom, top] of solidHeights(project, element, body, (from + to) / 2, along, depth)) {
      faces.push(rectangle(from, bottom, to, top));
    }
  }
  return faces;
}

/** Returns the positions at which a ring crosses the section line. */
function crossed(ring: Ring, along: (at: Point) => number, depth: (at: Point) => number): readonly number[] {
  return ring.flatMap((a, index) => {
    const b = ring[(index + 1) % ring.length] ?? a;
    const from = depth(a);
    const to = depth(b);
    if (from > 0 === to > 0) return [];
    return [along(a) + ((along(b) - along(a)) * from) / (from - to)];
  });
}

function solidHeights(
  project: Project,
  element: Element,
  body: Body,
  at: number,
  along: (at: Point) => number,
  depth: (at: Point) => number,
): readonly (readonly [number, number])[] {
  for (const opening of element.type === 'Wall' ? project.dependentsOf(element.guid) : []) {
    const gap = bodyOf(project, opening);
    const [from, to] = gap ? crossed(gap.outline, along, depth).toSorted((a, b) => a - b) : [];
    if (!gap || from === undefined || to === undefined || at < from || at > to) continue;
    const parts = [[body.bottom, gap.bottom] as const, [gap.top, body.top] as const];
    return parts.filter(([bottom, top]) => top - bottom > 1e-6);
  }
  return [[body.bottom, body.top]];
}

function cutFace(project: Project, { details }: Element, face: Ring): readonly Fields[] {
  const attributes = (type: string) => project.attributes.get(type) ?? [];
  const composite = attributes('Composite').find(({ guid }) => guid === guidOf(details.compositeId));
  const core = recordsOf(composite?.fields.compositeSkins)
    .map(({ compositeSkin }) => recordOf(compositeSkin))
    .find(({ isCore }) => isCore === true);
  const materialId = guidOf(core?.buildingMaterialId ?? details.buildingMaterialId);
  const material = attributes('BuildingMaterial').find(({ guid }) => guid === materialId);
  return [
    ...hatch([face], { fillId: material?.fields.cutFillId, pen: PENS.hatch, doFrame: false }),
    path([...face, ...face.slice(0, 1)], PENS.cut),
  ];
}

/** Draws the names and heights of the stories beside a section. */
const levels = (project: Project, width: number): readonly Fields[] =>
  project.stories.flatMap(({ index, name }) => {
    const height = levelOf(project, index);
    return [
      line(point(-0.5, height), point(width + 0.5, height), PENS.light, 'Dashed'),
      text(
        point(-0.6, height),
        `${name}  ${height >= 0 ? '+' : '−'}${Math.abs(height).toFixed(2)}`,
        2,
        PENS.text,
        'BottomRight',
      ),
    ];
  });
