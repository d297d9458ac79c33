import type { PlanDocument, PlanElement, PlanPath, PlanPoint, PlanRing, Rgb } from '../../../shared/cad/plan';
import { circlePolygon } from '../../../shared/geometry/rings';
import {
  at,
  box,
  boxAround,
  OPENINGS,
  onWall,
  openingRing,
  ROOMS,
  rectangle,
  WALLS,
  wallNamed,
  wallRings,
} from './house';

const pen = (index: number, color: Rgb, weight = 0.13) => ({ index, color, weight });

type Details = Omit<Partial<PlanElement>, 'type' | 'id' | 'guid'>;

const elements: PlanElement[] = [];

/** Adds an element with a numeric id, as in Revit. */
function add(type: string, id: string, drawIndex: number, details: Details): string {
  const guid = String(300_001 + elements.length);
  elements.push({ guid, type, id, story: 0, layer: 0, drawIndex, planRep: 'below', ...details });
  return guid;
}
const guidOf = (id: string) => elements.find((element) => element.id === id)?.guid ?? null;

const line = (...points: PlanPoint[]): PlanPath => ({ points });
const loop = (points: PlanRing): PlanPath => ({ points, closed: true });
const quarter = (centre: PlanPoint, radius: number, from: number): PlanPath => ({
  points: Array.from({ length: 9 }, (_, step) => {
    const angle = from + (step * Math.PI) / 16;
    return at(centre.x + radius * Math.cos(angle), centre.y + radius * Math.sin(angle));
  }),
});

// Building

add('Slab', 'Floor 300', 1, {
  slab: { outline: rectangle(0, 0, 12, 8), holes: [], level: 0, thickness: 0.3 },
  box: box([0, 0, 12, 8], -0.3, 0),
});
add('Ceiling', 'Bathroom ceiling', 1, {
  planRep: 'overhead',
  slab: { outline: rectangle(7.06, 5.46, 11.6, 7.6), holes: [], level: 2.4, thickness: 0.05 },
});
const porch = rectangle(12, 3.1, 13.5, 5.5);
add('Roof', 'Porch roof', 1, {
  planRep: 'overhead',
  roof: { outline: porch, holes: [], level: 2.6, thickness: 0.2 },
});

for (const wall of WALLS) {
  const { name, a, b, left, right } = wall;
  const cut = wallRings(wall);
  add('Wall', name, 2, {
    planRep: 'cut',
    wall: { a, b, z: 0, width: left + right, left, right, flipped: false },
    cut,
    box: boxAround(cut.flat(), 0, 5.6),
    material: 'revit:wall',
  });
}
// The outer walls extend through both stories, but their doors don't.
const groundWalls = elements.filter(({ type }) => type === 'Wall').slice(0, 4);
elements.push(...groundWalls.map((wall) => ({ ...wall, story: 1 })));

const screen = rectangle(13, 6.5, 13.1, 10.5);
add('Wall', 'Curtain wall', 2, {
  planRep: 'cut',
  wall: {
    a: at(13.05, 6.5),
    b: at(13.05, 10.5),
    z: 0,
    width: 0.1,
    left: 0.05,
    right: 0.05,
    flipped: false,
    curtain: { gridT: [0.25, 0.5, 0.75] },
  },
  cut: [screen],
  box: boxAround(screen, 0, 2.7),
  material: 'revit:curtain',
});
const column = rectangle(3.55, 3.45, 3.85, 3.75);
add('Column', 'Column 300', 2, {
  planRep: 'cut',
  cut: [column],
  box: boxAround(column, 0, 2.7),
  material: 'revit:column',
});
add('Beam', 'Beam 240', 3, {
  planRep: 'overhead',
  beam: { begin: at(0.4, 3.6), end: at(6.94, 3.6), width: 0.24, height: 0.3, z: 2.7 },
  pens: { contour: 4 },
});

const flight = rectangle(0.6, 6.5, 3.6, 7.5);
add('Stair', 'Stair', 1, {
  planRep: 'cut',
  cut: [flight],
  box: boxAround(flight, 0, 3),
  symbol: Array.from({ length: 9 }, (_, step) => line(at(0.9 + step * 0.3, 6.5), at(0.9 + step * 0.3, 7.5))),
  revitStair: { runs: [{ path: [at(0.6, 7), at(3.6, 7)], up: true, width: 1, cutT: 0.6 }], cutZ: 1.2 },
  pens: { contour: 1 },
  material: 'revit:stair',
});
add('Railing', 'Terrace railing', 2, {
  railing: { path: [at(0.5, -0.1), at(0.5, -2.9), at(6.5, -2.9), at(6.5, -0.1)] },
  pens: { contour: 1 },
});

// Doors and windows have the plan symbols of their families.

for (const opening of OPENINGS) {
  const { name, kind, along, width, reflected, oSide } = opening;
  const wall = wallNamed(opening.wall);
  const ring = openingRing(opening);
  const from = along - width / 2;
  const to = along + width / 2;
  const middle = (wall.left - wall.right) / 2;
  const hinge = onWall(wall, from, wall.left);
  const start = Math.atan2(wall.b.y - wall.a.y, wall.b.x - wall.a.x);
  const symbol =
    kind === 'door'
      ? [line(hinge, onWall(wall, from, wall.left + width)), quarter(hinge, width, start)]
      : [loop(ring), line(onWall(wall, from, middle), onWall(wall, to, middle))];
  const [sill, head] = kind === 'door' ? [0, 2.1] : [0.9, 2.2];
  add(kind === 'door' ? 'Door' : 'Window', name, 4, {
    planRep: 'cut',
    opening: {
      kind,
      owner: guidOf(opening.wall),
      width,
      height: head - sill,
      sillHeight: sill,
      centerOffset: 0,
      reflected,
      oSide,
      refSide: false,
    },
    cut: [ring],
    box: boxAround(ring, sill, head),
    symbol,
    material: 'revit:opening',
  });
}

// Furniture and building services

const instance = (id: string, outline: PlanRing, symbol?: readonly PlanPath[]) => {
  const bounds = boxAround(outline, 0, 0.8);
  add('Object', id, 5, {
    object: {
      origin: at((bounds.xMin + bounds.xMax) / 2, (bounds.yMin + bounds.yMax) / 2),
      dimensions: { x: bounds.xMax - bounds.xMin, y: bounds.yMax - bounds.yMin, z: 0.8 },
      angle: 0,
      reflected: false,
      pen: 1,
    },
    box: bounds,
    ...(symbol ? { symbol } : {}),
  });
};
instance('Dining table', rectangle(1.4, 1.4, 3.2, 2.3));
const sofa = rectangle(4.6, 5.2, 6.8, 6.1);
instance('Sofa', sofa, [
  loop(sofa),
  loop(rectangle(4.8, 5.2, 5.7, 5.9)),
  loop(rectangle(5.7, 5.2, 6.6, 5.9)),
]);

add('Beam', 'Duct 200', 3, {
  beam: { begin: at(7.6, 7.2), end: at(11.2, 7.2), width: 0.2, height: 0.2, z: 2.6 },
  mep: { a: at(7.6, 7.2), b: at(11.2, 7.2) },
  connectors: [
    { x: 7.6, y: 7.2, z: 2.5, system: 'Supply air', shape: 'round', radius: 0.1 },
    { x: 11.2, y: 7.2, z: 2.5, system: 'Supply air', shape: 'round', radius: 0.1 },
  ],
  pens: { contour: 6 },
});
add('Beam', 'Riser 200', 3, {
  mep: { a: at(11.3, 7.2), b: at(11.3, 7.2), vertical: true },
  cut: [circlePolygon(at(11.3, 7.2), 0.1, 24)],
  pens: { contour: 6 },
});

for (const { name, number, outline, stamp } of ROOMS) {
  add('Zone', `Room ${number}`, 0, {
    zone: { name, number, category: 'revit:room', outline, holes: [], stamp, stampAngle: 0 },
  });
}
add('Zone', 'Space 03', 0, {
  hiddenInView: true,
  zone: {
    name: 'Hall air',
    number: 'S3',
    category: 'revit:space',
    outline: rectangle(7.06, 3.26, 11.6, 5.34),
    holes: [],
    stamp: at(0, 0),
    stampAngle: 0,
  },
});

// Annotations

const axis = (text: string, from: PlanPoint, to: PlanPoint) =>
  add('Grid', `Axis ${text}`, 6, {
    symbol: [line(from, to)],
    label: { text, position: from, pen: 4 },
    pens: { contour: 4 },
  });
axis('A', at(-1.5, 0), at(13.5, 0));
axis('B', at(-1.5, 8), at(13.5, 8));
axis('1', at(0, 9.5), at(0, -1.5));
axis('2', at(12, 9.5), at(12, -1.5));

add('Tag', 'Room tag', 8, {
  annotation: {
    kind: 'tag',
    point: at(8.4, 1.5),
    text: 'Bedroom\n12.4 m²',
    tagged: [guidOf('Room 02') ?? ''],
    leader: [at(8.4, 1.8), at(9.4, 2.5)],
  },
});
add('Text', 'Terrace note', 8, {
  text: { position: at(1.5, -1), angle: 0, height: 2.5, text: '', pen: 1 },
  annotation: {
    kind: 'text',
    point: at(1.5, -1),
    text: 'Terrace of larch boards on a frame that drains to the garden',
    widthMm: 36,
    leader: [at(1.4, -1.2), at(0.9, -2)],
  },
});
add('SpotElevation', 'Floor level', 8, { annotation: { kind: 'spot', point: at(5.4, 1.2), text: '+0.00' } });
add('Dimension', 'South front', 8, {
  annotation: {
    kind: 'dimension',
    dimLine: [at(0, -3.8), at(12, -3.8)],
    segments: [
      { a: at(0, -3.8), b: at(2, -3.8), point: at(1, -3.55), text: '2000' },
      { a: at(2, -3.8), b: at(5, -3.8), point: at(3.5, -3.55), text: '3000' },
      { a: at(5, -3.8), b: at(12, -3.8), point: at(8.5, -3.55), text: '7000' },
    ],
  },
});
add('FilledRegion', 'Flower bed', 6, {
  annotation: {
    kind: 'region',
    loops: [rectangle(7.5, -1.2, 11.5, -0.4)],
    solid: false,
    fillColor: [0.4, 0.6, 0.35],
  },
});
add('FilledRegion', 'Paving', 6, {
  annotation: {
    kind: 'region',
    loops: [rectangle(12.1, 3.7, 13.4, 4.9)],
    solid: true,
    fillColor: [0.88, 0.88, 0.86],
  },
});
add('RevisionCloud', 'Moved window', 7, {
  annotation: { kind: 'cloud', loops: [rectangle(8.1, 7.2, 10.3, 8.5)] },
});
add('DetailLine', 'Eaves', 7, {
  annotation: { kind: 'line', curves: [loop(rectangle(-0.6, -0.6, 12.6, 8.6))], lineStyle: 'Medium Lines' },
});

/** A plan with every type of element that Revit draws. The ids of the elements are their names. */
export const revitHouse: PlanDocument = {
  penTable: 'Revit',
  pens: [
    pen(1, [0, 0, 0]),
    pen(4, [0.45, 0.45, 0.45]),
    pen(6, [0.15, 0.35, 0.65]),
    pen(7, [0.1, 0.5, 0.3]),
    pen(8, [0.7, 0.45, 0.1]),
  ],
  fills: [{ guid: 'revit:solid', name: 'Solid', kind: 'Solid', bitPattern: 'FFFFFFFFFFFFFFFF' }],
  materials: [
    { guid: 'revit:wall', name: 'Wall', cutFill: 'revit:solid', cutFillPen: 4 },
    { guid: 'revit:column', name: 'Column', cutFill: 'revit:solid', cutFillPen: 1 },
  ],
  composites: [],
  lineTypes: [],
  profiles: [],
  surfaces: [],
  zoneCategories: [{ guid: 'revit:room', name: 'Room', code: '', color: [0.96, 0.95, 0.91] }],
  layers: [],
  version: 1,
  source: '/projects/House.rvt',
  projectName: 'House',
  createdAt: '2026-01-01T08:00:00.000Z',
  app: 'revit',
  stories: [
    { index: 0, name: 'Level 1', level: 0, height: 3, viewScale: 100, cutHeight: 1.2, revitId: 311 },
    { index: 1, name: 'Level 2', level: 3, height: 2.8, viewScale: 100, cutHeight: 1.2, revitId: 312 },
  ],
  activeStory: 0,
  elements,
  undrawnTypes: {},
  warnings: [],
};
