import type { PlanElement, PlanPath, PlanPoint, PlanRing, WallBlock } from '../../../../shared/cad/plan';
import { circleThrough3 } from '../../../../shared/geometry/arcs';
import { pointDistance } from '../../../../shared/geometry/rings';
import { isRecord } from '../../../../shared/isRecord';
import { fieldsOf, itemsOf, numberOr, recordsOf, textOr } from '../../../../shared/read';
import {
  areaOf,
  boxCentre,
  boxRing,
  boxSize,
  curvesOf,
  type Fields,
  heightOf,
  loopsOf,
  pointOf,
  radiansOf,
  ringOf,
  rounded,
  roundedPoint,
} from '../values';
import { cutLoopsOf, type ElementParts, type ElementSource, planRepOf, ringsOrBox } from './source';

const ORIGIN: PlanPoint = { x: 0, y: 0 };

export function readWall(source: ElementSource): ElementParts | null {
  const { record, box, props, line, ends } = source;
  const cut = ringsOrBox(box, cutLoopsOf(record));
  if (!cut) return null;
  const left = numberOr(line.left_m, null);
  const right = numberOr(line.right_m, null);
  const centre = left === null || right === null ? 0 : (left - right) / 2;
  const curtain = ends && curtainOf(record, ends.a, ends.b, centre);
  const isCurtain = curtain !== null || props.curtain === true;
  const size = box && boxSize(box);
  const width = numberOr(line.width_m, size ? Math.min(size.x, size.y) : 0.2);
  const middle = pointOf(line.mid);
  const wall: WallBlock | null = ends && {
    ...ends,
    z: rounded(heightOf(line.a) ?? box?.zMin ?? 0),
    width,
    locationLine: numberOr(line.key_ref, null),
    arc: Array.isArray(line.mid),
    arcAngle: middle && (circleThrough3(ends.a, middle, ends.b)?.sweep ?? 0),
    flipped: line.flipped === true,
    left: left ?? width / 2,
    right: right ?? width / 2,
    orientation: pointOf(line.orientation),
    curtain: curtain ?? (isCurtain ? { gridT: [], mullions: [] } : undefined),
  };
  return {
    type: 'Wall',
    cut,
    material: isCurtain ? 'revit:curtain' : 'revit:wall',
    planRep: planRepOf(source, 'cut'),
    ...(wall && { wall }),
  };
}

/**
 * Returns null for a wall without panels. `centre` is the distance in metres from the wall's line to its
 * middle, positive to the left.
 */
function curtainOf(
  { curtain, line, wall }: Fields,
  a: PlanPoint,
  b: PlanPoint,
  centre: number,
): WallBlock['curtain'] | null {
  const data = [curtain, fieldsOf(line).curtain, fieldsOf(wall).curtain].find(isRecord);
  if (!data) return null;
  const length = pointDistance(a, b) || 1;
  const along = { x: (b.x - a.x) / length, y: (b.y - a.y) / length };
  const at = (position: number, aside: number) =>
    roundedPoint(a.x + along.x * position - along.y * aside, a.y + along.y * position + along.x * aside);
  const places = Array.isArray(data.grid_t)
    ? data.grid_t
    : itemsOf(data.grid_m).map((metres) => numberOr(metres, 0) / length);
  const mullions = itemsOf(data.mullions).flatMap((mullion): readonly PlanRing[] => {
    if (Array.isArray(mullion)) return loopsOf([mullion]);
    const { at_m, width_m, depth_m } = fieldsOf(mullion);
    const middle = numberOr(at_m, null);
    if (middle === null) return [];
    const w = numberOr(width_m, 0.05) / 2;
    const d = numberOr(depth_m, 0.1) / 2;
    const corners = [
      [-w, -d],
      [w, -d],
      [w, d],
      [-w, d],
      [-w, -d],
    ] as const;
    return [corners.map(([p, q]) => at(middle + p, centre + q))];
  });
  return {
    gridT: places
      .map((place) => numberOr(place, 0))
      .filter((place) => place > 0.0001 && place < 0.9999)
      .map(rounded),
    mullions,
  };
}

const PLATES = { floor: 'Slab', ceiling: 'Ceiling', roof: 'Roof' } as const;

export const readPlate =
  (kind: keyof typeof PLATES) =>
  (source: ElementSource): ElementParts | null => {
    const { record, box, props } = source;
    const [outline = box && boxRing(box)] = areaOf(record);
    if (!outline) return null;
    const plate = {
      outline,
      holes: loopsOf(record.holes),
      level: box?.zMax ?? 0,
      thickness: numberOr(props.thickness_m, box ? boxSize(box).z : 0.2),
    };
    return {
      type: PLATES[kind],
      ...(kind === 'roof' ? { roof: plate } : { slab: plate }),
      planRep: planRepOf(source, kind === 'ceiling' ? 'overhead' : 'below'),
    };
  };

export const readRoom =
  (category: 'revit:room' | 'revit:space') =>
  ({ record, props }: ElementSource): ElementParts | null => {
    const [outline, ...holes] = areaOf(record);
    if (!outline) return null;
    const { name, number, stamp } = fieldsOf(record.room);
    const isHidden = record.hidden_in_view === true || props.hidden_in_view === true;
    return {
      type: 'Zone',
      zone: {
        name: textOr(name, ''),
        number: textOr(number, ''),
        category,
        outline,
        holes,
        stamp: pointOf(stamp) ?? pointOf(record.point) ?? ORIGIN,
        stampAngle: 0,
      },
      planRep: 'below',
      ...(isHidden && { hiddenInView: true }),
    };
  };

export function readOpening(source: ElementSource): ElementParts {
  const { record, builtin, box } = source;
  const { host_id, width_m, height_m, sill_m, flipped_hand, flipped_facing } = fieldsOf(record.opening);
  const isWindow = builtin === 'OST_Windows';
  const owner = numberOr(host_id, null);
  return {
    type: isWindow ? 'Window' : 'Door',
    opening: {
      kind: isWindow ? 'window' : 'door',
      owner: owner === null ? null : String(owner),
      width: numberOr(width_m, 0),
      height: numberOr(height_m, 0),
      sillHeight: numberOr(sill_m, 0),
      centerOffset: 0,
      reflected: flipped_hand === true,
      oSide: flipped_facing === true,
      refSide: false,
      libPart: textOr(record.family, undefined),
    },
    cut: ringsOrBox(box, loopsOf(record.cut)),
    symbol: curvesOf(record.symbol),
    material: 'revit:opening',
    planRep: planRepOf(source, 'cut'),
  };
}

export function readColumn(source: ElementSource): ElementParts | null {
  const { record, box } = source;
  const cut = ringsOrBox(box, loopsOf(record.cut), areaOf({ outline: record.outline }));
  if (!cut) return null;
  const size = box && boxSize(box);
  return {
    type: 'Column',
    cut,
    ...(box &&
      size && {
        column: {
          origin: pointOf(record.point) ?? boxCentre(box),
          width: size.x,
          depth: size.y,
          angle: radiansOf(record.rotation_deg),
          circle: false,
          height: size.z,
          z: box.zMin,
        },
      }),
    material: 'revit:column',
    planRep: planRepOf(source, 'cut'),
  };
}

type Run = NonNullable<PlanElement['revitStair']>['runs'][number];

/** Maximum number of steps in a stair. Each is drawn, and a damaged model may name millions. */
const MAX_STEPS = 2000;

const stepsOf = (risers: unknown): number | null => {
  const steps = numberOr(risers, null);
  return steps !== null && steps <= MAX_STEPS ? steps : null;
};

export function readStair(source: ElementSource): ElementParts | null {
  const { record, box } = source;
  const { runs, landings, cut_z, risers } = fieldsOf(record.stair);
  const footprints = [...recordsOf(runs), ...recordsOf(landings)].map(({ footprint }) => footprint);
  const cut = ringsOrBox(box, cutLoopsOf(record), loopsOf(footprints), areaOf(record));
  if (!cut) return null;
  const flights = recordsOf(runs)
    .map(
      (run): Run => ({
        path: ringOf(run.path),
        up: typeof run.up === 'boolean' ? run.up : record.rep !== 'projected',
        width: numberOr(run.width_m, 1),
        risers: stepsOf(run.risers),
        cutT: numberOr(run.cut_t, null),
      }),
    )
    .filter(({ path }) => path.length >= 2);
  return {
    type: 'Stair',
    cut,
    symbol: curvesOf(record.symbol) ?? flights.flatMap(treadLines),
    revitStair: { runs: flights, cutZ: numberOr(cut_z, null), risers: stepsOf(risers) },
    material: 'revit:stair',
    pens: { contour: 1 },
    planRep: planRepOf(source, 'cut'),
  };
}

/** Returns the edges of the steps, evenly spaced along the walking line. */
function treadLines({ path, width, risers }: Run): readonly PlanPath[] {
  const steps = Math.round(risers ?? 0);
  const segments = path.slice(1).map((b, place) => {
    const a = path[place] ?? b;
    return { a, b, length: pointDistance(a, b) };
  });
  const total = segments.reduce((sum, { length }) => sum + length, 0);
  if (steps < 2 || total === 0) return [];
  return Array.from({ length: steps - 1 }, (_, step) => {
    let rest = (total * (step + 1)) / steps;
    const on = segments.find(({ length }, place) => {
      if (rest <= length || place === segments.length - 1) return true;
      rest -= length;
      return false;
    });
    const { a, b, length } = on ?? { a: ORIGIN, b: ORIGIN, length: 1 };
    const along = { x: (b.x - a.x) / length, y: (b.y - a.y) / length };
    const end = (aside: number) =>
      roundedPoint(a.x + along.x * rest - along.y * aside, a.y + along.y * rest + along.x * aside);
    return { points: [end(width / 2), end(-width / 2)] };
  });
}

export function readRailing(source: ElementSource): ElementParts | null {
  const { record, line } = source;
  const { path: own, closed } = fieldsOf(record.railing);
  const path = [line.points, own, record.path, itemsOf(record.symbol)[0]]
    .map(ringOf)
    .find(({ length }) => length >= 2);
  if (!path) return null;
  return {
    type: 'Railing',
    railing: { path, ...(closed === true && { closed }) },
    pens: { contour: 1 },
    planRep: planRepOf(source, 'below'),
  };
}
