import { createHash } from 'node:crypto';
import type { RhinoColor, RhinoPoint } from '../../shared/cad/rhino/document';
import { arcSteps, withArcs } from '../geometry/curves';
import { polar, type Ring } from '../geometry/points';
import type { Solid } from '../geometry/solids';
import { bodiesOf } from '../house/bodies';
import { furnitureOf } from '../house/furniture';
import { house } from '../house/house';
import type { House, HousePart } from '../house/records';
import { surfaceNamed, surfaces } from '../house/surfaces';
import { combined, identity, type Matrix, rotation, scaling, translation } from './matrix';
import type { Shape } from './shapes';
import { type Block, emptyState, type Layer, plainAttributes, type State, type Thing } from './state';

/** Converts the metres of the house to the millimetres of the document. */
const MILLIMETRES = scaling(1000);

/**
 * Returns an id derived from a name. It is always the same, so that a document that is created twice contains
 * the same objects.
 */
export function idFor(name: string): string {
  const digits = createHash('sha1').update(name).digest('hex');
  return [0, 8, 12, 16, 20].map((from, index) => digits.slice(from, [8, 12, 16, 20, 32][index])).join('-');
}

const layerOf: Partial<Record<HousePart['kind'], keyof typeof layerColors>> = {
  wall: 'Walls',
  door: 'Openings',
  window: 'Openings',
  slab: 'Slabs',
  roof: 'Roofs',
  column: 'Structure',
  beam: 'Structure',
  stair: 'Stairs',
  railing: 'Stairs',
  object: 'Furniture',
  lamp: 'Furniture',
  zone: 'Rooms',
};
const layerColors = {
  Walls: [96, 96, 96],
  Openings: [40, 110, 170],
  Slabs: [150, 150, 140],
  Roofs: [160, 80, 60],
  Structure: [190, 140, 90],
  Stairs: [120, 90, 60],
  Furniture: [90, 130, 90],
  Rooms: [200, 60, 140],
  Drawing: [0, 0, 0],
} satisfies Readonly<Record<string, RhinoColor>>;

const colorOf = (surface: string): RhinoColor => {
  const { red, green, blue } = surfaceNamed(surface);
  return [Math.round(red * 255), Math.round(green * 255), Math.round(blue * 255)];
};

const ring3 = (ring: Ring, z: number): readonly RhinoPoint[] => ring.map(({ x, y }) => [x, y, z]);

function shapeOf(solid: Solid, matrix: Matrix): Shape {
  if (solid.kind === 'prism') {
    const { outline, holes = [], bottom, top } = solid;
    const place = combined(matrix, translation([0, 0, bottom]));
    return { kind: 'prism', outline, holes, height: top - bottom, matrix: place };
  }
  // A sloping plate has vertical sides, so it is represented by a horizontal prism with a matrix that shears
  // it.
  const { corners, thickness } = solid;
  const [a, b, c] = corners;
  if (!a || !b || !c) return { kind: 'point', matrix };
  const ux = b.x - a.x;
  const uy = b.y - a.y;
  const uz = b.z - a.z;
  const vx = c.x - a.x;
  const vy = c.y - a.y;
  const vz = c.z - a.z;
  const area = ux * vy - uy * vx;
  const alongX = (uz * vy - uy * vz) / area;
  const alongY = (ux * vz - uz * vx) / area;
  const base = a.z - thickness - alongX * a.x - alongY * a.y;
  const leaning: Matrix = [1, 0, 0, 0, 0, 1, 0, 0, alongX, alongY, 1, base, 0, 0, 0, 1];
  return { kind: 'prism', outline: corners, holes: [], height: thickness, matrix: combined(matrix, leaning) };
}

const circle = (center: { readonly x: number; readonly y: number }, radius: number): Ring =>
  Array.from({ length: 65 }, (_, step) => polar(center, radius, (step * Math.PI) / 32));

/** Returns the curve for a part of the house, or null for parts that aren't lines. */
function curveOf(part: HousePart, z: number): Omit<Extract<Shape, { kind: 'curve' }>, 'matrix'> | null {
  const curve = (points: Ring) => ({ kind: 'curve', points: ring3(points, z) }) as const;
  switch (part.kind) {
    case 'line':
    case 'grid':
      return curve([part.a, part.b]);
    case 'polyline':
      return curve(withArcs(part.points, part.arcs ?? [], false));
    case 'spline':
      return curve(part.points);
    case 'zone': {
      const outline = withArcs(part.outline, part.arcs ?? []);
      return curve([...outline, ...outline.slice(0, 1)]);
    }
    case 'circle':
      return { ...curve(circle(part.center, part.radius)), center: [part.center.x, part.center.y, z] };
    case 'arc': {
      const [a, b] = [part.from, part.to].map((angle) => polar(part.center, part.radius, angle));
      if (!a || !b) return null;
      const points = [a, ...arcSteps({ a, b, angle: part.to - part.from })];
      return { ...curve(points), center: [part.center.x, part.center.y, z] };
    }
    default:
      return null;
  }
}

let seeded: State | undefined;

/** Returns a document that contains the house or another building. */
export function seedState(building: House = house): State {
  if (building !== house) return stateOf(building);
  seeded ??= stateOf(house);
  return seeded;
}

function stateOf(building: House): State {
  const layers: Layer[] = building.stories.flatMap(({ name }) => {
    const story = {
      id: idFor(name),
      name,
      parent: null,
      color: [0, 0, 0] as const,
      visible: true,
      locked: false,
      expanded: true,
    };
    const below = Object.entries(layerColors).map(([own, color]) => ({
      ...story,
      id: idFor(`${name}::${own}`),
      name: own,
      parent: story.id,
      color,
    }));
    return [story, ...below];
  });
  const blocks = new Map<string, Block>();
  const objects = new Map<string, Thing>();
  const bodies = bodiesOf(building);
  let group = 0;

  const add = (part: HousePart, shapes: readonly Shape[], colors: readonly (RhinoColor | null)[]) => {
    const story = building.stories[part.story]?.name ?? '';
    const layer = idFor(`${story}::${layerOf[part.kind] ?? 'Drawing'}`);
    const groups = shapes.length > 1 ? [group] : [];
    if (shapes.length > 1) group += 1;
    for (const [index, shape] of shapes.entries()) {
      const id = idFor(`${part.kind} ${part.id} ${index}`);
      const color = colors[index];
      const attributes = color
        ? ({ ...plainAttributes, color_source: 'object', object_color: color } as const)
        : plainAttributes;
      const userText: Readonly<Record<string, string>> =
        part.kind === 'zone' ? { Name: part.name, Number: part.id } : {};
      objects.set(id, {
        id,
        shape,
        layer,
        groups,
        attributes,
        userText,
        hidden: false,
        locked: false,
        name: part.kind === 'grid' ? part.name : part.id,
      });
    }
  };

  for (const part of building.parts) {
    const z = building.stories[part.story]?.level ?? 0;
    if (part.kind === 'object' || part.kind === 'lamp') {
      const { x, y, z: height } = part.size;
      const name = `${part.part} ${Math.round(x * 1000)} x ${Math.round(y * 1000)}`;
      const id = idFor(name);
      const shapes = () => furnitureOf(part.part, x, y, height).map((solid) => shapeOf(solid, identity));
      if (!blocks.has(id)) blocks.set(id, { id, name, description: part.part, shapes: shapes() });
      const place = translation([part.at.x, part.at.y, z + (part.bottom ?? 0)]);
      const matrix = combined(MILLIMETRES, place, rotation(part.angle));
      add(part, [{ kind: 'instance', block: id, matrix }], [colorOf('Oak')]);
      continue;
    }
    if (part.kind === 'text') {
      const matrix = combined(MILLIMETRES, translation([part.at.x, part.at.y, z]));
      add(part, [{ kind: 'dot', text: part.text, matrix }], [null]);
      continue;
    }
    if (part.kind === 'hotspot') {
      add(
        part,
        [{ kind: 'point', matrix: combined(MILLIMETRES, translation([part.at.x, part.at.y, z])) }],
        [null],
      );
      continue;
    }
    const curve = curveOf(part, z);
    const solids = curve ? [] : bodies(part);
    const shapes = curve
      ? [{ ...curve, matrix: MILLIMETRES }]
      : solids.map((solid) => shapeOf(solid, MILLIMETRES));
    add(part, shapes, curve ? [null] : solids.map(({ surface }) => colorOf(surface)));
  }
  return {
    ...emptyState,
    objects,
    layers,
    blocks: [...blocks.values()],
    currentLayer: idFor(`${building.stories[0]?.name}::Drawing`),
    materials: Object.entries(surfaces).map(([name, { transparency }]) => ({
      id: idFor(name),
      name,
      type: 'Custom',
      color: colorOf(name),
      transparency,
    })),
    linetypes: [{ name: 'Survey', pattern: '10,2,1,2' }],
  };
}
