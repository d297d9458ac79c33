import {
  band,
  leftOf,
  middle,
  minus,
  type Point,
  plus,
  polar,
  type Ring,
  signedArea,
  turned,
  unit,
} from '../../geometry/points';
import { strokesOf } from '../../house/symbols';
import { PENS } from '../attributes';
import type { Element, Project } from '../Project';
import { arcsOf, type Fields, guidOf, numberOf, pointOf, recordOf, ringOf, textOf } from '../values';
import { measured } from './dimensions';
import { drawHole, drawOpening, drawSkylight } from './openings';
import { arc, circle, hatch, line, path, text } from './primitives';
import { holesOf, objectRing, outlineOf } from './shapes';
import { drawStair } from './stairs';

type Draw = (project: Project, element: Element) => readonly Fields[];

/** Returns the length in the model that corresponds to 1 mm on paper, in metres. */
const perMillimetre = (project: Project): number => numberOf(project.kept.get('scale'), 100) / 1000;

function drawObject({ details }: Element): readonly Fields[] {
  const angle = numberOf(details.angle);
  const pen = numberOf(details.pen, PENS.furniture);
  const { x, y } = recordOf(details.dimensions);
  const [first = { x: 0, y: 0 }, , opposite = first] = objectRing(details);
  const center = middle(first, opposite);
  const at = (from: Point) =>
    plus(center, turned({ x: details.reflected === true ? -from.x : from.x, y: from.y }, angle));
  const part = textOf(recordOf(details.libPart).name);
  let isFirst = true;
  return strokesOf(part, numberOf(x, 1), numberOf(y, 1)).flatMap((stroke) => {
    if (stroke.kind === 'circle') return [circle(at(stroke.center), stroke.radius, pen)];
    const points = stroke.points.map(at);
    if (!stroke.isClosed) return [path(points, pen)];
    const hides = isFirst;
    isFirst = false;
    return hides
      ? hatch([points], { doFrame: true, contourPen: pen })
      : [path([...points, ...points.slice(0, 1)], pen)];
  });
}

const zone: Draw = (project, { details }) => {
  const categoryId = guidOf(details.categoryAttributeId);
  const category = project.attributes.get('ZoneCategory')?.find(({ guid }) => guid === categoryId);
  const outline = outlineOf(details);
  const holes = holesOf(details);
  const area = [outline, ...holes].reduce(
    (sum, ring, index) => sum + (index === 0 ? 1 : -1) * Math.abs(signedArea(ring)),
    0,
  );
  const at = pointOf(details.stampPosition) ?? { x: 0, y: 0 };
  const angle = numberOf(details.stampAngle);
  const unitLength = perMillimetre(project);
  const row = (down: number) => plus(at, turned({ x: 0, y: -down * unitLength }, angle));
  return [
    ...hatch([outline, ...holes], { rgb: category?.fields.color ?? { red: 1, green: 1, blue: 1 } }),
    text(row(-2.8), textOf(details.name), 2.5, PENS.text, 'MiddleCenter', angle),
    text(row(0.6), textOf(details.numberStr), 1.6, PENS.thin, 'MiddleCenter', angle),
    text(row(3.2), `${area.toFixed(2)} m²`, 1.8, PENS.text, 'MiddleCenter', angle),
  ];
};

const railing: Draw = (_project, { details }) => {
  const points = ringOf(details.referenceLine);
  if (points.length < 2) return [];
  const outline = band(points, 0.05);
  return [path([...outline, ...outline.slice(0, 1)], PENS.contour)];
};

const lineTypeOf = ({ lineTypeId }: Fields): Fields => ({ attributeId: lineTypeId });
const linePen = ({ linePenIndex }: Fields): number => numberOf(linePenIndex, 1);

const round: Draw = (_project, { type, details }) => {
  const center = pointOf(details.origin);
  if (!center) return [];
  const isWhole = type === 'Circle' || details.isWhole === true;
  return [
    {
      ...arc(
        center,
        numberOf(details.radius),
        numberOf(details.begAngle),
        numberOf(details.endAngle),
        linePen(details),
      ),
      ratio: numberOf(details.ratio, 1),
      angle: numberOf(details.angle),
      whole: isWhole,
      lineType: lineTypeOf(details),
    },
  ];
};

/** Returns a smooth curve through all points. */
function smoothed(points: Ring, isClosed: boolean): Ring {
  const at = (index: number): Point => {
    const count = points.length;
    const bounded = isClosed ? (index + count) % count : Math.min(count - 1, Math.max(0, index));
    return points[bounded] ?? { x: 0, y: 0 };
  };
  const steps = 8;
  return Array.from({ length: (points.length - (isClosed ? 0 : 1)) * steps + 1 }, (_, number) => {
    const index = Math.floor(number / steps);
    const t = (number % steps) / steps;
    const a = at(index - 1);
    const b = at(index);
    const c = at(index + 1);
    const d = at(index + 2);
    const mix = (key: 'x' | 'y') =>
      0.5 *
      (2 * b[key] +
        (c[key] - a[key]) * t +
        (2 * a[key] - 5 * b[key] + 4 * c[key] - d[key]) * t * t +
        (3 * b[key] - a[key] - 3 * c[key] + d[key]) * t * t * t);
    return { x: mix('x'), y: mix('y') };
  });
}

const writing: Draw = (_project, { details }) => {
  const at = pointOf(details.position);
  const style = recordOf(details.style);
  return at
    ? [
        text(
          at,
          textOf(details.text),
          numberOf(style.height, numberOf(details.height, 2.5)),
          numberOf(style.penIndex, numberOf(details.pen, PENS.text)),
          // Drawings name the parts of an anchor in reverse order: "BottomLeft" instead of "LeftBottom".
          textOf(style.anchor, 'LeftBottom').replace(/^(Left|Middle|Right)(?=[A-Z])(.+)$/, '$2$1'),
          numberOf(details.angle),
        ),
      ]
    : [];
};

const label: Draw = (project, { details }) => {
  const [from, bend, to] = [details.begCoordinate, details.midCoordinate, details.endCoordinate].map(pointOf);
  const style = recordOf(details.style);
  const leader = [from, bend, to].flatMap((at) => at ?? []);
  const at = details.hasLeaderLine === true ? to : from;
  if (!at) return [];
  const isLeft = bend ? bend.x > at.x : false;
  const words = textOf(details.text);
  const height = numberOf(style.height, 2);
  const pen = numberOf(style.penIndex, PENS.text);
  return [
    ...(details.hasLeaderLine === true
      ? [path(leader, PENS.thin), ...(from ? [circle(from, 0.4 * perMillimetre(project), PENS.thin)] : [])]
      : []),
    text(
      plus(at, { x: 0, y: 0.4 * perMillimetre(project) }),
      words,
      height,
      pen,
      isLeft ? 'BottomRight' : 'BottomLeft',
    ),
  ];
};

const level: Draw = (project, { details }) => {
  const at = pointOf(details.position);
  if (!at) return [];
  const size = numberOf(details.markerSize, 2.5) * perMillimetre(project);
  const pen = numberOf(details.pen, PENS.dimension);
  const value = numberOf(details.level);
  const sign = Math.abs(value) < 0.0005 ? '±' : value > 0 ? '+' : '−';
  return [
    path([at, plus(at, { x: -size / 2, y: size * 0.8 }), plus(at, { x: size / 2, y: size * 0.8 }), at], pen),
    text(
      plus(at, { x: size * 0.8, y: 0 }),
      `${sign}${Math.abs(value).toFixed(2)}`,
      numberOf(details.textHeight, 2),
      numberOf(details.textPen, PENS.dimension),
      'BottomLeft',
    ),
  ];
};

const dimension: Draw = (project, element) => {
  const { way, points, settings } = measured(project, element);
  const unitLength = perMillimetre(project);
  const pen = numberOf(settings.linePen, PENS.dimension);
  const tick = (numberOf(settings.markerSize, 1.5) / 2) * unitLength;
  const slanted = turned(way, Math.PI / 4);
  const upright = leftOf(way);
  const first = points[0]?.onLine;
  const last = points.at(-1)?.onLine;
  if (!first || !last) return [];
  const angle = Math.atan2(way.y, way.x);
  return [
    line(plus(first, way, -unitLength), plus(last, way, unitLength), pen),
    ...points.flatMap(({ onLine }) => [
      line(plus(onLine, slanted, -tick), plus(onLine, slanted, tick), pen),
      line(plus(onLine, upright, -unitLength), plus(onLine, upright, 2 * unitLength), pen),
    ]),
    ...points.slice(1).map(({ onLine, value }, index) => {
      const from = points[index]?.onLine ?? onLine;
      return text(
        plus(middle(from, onLine), upright, 0.5 * unitLength),
        value.toFixed(2),
        numberOf(settings.textHeight, 2),
        numberOf(settings.textPen, PENS.dimension),
        'BottomCenter',
        angle,
      );
    }),
  ];
};

/** Draws a line with a bubble at one or both ends that contains its name. */
const marked =
  (nameOf: (details: Fields) => string, ends: 'first' | 'both', lineType: string): Draw =>
  (project, { details }) => {
    const from = pointOf(details.begCoordinate);
    const to = pointOf(details.endCoordinate);
    if (!from || !to) return [];
    const radius = 3.5 * perMillimetre(project);
    const way = unit(minus(to, from));
    const bubble = (at: Point) => [
      ...hatch([Array.from({ length: 24 }, (_, index) => polar(at, radius, (index * Math.PI) / 12))], {
        doFrame: true,
        contourPen: PENS.grid,
      }),
      text(at, nameOf(details), 2.5, PENS.grid),
    ];
    return [
      line(from, to, PENS.grid, lineType),
      ...bubble(plus(from, way, -radius)),
      ...(ends === 'both' ? bubble(plus(to, way, radius)) : []),
    ];
  };

const drawings: Readonly<Record<string, Draw>> = {
  Object: (_project, element) => drawObject(element),
  Lamp: (_project, element) => drawObject(element),
  Door: drawOpening,
  Window: drawOpening,
  Skylight: drawSkylight,
  Opening: drawHole,
  Zone: zone,
  Stair: (project, element) => drawStair(perMillimetre(project), element),
  Railing: railing,
  Line: (_project, { details }) => {
    const from = pointOf(details.begCoordinate);
    const to = pointOf(details.endCoordinate);
    return from && to ? [{ ...line(from, to, linePen(details)), lineType: lineTypeOf(details) }] : [];
  },
  Arc: round,
  Circle: round,
  PolyLine: (_project, { details }) => [
    path(ringOf(details.coordinates), linePen(details), arcsOf(details.arcs), lineTypeOf(details)),
  ],
  Spline: (_project, { details }) => [
    path(
      smoothed(ringOf(details.coordinates), details.closed === true),
      linePen(details),
      [],
      lineTypeOf(details),
    ),
  ],
  Hatch: (_project, { details }) =>
    hatch([outlineOf(details), ...holesOf(details)], {
      fillId: details.fillId,
      pen: numberOf(details.fillPenIndex, 1),
      background: numberOf(details.fillBackgroundPenIndex),
      doFrame: true,
      contourPen: numberOf(details.contourPenIndex, 1),
    }),
  Text: writing,
  Label: label,
  LevelDimension: level,
  Dimension: dimension,
  Hotspot: (_project, { details }) => {
    const loc = pointOf(details.position);
    return loc ? [{ type: 'Point', loc, pen: 1 }] : [];
  },
  GridElement: marked(({ marker }) => textOf(marker), 'both', 'Dashed'),
  CutPlane: marked(({ idStr }) => textOf(idStr), 'both', 'Boundary'),
  Worksheet: (project, { details }) => {
    const at = pointOf(details.basePoint);
    const radius = 3 * perMillimetre(project);
    return at ? [circle(at, radius, PENS.grid), text(at, textOf(details.detailIdStr), 2, PENS.grid)] : [];
  },
};

/**
 * Returns Archicad's own drawing of an element in the plan. Empty for elements that are drawn from their
 * body.
 */
export const drawingOf: Draw = (project, element) => drawings[element.type]?.(project, element) ?? [];
