import { alongCourse, courseLength } from '../../geometry/curves';
import { leftOf, middle, minus, type Point, plus, type Ring, turned, unit } from '../../geometry/points';
import type { Solid } from '../../geometry/solids';
import { furnitureOf } from '../../house/furniture';
import { attributeGuid } from '../attributes';
import { type Element, levelOf, type Project } from '../Project';
import { guidOf, numberOf, recordOf, ringOf, textOf } from '../values';
import { band, bodyOf, objectRing, type Place, placeOf, roofHeight } from './shapes';

/** What the outside of each type is covered with. */
const surfaces: Readonly<Record<string, string>> = {
  Wall: 'White Render',
  Slab: 'Concrete',
  Roof: 'Clay Tiles',
  Column: 'Oak',
  Beam: 'Oak',
  Mesh: 'Leaves',
  Stair: 'Oak',
  Railing: 'Steel',
  CurtainWall: 'Glass',
};

/** The element as the 3D view shows it, without what is cut out of it. */
export function solidsOf(project: Project, element: Element): readonly Solid[] {
  const { type, details, floorIndex } = element;
  const body = bodyOf(project, element);
  if (!body || type === 'Zone') return [];
  const isBrick = guidOf(details.buildingMaterialId) === attributeGuid('BuildingMaterial', 'Brick');
  const surface = type === 'Column' && isBrick ? 'Brick' : (surfaces[type] ?? 'White');
  const level = levelOf(project, floorIndex);
  if (type === 'Roof') {
    const thickness = numberOf(details.thickness, 0.2);
    const corners = body.outline.map((at) => ({
      ...at,
      z: body.bottom + thickness + roofHeight(details, at),
    }));
    return [{ kind: 'plate', surface, corners, thickness }];
  }
  if (type === 'Object' || type === 'Lamp') return furniture(element, level);
  if (type === 'Door' || type === 'Window') {
    const place = placeOf(project, element);
    return place ? filling(place, type === 'Door', body.bottom, body.top) : [];
  }
  if (type === 'Stair') return steps(element, body.bottom, body.top);
  if (type === 'Railing') {
    const line = ringOf(details.referenceLine);
    return [
      { kind: 'prism', surface, outline: band(line, 0.05), bottom: body.top - 0.05, top: body.top },
      {
        kind: 'prism',
        surface: 'Glass',
        outline: band(line, 0.015),
        bottom: body.bottom + 0.05,
        top: body.top - 0.05,
      },
    ];
  }
  // A slab of one material is a terrace of planks here.
  if (type === 'Slab' && details.structureType === 'Basic')
    return [{ kind: 'prism', surface: 'Oak', ...body }];
  return [{ kind: 'prism', surface, ...body }];
}

function furniture({ details }: Element, level: number): readonly Solid[] {
  const { x, y, z } = recordOf(details.dimensions);
  const [first = { x: 0, y: 0 }, , opposite = first] = objectRing(details);
  const center = middle(first, opposite);
  const side = details.reflected === true ? -1 : 1;
  const at = (from: Point) => plus(center, turned({ x: from.x * side, y: from.y }, numberOf(details.angle)));
  const lift = level + numberOf(recordOf(details.origin).z);
  const part = textOf(recordOf(details.libPart).name);
  return furnitureOf(part, numberOf(x, 1), numberOf(y, 1), numberOf(z, 1)).map((solid) =>
    solid.kind === 'plate'
      ? solid
      : { ...solid, outline: solid.outline.map(at), bottom: solid.bottom + lift, top: solid.top + lift },
  );
}

/** A frame with a pane of glass or a leaf in it, in the middle of the wall. */
function filling(
  { wall, along, width }: Place,
  isDoor: boolean,
  bottom: number,
  top: number,
): readonly Solid[] {
  const center = (wall.left - wall.right) / 2;
  const part = (from: number, to: number, depth: number): Ring => {
    const count = Math.abs(wall.course.angle) < 1e-9 ? 1 : 6;
    const side = (left: number) =>
      Array.from(
        { length: count + 1 },
        (_, index) => alongCourse(wall.course, from + ((to - from) * index) / count, left).at,
      );
    return [...side(center - depth / 2), ...side(center + depth / 2).toReversed()];
  };
  const [from, to] = [Math.max(0, along - width / 2), Math.min(courseLength(wall.course), along + width / 2)];
  const frame = 0.06;
  const bar = (outline: Ring, low: number, high: number): Solid => ({
    kind: 'prism',
    surface: 'Oak',
    outline,
    bottom: low,
    top: high,
  });
  return [
    bar(part(from, from + frame, 0.08), bottom, top),
    bar(part(to - frame, to, 0.08), bottom, top),
    bar(part(from + frame, to - frame, 0.08), top - frame, top),
    ...(isDoor ? [] : [bar(part(from + frame, to - frame, 0.08), bottom, bottom + frame)]),
    {
      kind: 'prism',
      surface: isDoor ? 'White' : 'Glass',
      outline: part(from + frame, to - frame, isDoor ? 0.04 : 0.02),
      bottom: isDoor ? bottom : bottom + frame,
      top: top - frame,
    },
  ];
}

function steps({ details }: Element, bottom: number, top: number): readonly Solid[] {
  const [from, to] = ringOf(details.baseLinePoints);
  if (!from || !to) return [];
  const count = Math.max(2, numberOf(details.numberOfRisers, 16));
  const way = minus(to, from);
  const half = numberOf(details.flightWidth, 1) / 2;
  const side = leftOf(unit(way));
  const rise = (top - bottom) / count;
  return Array.from({ length: count - 1 }, (_, index): Solid => {
    const [start, stop] = [plus(from, way, index / (count - 1)), plus(from, way, (index + 1) / (count - 1))];
    const outline = [
      plus(start, side, half),
      plus(start, side, -half),
      plus(stop, side, -half),
      plus(stop, side, half),
    ];
    const height = bottom + rise * (index + 1);
    return {
      kind: 'prism',
      surface: 'Oak',
      outline,
      bottom: Math.max(bottom, height - rise - 0.12),
      top: height,
    };
  });
}
