import type {
  PlanAttributes,
  PlanDocument,
  PlanElement,
  PlanPoint,
  PlanPrimitive,
  PlanRing,
  Rgb,
} from '../../../shared/cad/plan';
import {
  at,
  box,
  boxAround,
  type HouseOpening,
  OPENINGS,
  onWall,
  openingRing,
  ROOMS,
  rectangle,
  WALLS,
  wallNamed,
  wallRings,
} from './house';

const guid = (group: number, number: number) =>
  `D01A0000-000${group}-4000-8000-${String(number).padStart(12, '0')}`;

const pen = (index: number, color: Rgb, weight: number) => ({ index, color, weight });
const fill = (
  number: number,
  name: string,
  kind: PlanAttributes['fills'][number]['kind'],
  bitPattern = 'FFFFFFFFFFFFFFFF',
) => ({ guid: guid(1, number), name, kind, bitPattern });
const material = (number: number, name: string, cutFill: number, cutFillPen: number) => ({
  guid: guid(2, number),
  name,
  cutFill: guid(1, cutFill),
  cutFillPen,
});
const layer = (index: number, name: string, hidden = false) => ({
  guid: guid(5, index),
  index,
  name,
  hidden,
});

const DASHED = guid(4, 2);
const EMPTY = guid(1, 2);
const SLANTED = guid(1, 3);
const TILES = guid(1, 5);
const HIDDEN_LAYER = 4;
const CONCRETE = guid(2, 3);
const BLOCK = guid(2, 4);

const ATTRIBUTES: PlanAttributes = {
  penTable: 'Plan 1:100',
  pens: [
    pen(1, [0, 0, 0], 0.13),
    pen(2, [0, 0, 0], 0.25),
    pen(3, [0.35, 0.35, 0.35], 0.1),
    pen(4, [0.7, 0.25, 0.15], 0.13),
    pen(5, [0.55, 0.6, 0.5], 0.1),
    pen(6, [0.15, 0.35, 0.65], 0.18),
    pen(19, [1, 1, 1], 0.1),
  ],
  fills: [
    fill(1, 'Solid', 'Solid'),
    fill(2, 'Empty', 'Empty', '0000000000000000'),
    fill(3, 'Slanted lines', 'Vector', '8040201008040201'),
    fill(4, 'Insulation', 'Symbol', '8142241818244281'),
    fill(5, 'Tiles', 'Vector', 'FF80808080808080'),
  ],
  materials: [
    material(1, 'Brick', 3, 4),
    material(2, 'Mineral wool', 4, 3),
    material(3, 'Concrete', 1, 3),
    material(4, 'Block', 3, 1),
  ],
  composites: [
    {
      guid: guid(3, 1),
      name: 'Outer wall 400',
      totalThickness: 0.4,
      skins: [
        { material: guid(2, 1), thickness: 0.115, core: false },
        { material: guid(2, 2), thickness: 0.11, core: false },
        { material: BLOCK, thickness: 0.175, core: true },
      ],
    },
  ],
  lineTypes: [
    { guid: guid(4, 1), index: 1, name: 'Solid', kind: 'Solid', dash: [], scaleWithPlan: false },
    { guid: DASHED, index: 2, name: 'Dashed', kind: 'Dashed', dash: [3, 1.5], scaleWithPlan: false },
  ],
  profiles: [],
  surfaces: [],
  zoneCategories: [
    { guid: guid(6, 1), name: 'Living', code: '1', color: [0.97, 0.94, 0.86] },
    { guid: guid(6, 2), name: 'Wet', code: '2', color: [0.87, 0.94, 0.96] },
  ],
  layers: [
    layer(1, 'Building'),
    layer(2, 'Furniture'),
    layer(3, 'Notes'),
    layer(HIDDEN_LAYER, 'Drafts', true),
  ],
};

type Details = Omit<Partial<PlanElement>, 'type' | 'id' | 'guid'>;

const elements: PlanElement[] = [];

function add(type: string, id: string, drawIndex: number, details: Details): string {
  const elementGuid = guid(0, elements.length + 1);
  elements.push({ guid: elementGuid, type, id, story: 0, layer: 1, drawIndex, ...details });
  return elementGuid;
}

const line = (a: PlanPoint, b: PlanPoint, penOf = 1, lt?: string): PlanPrimitive => ({
  k: 'line',
  a,
  b,
  pen: penOf,
  ...(lt ? { lt } : {}),
});
const outline = (ring: PlanRing, penOf = 1): PlanPrimitive => ({
  k: 'poly',
  rings: [ring],
  pen: penOf,
  contour: true,
  fill: { fill: EMPTY, pen: penOf, background: 19 },
});
const circle = (o: PlanPoint, r: number, penOf = 1): PlanPrimitive => ({
  k: 'arc',
  o,
  r,
  b0: 0,
  b1: 2 * Math.PI,
  ratio: 1,
  angle: 0,
  whole: true,
  pen: penOf,
});
const letters = (
  place: PlanPoint,
  text: string,
  mm: number,
  anchor = 'Center',
  angle = 0,
): PlanPrimitive => ({
  k: 'text',
  at: place,
  text,
  mm,
  angle,
  anchor,
  pen: 1,
});

// Building

add('Mesh', 'Garden', 2, {
  mesh: { outline: rectangle(-3, -5, 16, 11), holes: [rectangle(0, 0, 12, 8)], level: 0 },
  box: box([-3, -5, 16, 11], -0.3, 0),
});
add('Slab', 'Ground floor', 3, {
  slab: { outline: rectangle(0, 0, 12, 8), holes: [], level: 0, thickness: 0.3 },
});
add('Slab', 'Terrace', 3, {
  slab: {
    outline: [at(0.4, -3), at(6.6, -3), at(6.6, 0), at(0.4, 0)],
    holes: [rectangle(5.4, -1.8, 6.2, -1)],
    // The edge on the garden side is rounded.
    arcs: [{ b: 0, e: 1, angle: 0.9 }],
    level: 0,
    thickness: 0.15,
    floorFill: { fill: TILES, foreground: 5, background: 19 },
  },
});

for (const wall of WALLS) {
  const { a, b, left, right } = wall;
  const isComposite = wall.isOuter;
  const rings = isComposite
    ? [...wallRings(wall, 0, 0.115), ...wallRings(wall, 0.115, 0.225), ...wallRings(wall, 0.225, 0.4)]
    : wallRings(wall);
  add('Wall', wall.name, 7, {
    wall: { a, b, z: 0, width: left + right, left, right, flipped: false, height: 2.7 },
    cut: rings,
    box: boxAround(rings.flat(), 0, 2.7),
    ...(isComposite ? { composite: guid(3, 1) } : { material: BLOCK }),
    pens: { contour: 2 },
  });
}
const guidOf = (id: string) => elements.find((element) => element.id === id)?.guid ?? null;

add('Wall', 'Curved garden wall', 7, {
  wall: {
    a: at(13, 8),
    b: at(13, 10.5),
    z: -0.3,
    width: 0.25,
    left: 0.125,
    right: 0.125,
    flipped: false,
    arc: true,
    arcAngle: -Math.PI / 2,
  },
  box: box([12.8, 8, 13.8, 10.5], -0.3, 1.5),
  material: CONCRETE,
});
add('Wall', 'Polygonal plinth', 7, {
  wallPolygon: { outline: [at(-2, 8.5), at(-0.8, 8.5), at(-0.8, 9.3), at(-2, 10)] },
  box: box([-2, 8.5, -0.8, 10], -0.3, 1.4),
  material: CONCRETE,
});
add('CurtainWall', 'Glass screen', 7, { box: box([0.4, -2.4, 0.5, -0.1], 0, 2.1) });
add('Column', 'Round column', 7, {
  column: { origin: at(3.7, 3.6), width: 0.3, depth: 0.3, angle: 0, circle: true, height: 2.7, z: 0 },
  material: CONCRETE,
});
add('Column', 'Porch column', 7, {
  column: { origin: at(13.3, 3.3), width: 0.2, depth: 0.2, angle: 0, circle: false, height: 2.5, z: 0 },
  material: CONCRETE,
});
add('Beam', 'Living room beam', 7, {
  beam: { begin: at(0.4, 3.6), end: at(6.94, 3.6), width: 0.24, height: 0.3, z: 2.7 },
});
const porchRoof = rectangle(12, 3.1, 13.5, 5.5);
add('Roof', 'Porch roof', 7, {
  roof: { outline: porchRoof, holes: [], level: 2.5, thickness: 0.2 },
  box: boxAround(porchRoof, 2.5, 2.7),
});
add('Shell', 'Pergola', 7, { box: box([0.4, -2.9, 5.2, 0], 2.2, 2.4) });
add('Morph', 'Front steps', 4, {
  morph: {
    top: [rectangle(12, 3.6, 12.6, 5), rectangle(12.6, 3.6, 12.9, 5)],
    fill: { fill: EMPTY, foreground: 1, background: 19 },
    uncutPen: 1,
  },
  box: box([12, 3.6, 12.9, 5], -0.3, 0),
});

const flight = rectangle(0.6, 6.5, 3.6, 7.5);
add('Stair', 'Stair to the attic', 7, {
  stair: { baseLine: [at(0.6, 7), at(3.6, 7)], flightWidth: 1, level: 0 },
  box: boxAround(flight, 0, 2.7),
  primitives: [
    outline(flight, 2),
    ...Array.from({ length: 9 }, (_, step) => line(at(0.9 + step * 0.3, 6.5), at(0.9 + step * 0.3, 7.5))),
    line(at(0.75, 7), at(3.4, 7), 3),
    line(at(3.2, 7.1), at(3.4, 7), 3),
    line(at(3.2, 6.9), at(3.4, 7), 3),
    letters(at(0.62, 7.12), 'UP', 1.5, 'BottomLeft'),
  ],
});
add('Railing', 'Terrace railing', 7, {
  railing: { path: [at(0.5, -2.9), at(3.5, -3.75), at(6.5, -2.9), at(6.5, -0.1)] },
  box: box([0.5, -3.8, 6.5, -0.1], 0, 1),
});

// Openings. The front door has a drawing by Archicad; the others get schematic symbols.

function drawnDoor(opening: HouseOpening): PlanPrimitive[] {
  const wall = wallNamed(opening.wall);
  const from = opening.along - opening.width / 2;
  const to = opening.along + opening.width / 2;
  const hinge = onWall(wall, from, wall.left);
  const open = onWall(wall, from, wall.left + opening.width);
  const start = Math.atan2(wall.b.y - wall.a.y, wall.b.x - wall.a.x);
  return [
    outline(openingRing(opening)),
    line(hinge, open, 2),
    {
      k: 'arc',
      o: hinge,
      r: opening.width,
      // Archicad stores angles within one turn, so the end angle can be smaller than the start angle.
      b0: (start + 2 * Math.PI) % (2 * Math.PI),
      b1: (start + 2.5 * Math.PI) % (2 * Math.PI),
      ratio: 1,
      angle: 0,
      whole: false,
      pen: 1,
    },
    line(onWall(wall, to, -wall.right), onWall(wall, to, wall.left), 2),
  ];
}

for (const opening of OPENINGS) {
  const { name, kind, wall, along, width, reflected, oSide } = opening;
  const [sill, head] = kind === 'door' ? [0, 2.1] : [0.9, 2.2];
  add(kind === 'door' ? 'Door' : 'Window', name, 7, {
    opening: {
      kind,
      owner: guidOf(wall),
      width,
      height: head - sill,
      sillHeight: sill,
      centerOffset: along,
      reflected,
      oSide,
      refSide: false,
    },
    box: boxAround(openingRing(opening), sill, head),
    ...(name === 'Front door' ? { primitives: drawnDoor(opening) } : {}),
  });
}
add('Skylight', 'Porch skylight', 7, {
  opening: {
    kind: 'skylight',
    owner: guidOf('Porch roof'),
    width: 0.8,
    height: 0.8,
    sillHeight: 0,
    centerOffset: 0,
    reflected: false,
    oSide: false,
    refSide: false,
  },
  box: box([12.3, 3.9, 13.1, 4.7], 2.5, 2.8),
});

// Furniture

const furniture = (id: string, [x0, y0, x1, y1]: readonly [number, number, number, number]) => ({
  type: 'Object',
  id,
  details: {
    layer: 2,
    object: {
      origin: at((x0 + x1) / 2, (y0 + y1) / 2),
      dimensions: { x: x1 - x0, y: y1 - y0, z: 0.8 },
      angle: 0,
      reflected: false,
      pen: 3,
    },
    box: box([x0, y0, x1, y1], 0, 0.8),
  },
});
for (const { type, id, details } of [
  furniture('Dining table', [1.4, 1.4, 3.2, 2.3]),
  furniture('Wardrobe', [9.6, 0.5, 11.5, 1.1]),
]) {
  add(type, id, 8, details);
}
const sofa = furniture('Sofa', [4.6, 5.2, 6.8, 6.1]);
add(sofa.type, sofa.id, 8, {
  ...sofa.details,
  primitives: [
    outline(rectangle(4.6, 5.2, 6.8, 6.1), 3),
    outline(rectangle(4.8, 5.2, 5.7, 5.9), 3),
    outline(rectangle(5.7, 5.2, 6.6, 5.9), 3),
  ],
});
add('Object', 'Lost armchair', 8, { ...furniture('', [1, 5, 1.8, 5.8]).details, missingPart: true });
add('Lamp', 'Ceiling lamp', 8, {
  layer: 2,
  box: box([5.1, 1.5, 5.7, 2.1], 2.2, 2.6),
  primitives: [
    circle(at(5.4, 1.8), 0.25, 3),
    line(at(5.15, 1.8), at(5.65, 1.8), 3),
    line(at(5.4, 1.55), at(5.4, 2.05), 3),
  ],
});

// Rooms. Only the bathroom has a stamp drawn by Archicad.

for (const { name, number, outline: ring, stamp } of ROOMS) {
  const category = guid(6, name === 'Bathroom' ? 2 : 1);
  add('Zone', `Zone ${number}`, 5, {
    zone: { name, number, category, outline: ring, holes: [], stamp, stampAngle: 0 },
    ...(name === 'Bathroom'
      ? {
          primitives: [
            { k: 'poly', rings: [ring], pen: 1, contour: false, solid: { pen: 1, rgb: [0.87, 0.94, 0.96] } },
            letters(stamp, `${number}\n${name}`, 2),
          ],
        }
      : {}),
  });
}

// Drawings and notes

const notes = { layer: 3 };
add('Hatch', 'Lawn', 4, {
  hatch: {
    outline: [at(-2.5, -4.5), at(-0.5, -4.5), at(-0.5, 6), at(-2.5, 6)],
    holes: [rectangle(-2, 0, -1, 1)],
    arcs: [{ b: 2, e: 3, angle: Math.PI }],
    fill: SLANTED,
    foreground: 5,
    background: 0,
    contour: 5,
  },
});
add('Hatch', 'Shade 20', 4, {
  hatch: {
    outline: rectangle(12.2, 0, 15, 2.4),
    holes: [],
    fill: guid(1, 1),
    foreground: 3,
    background: 0,
    contour: 3,
  },
});
add('Line', 'Boundary', 9, { line: { begin: at(-3, 10.6), end: at(16, 10.6), pen: 4, lineType: DASHED } });
add('Arc', 'Turning arc', 9, {
  arc: {
    origin: at(14, 6.8),
    radius: 1,
    ratio: 1,
    angle: 0,
    // The arc passes angle 0.
    begAngle: 1.5 * Math.PI,
    endAngle: 0.5 * Math.PI,
    reflected: false,
    pen: 6,
  },
});
add('Circle', 'Tree', 9, {
  arc: {
    origin: at(-1.5, -2.5),
    radius: 0.8,
    ratio: 1.25,
    angle: 0.5,
    begAngle: 0,
    endAngle: 2 * Math.PI,
    reflected: false,
    whole: true,
    pen: 5,
  },
});
add('PolyLine', 'Garden path', 9, {
  polyline: {
    points: [at(13, 4.3), at(14, 4.3), at(15, 5.3), at(15, 10)],
    arcs: [{ b: 1, e: 2, angle: Math.PI / 2 }],
    pen: 5,
  },
});
const hose = [at(8, 8.6), at(8.8, 9.2), at(9.6, 8.8), at(10.6, 9.4)];
add('Spline', 'Garden hose', 9, {
  spline: { points: hose, closed: false, pen: 6 },
  primitives: [{ k: 'pline', pts: hose, pen: 6 }],
});
add('Text', 'Title', 9, {
  ...notes,
  text: { position: at(7.5, -1.2), angle: 0, height: 3.5, text: 'Ground floor\nscale 1:100', pen: 1 },
  box: box([7.5, -2.2, 11, -1.2], 0, 0),
});
add('Text', 'Garden note', 9, {
  ...notes,
  text: { position: at(9, 9.8), angle: 0.1, height: 2, text: 'Lawn', pen: 5 },
  primitives: [letters(at(3, 9.4), 'Lawn\nand orchard', 2, 'BottomLeft', 0.1)],
});
add('Label', 'Lintel note', 10, {
  ...notes,
  label: { text: 'Lintel above', position: at(12.3, 2.7), pen: 4 },
});
add('Hotspot', 'Survey point', 9, {
  hotspot: { position: at(0, 0) },
  primitives: [{ k: 'point', at: at(0, 0), pen: 1 }, circle(at(0, 0), 0.05)],
  box: box([-0.05, -0.05, 0.05, 0.05], 0, 0),
});

/** Returns a horizontal chain of dimensions. */
function measured(y: number, stops: readonly number[]): PlanPrimitive[] {
  const first = stops[0] ?? 0;
  const last = stops.at(-1) ?? 0;
  return [
    line(at(first - 0.15, y), at(last + 0.15, y)),
    ...stops.flatMap((x) => [
      line(at(x, y - 0.15), at(x, y + 0.15)),
      line(at(x - 0.1, y - 0.1), at(x + 0.1, y + 0.1), 2),
    ]),
    ...stops.slice(1).map((x, index) => {
      const before = stops[index] ?? x;
      return letters(at((x + before) / 2, y + 0.05), (x - before).toFixed(2), 1.8, 'Bottom');
    }),
  ];
}
add('Dimension', 'Measures', 10, { ...notes, primitives: measured(-4.2, [0, 2, 5, 8.5, 10.1, 12]) });
add('Dimension', 'Overall measure', 10, { ...notes, primitives: measured(-4.7, [0, 12]) });
add('LevelDimension', 'Floor level', 10, {
  ...notes,
  primitives: [
    line(at(5.9, 3), at(6.1, 3.2)),
    line(at(6.1, 3.2), at(5.7, 3.2)),
    line(at(5.7, 3.2), at(5.9, 3)),
    letters(at(5.9, 3.25), '±0.00', 1.8, 'Bottom'),
  ],
});
add('Line', 'Draft', 9, { layer: HIDDEN_LAYER, line: { begin: at(-3, -5), end: at(16, 11), pen: 4 } });

// The attic has only a floor. With the outer walls below, it tests the plan of another story.
add('Slab', 'Attic floor', 3, {
  story: 1,
  slab: { outline: rectangle(0, 0, 12, 8), holes: [flight], level: 3, thickness: 0.3 },
});

/** A plan with every type of element that Archicad draws. The ids of the elements are their names. */
export const archicadHouse: PlanDocument = {
  ...ATTRIBUTES,
  version: 1,
  source: '/projects/House.pln',
  projectName: 'House',
  createdAt: '2026-01-01T08:00:00.000Z',
  app: 'archicad',
  stories: [
    { index: 0, name: 'Ground floor', level: 0, height: 3, viewScale: 100 },
    { index: 1, name: 'Attic', level: 3, height: 2.8, viewScale: 100 },
  ],
  activeStory: 0,
  elements,
  undrawnTypes: {},
  warnings: [],
};
