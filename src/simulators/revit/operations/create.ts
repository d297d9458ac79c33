import { Refusal } from '../../frame/bridge';
import { numberOf, recordOf, textOf } from '../../frame/values';
import { courseLength } from '../../geometry/curves';
import { cross, distance, dot, leftOf, minus, unit } from '../../geometry/points';
import type { Document } from '../Document';
import type { Element } from '../elements';
import { withParameter } from '../parameters';
import { draftedMakers } from './drafted';
import {
  type Fields,
  heightFrom,
  type Made,
  type Maker,
  pointIn,
  refuse,
  requiredElement,
  requiredPoint,
  ringIn,
  typeIn,
} from './making';
import { mepMakers } from './mep';
import { roomMakers } from './rooms';
import { sketchedMakers } from './sketched';
import { stairs } from './stairs';
import { tagMakers } from './tags';

/**
 * Creates a wall between each pair of consecutive points. If `closed` is set, the last point is connected to
 * the first.
 */
const walls: Maker = (document, data) => {
  const level = requiredElement(document, data.level, 'level');
  const type = typeIn(document, data, 'OST_Walls');
  const width = type.dims.width_m ?? 0.2;
  const { a, b } = recordOf(data.line);
  const points =
    data.points === undefined
      ? [requiredPoint(a, 'line.a'), requiredPoint(b, 'line.b')]
      : ringIn(data.points);
  const way = data.closed === true ? [...points, ...points.slice(0, 1)] : points;
  const flipped = data.flip === true;
  const place = textOf(data.location_line, 'Wall Centerline');
  const outside = /exterior/i.test(place) ? 0 : /interior/i.test(place) ? width : width / 2;
  const left = flipped ? width - outside : outside;
  const height = heightFrom(document, data, level, 3);
  return way.slice(1).map((to, index) => {
    const from = way[index] ?? to;
    if (distance(from, to) < 0.01) throw refuse('The wall is too short', 'too_short');
    return document.add({
      category: 'OST_Walls',
      type: type.id,
      level: level.id,
      shape: {
        kind: 'wall',
        a: from,
        b: to,
        angle: 0,
        left,
        right: width - left,
        flipped,
        height,
        bottom: numberOf(data.base_offset),
      },
    });
  });
};

const openings =
  (category: 'OST_Doors' | 'OST_Windows'): Maker =>
  (document, data, made) => {
    const host = requiredElement(document, made(recordOf(data.host_id)) ?? data.host_id, 'wall');
    const { shape } = host;
    if (shape.kind !== 'wall') return [];
    const { dims, id: type } = typeIn(document, data, category);
    const width = dims.width_m ?? 0.9;
    const height = dims.height_m ?? 2.1;
    const way = unit(minus(shape.b, shape.a));
    const along = dot(minus(requiredPoint(data.point, 'point'), shape.a), way);
    if (along < width / 2 || along > courseLength(shape) - width / 2) {
      throw refuse("Can't cut instance out of Wall.", 'failed');
    }
    const overlaps = document.hostedBy(host.id).some(({ shape: other }) => {
      return other.kind === 'opening' && Math.abs(other.along - along) < (other.width + width) / 2;
    });
    if (overlaps) throw refuse('Instances overlap.', 'failed');
    const facing = pointIn(data.facing) ?? leftOf(way);
    const hand = pointIn(data.hand) ?? way;
    return [
      document.add({
        category,
        type,
        level: host.level,
        host: host.id,
        shape: {
          kind: 'opening',
          along,
          width,
          height,
          sill: numberOf(data.sill_height, dims.sill_m ?? 0),
          handFlipped: dot(hand, way) > 0,
          facingFlipped: cross(way, facing) < 0,
        },
      }),
    ];
  };

const column: Maker = (document, data) => {
  const level = requiredElement(document, data.level, 'level');
  const { id: type, dims, family } = typeIn(document, data, 'OST_Columns');
  const width = dims.width_m ?? 0.3;
  return [
    document.add({
      category: 'OST_Columns',
      type,
      level: level.id,
      shape: {
        kind: 'column',
        at: requiredPoint(data.point, 'point'),
        width,
        depth: dims.depth_m ?? width,
        angle: (numberOf(data.rotation_deg) * Math.PI) / 180,
        round: /round/i.test(family),
        bottom: numberOf(data.base_offset),
        height: heightFrom(document, data, level, 3),
      },
    }),
  ];
};

/** Creates an element that is placed at a single point. Its type determines the category. */
const instance: Maker = (document, data) => {
  const level = requiredElement(document, data.level, 'level');
  const { id } = recordOf(data.type);
  const type = document.types.find((each) => each.id === id);
  if (!type) throw refuse(`There is no type ${id ?? ''}`.trim(), 'not_found');
  const { width_m: x = 0.6, depth_m: y = x, height_m: z = 0.9 } = type.dims;
  return [
    document.add({
      category: type.category,
      type: type.id,
      level: level.id,
      shape: {
        kind: 'object',
        at: requiredPoint(data.point, 'point'),
        size: { x, y, z },
        angle: (numberOf(data.rotation_deg) * Math.PI) / 180,
        bottom: numberOf(data.offset),
      },
    }),
  ];
};

const beam: Maker = (document, data) => {
  const level = requiredElement(document, data.level, 'level');
  const { id: type, dims } = typeIn(document, data, 'OST_StructuralFraming');
  const { a, b } = recordOf(data.line);
  const width = dims.width_m ?? 0.1;
  return [
    document.add({
      category: 'OST_StructuralFraming',
      type,
      level: level.id,
      shape: {
        kind: 'beam',
        a: requiredPoint(a, 'line.a'),
        b: requiredPoint(b, 'line.b'),
        width,
        depth: dims.height_m ?? 2 * width,
        top: numberOf(data.offset),
      },
    }),
  ];
};

const level: Maker = (document, data) => {
  const name = textOf(data.name);
  const isTaken = document.levels().some((other) => other.name === name);
  if (name === '' || isTaken) throw refuse(`The name "${name}" is already in use`, 'name_in_use');
  const made = document.add({
    category: 'OST_Levels',
    name,
    shape: { kind: 'level', elevation: numberOf(data.elevation) },
  });
  const view = (type: 'FloorPlan' | 'CeilingPlan', title: string) =>
    document.add({
      category: 'OST_Views',
      name: title,
      level: made.id,
      shape: { kind: 'view', type, scale: 100, isTemplate: false },
    });
  if (data.plan_view === true) view('FloorPlan', name);
  if (data.ceiling_plan === true) view('CeilingPlan', `${name} Ceiling`);
  return [made];
};

const grid: Maker = (document, data) => {
  const { a, b } = recordOf(data.line);
  return [
    document.add({
      category: 'OST_Grids',
      type: typeIn(document, data, 'OST_Grids').id,
      name: textOf(data.name),
      // A grid is visible on every level, but is stored with the lowest one.
      level: document.levels()[0]?.id ?? null,
      shape: { kind: 'grid', a: requiredPoint(a, 'line.a'), b: requiredPoint(b, 'line.b') },
    }),
  ];
};

const makers: Readonly<Record<string, Maker>> = {
  Wall: walls,
  Door: openings('OST_Doors'),
  Window: openings('OST_Windows'),
  Column: column,
  FamilyInstance: instance,
  MechanicalEquipment: instance,
  Beam: beam,
  ...sketchedMakers,
  Stairs: stairs,
  ...roomMakers,
  ...tagMakers,
  Level: level,
  Grid: grid,
  ...draftedMakers,
  ...mepMakers,
};

export function create(document: Document, kind: string, data: Fields, made: Made): readonly Element[] {
  const make = makers[kind];
  if (!make) throw new Refusal(400, 'unsupported_kind', `This bridge can't make a ${kind}`);
  return make(document, data, made).map((element) => {
    const values = Object.entries(recordOf(data.parameters));
    const filled = values.reduce(
      (given, [key, value]) => withParameter(document, given, key, value),
      element,
    );
    return filled === element ? element : document.put(filled);
  });
}
