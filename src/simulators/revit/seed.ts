import { arcSteps, withArcs } from '../geometry/curves';
import { dot, middle, minus, type Point, plus, point, polar, type Ring, unit } from '../geometry/points';
import { house } from '../house/house';
import type { DimensionPoint, House, HousePart, Opening, Roof, Wall, WallBuild } from '../house/records';
import { type Content, Document } from './Document';
import type { CategoryId, Element, Shape } from './elements';
import { loadTagTypes } from './operations/tags';

/** Type name and width in metres for each kind of wall. */
const walls: Readonly<Record<WallBuild, { readonly type: string; readonly width: number }>> = {
  outer: { type: 'Exterior - Brick 365', width: 0.365 },
  bearing: { type: 'Interior - Brick 175', width: 0.175 },
  light: { type: 'Interior - Partition 115', width: 0.115 },
};

const objectCategories: Readonly<Record<string, CategoryId>> = {
  Toilet: 'OST_PlumbingFixtures',
  Basin: 'OST_PlumbingFixtures',
  Shower: 'OST_PlumbingFixtures',
  Bathtub: 'OST_PlumbingFixtures',
  'Kitchen Sink': 'OST_PlumbingFixtures',
  'Pendant Lamp': 'OST_LightingFixtures',
  Tree: 'OST_Planting',
};

const mm = (length: number): string => String(Math.round(length * 1000));

type Made = Pick<Element, 'category' | 'shape'> &
  Partial<Pick<Element, 'type' | 'values' | 'name' | 'host'>> & {
    /** Whether the element is an annotation on the plan instead of part of the model. */
    readonly isDrafted?: boolean;
  };

function wallShape(
  { a, b, angle = 0 }: Pick<Wall, 'a' | 'b' | 'angle'>,
  faces: { readonly left: number; readonly right: number; readonly flipped: boolean },
  height: number,
): Extract<Shape, { kind: 'wall' }> {
  return { kind: 'wall', a, b, angle, ...faces, bottom: 0, height };
}

/** Returns a project that contains the house or another building. */
export function seedDocument(path: string, title: string, serial: number, building: House = house): Document {
  const document = new Document(path, title, serial);
  document.change('Open', 'revit', () => fill(document, building));
  return begun(document);
}

/** Returns a project with the contents that were saved. */
export function reopened(path: string, title: string, serial: number, content: Content): Document {
  const document = new Document(path, title, serial);
  document.fill(content);
  return begun(document);
}

function begun(document: Document): Document {
  document.activeView = document.views().find(({ level }) => level !== null)?.id ?? null;
  document.forgetHistory();
  return document;
}

function fill(document: Document, building: House): void {
  const sheet = document.add({
    category: 'OST_Sheets',
    name: 'Floor Plans',
    shape: { kind: 'view', type: 'DrawingSheet', scale: 1, isTemplate: false, number: 'A101' },
  });
  const levels = building.stories.map(({ name, level }) =>
    document.add({ category: 'OST_Levels', name, shape: { kind: 'level', elevation: level } }),
  );
  const view = (
    name: string,
    type: Extract<Shape, { kind: 'view' }>['type'],
    level: Element | undefined,
    more: { readonly isTemplate?: boolean; readonly sheet?: number; readonly scale?: number } = {},
  ) =>
    document.add({
      category: 'OST_Views',
      name,
      level: level?.id ?? null,
      shape: { kind: 'view', type, scale: 100, isTemplate: false, ...more },
    });
  const [ground, ...upper] = levels;
  const plans = levels.map((level) =>
    view(level.name, 'FloorPlan', level, level === ground ? { sheet: sheet.id } : {}),
  );
  // The roof level has no ceiling plan.
  for (const level of [ground, ...upper.slice(0, -1)]) {
    if (level) view(`${level.name} Ceiling`, 'CeilingPlan', level);
  }
  const notes = view('Furniture Layout', 'FloorPlan', ground, { scale: 50 });
  view('Section A', 'Section', undefined);
  view('{3D}', 'ThreeD', undefined);
  view('Architectural Plan', 'FloorPlan', undefined, { isTemplate: true });

  const byNumber = new Map<string, Element>();
  for (const part of building.parts) {
    const made = partOf(document, building, part, byNumber);
    if (!made) continue;
    const { isDrafted = false, values, ...element } = made;
    const placed = document.add({
      ...element,
      level: levels[part.story]?.id ?? null,
      view: isDrafted ? (plans[part.story]?.id ?? null) : null,
      values: { ALL_MODEL_MARK: part.id, ...values },
    });
    byNumber.set(`${part.kind} ${part.id}`, placed);
  }
  for (const type of unusedTypes) document.typeFor(type);
  loadTagTypes(document);
  if (building !== house || !ground) return;
  services(document, ground.id);
  const entrance = byNumber.get('door D-01');
  const drafted = { level: ground.id, view: notes.id };
  document.add({
    category: 'OST_TextNotes',
    ...drafted,
    type: textType(document, 2),
    shape: { kind: 'text', at: point(8.4, 5.2), text: 'Furniture by the client', mm: 2 },
  });
  if (entrance) {
    document.add({
      category: 'OST_DoorTags',
      ...drafted,
      view: plans[0]?.id ?? null,
      host: entrance.id,
      shape: { kind: 'tag', at: point(5.9, 9), hasLeader: true },
    });
  }
  equipment(document, ground.id);
}

/** Types that no element of the house uses. */
const unusedTypes = [
  { category: 'OST_Ceilings', family: 'Compound Ceiling', name: 'Plasterboard 50' },
  { category: 'OST_Roofs', family: 'Basic Roof', name: 'Warm Roof 300' },
  { category: 'OST_DetailComponents', family: 'Filled Region', name: 'Diagonal Crosshatch' },
  { category: 'OST_Dimensions', family: 'Linear Dimension Style', name: 'Diagonal - 2 mm Arial' },
  { category: 'OST_SpotElevations', family: 'Spot Elevations', name: 'Target (Relative)' },
] as const;

const textType = (document: Document, height: number): number =>
  document.typeFor({ category: 'OST_TextNotes', family: 'Text', name: `${height} mm Arial` }).id;

/**
 * Adds the duct that ventilates the bath, because the description of the house contains no building services.
 */
function services(document: Document, level: number): void {
  document.typeFor({
    category: 'OST_DuctCurves',
    family: 'Rectangular Duct',
    name: 'Mitered Elbows',
    dims: { width_m: 0.4, height_m: 0.25 },
  });
  const type = document.typeFor({
    category: 'OST_DuctCurves',
    family: 'Round Duct',
    name: 'Taps',
    dims: { diameter_m: 0.16 },
  }).id;
  const corners = [
    { x: 2.9, y: 5.8, z: 2.45 },
    { x: 2.9, y: 7.6, z: 2.45 },
    { x: 2.9, y: 7.6, z: 5.4 },
  ];
  let last: Element | null = null;
  for (const [index, b] of corners.entries()) {
    const a = corners[index - 1];
    if (!a) continue;
    const size = { width: 0.16, height: 0.16, isRound: true };
    const shape = { kind: 'run', a, b, ...size, system: 'Exhaust Air' } as const;
    const joins = last ? [{ own: 0, to: last.id, connector: 1 }] : [];
    last = document.add({ category: 'OST_DuctCurves', type, level, shape, joins });
  }
}

/**
 * Adds an air handling unit, to which new ducts and pipes can be connected, and types for pipes, cable trays
 * and conduits.
 */
function equipment(document: Document, level: number): void {
  const types = [
    ['OST_PipeCurves', 'Pipe Types', 'Standard', { diameter_m: 0.05 }],
    ['OST_CableTray', 'Cable Tray with Fittings', 'Channel', { width_m: 0.3, height_m: 0.1 }],
    ['OST_Conduit', 'Conduit with Fittings', 'Rigid Steel', { diameter_m: 0.025 }],
  ] as const;
  for (const [category, family, name, dims] of types) document.typeFor({ category, family, name, dims });
  const size = { x: 0.9, y: 0.6, z: 0.5 };
  const category = 'OST_MechanicalEquipment';
  const dims = { width_m: size.x, depth_m: size.y, height_m: size.z };
  document.add({
    category,
    type: document.typeFor({ category, family: 'Air Handling Unit', name: '900 m³/h', dims }).id,
    level,
    values: { ALL_MODEL_MARK: 'AHU-01' },
    shape: { kind: 'object', at: point(1.65, 6.6), angle: 0, size, bottom: 1.95 },
  });
}

/**
 * Returns the element for a part of the house, or null for parts that this simulator doesn't support, such as
 * section marks.
 */
function partOf(
  document: Document,
  building: House,
  part: HousePart,
  placed: ReadonlyMap<string, Element>,
): Made | null {
  const type = (
    category: CategoryId,
    family: string,
    name: string,
    dims: Readonly<Record<string, number>> = {},
    placement: string | null = null,
  ) => ({ category, type: document.typeFor({ category, family, name, dims, placement }).id });

  switch (part.kind) {
    case 'wall': {
      const { type: name, width } = walls[part.build];
      const isOuter = part.build === 'outer';
      const flipped = part.isFlipped === true;
      const left = isOuter ? (flipped ? width : 0) : width / 2;
      return {
        ...type('OST_Walls', 'Basic Wall', name, { width_m: width }),
        shape: wallShape(part, { left, right: width - left, flipped }, part.height),
      };
    }
    case 'door':
    case 'window':
      return opening(part, placed.get(`wall ${part.wall}`), type);
    case 'slab':
      return {
        ...type(
          'OST_Floors',
          'Floor',
          `${part.floor === 'deck' ? 'Deck' : 'Concrete'} ${mm(part.thickness)}`,
        ),
        shape: {
          kind: 'plate',
          outline: withArcs(part.outline, part.arcs ?? []),
          holes: part.holes ?? [],
          top: part.top,
          thickness: part.thickness,
        },
      };
    case 'roof':
      return {
        ...type('OST_Roofs', 'Basic Roof', 'Clay Tiles 280'),
        shape: roof(part, building.stories[part.story]?.level ?? 0),
      };
    case 'zone':
      return {
        category: 'OST_Rooms',
        name: part.name,
        values: { ROOM_NUMBER: part.id, ROOM_NAME: part.name },
        shape: {
          kind: 'room',
          at: part.stamp,
          outline: withArcs(part.outline, part.arcs ?? []),
        },
      };
    case 'column':
      return {
        ...type('OST_Columns', part.round ? 'Round Column' : 'Rectangular Column', `${mm(part.width)} mm`, {
          width_m: part.width,
        }),
        shape: { ...part, depth: part.width, angle: 0 },
      };
    case 'beam':
      return {
        ...type('OST_StructuralFraming', 'Timber', `${mm(part.width)} x ${mm(part.depth)}`),
        shape: part,
      };
    case 'stair': {
      const [from = point(0, 0), to = from] = part.line;
      const { width, risers, rise: height } = part;
      return {
        ...type('OST_Stairs', 'Assembled Stair', 'Oak', { riser_m: 0.19, tread_m: 0.25, run_width_m: 0.9 }),
        shape: { kind: 'stair', flights: [{ from, to, width, risers }], bottom: 0, height },
      };
    }
    case 'railing':
      return { ...type('OST_StairsRailing', 'Railing', 'Steel and Glass'), shape: part };
    case 'object':
    case 'lamp': {
      const { x, y, z } = part.size;
      const category = objectCategories[part.part] ?? 'OST_Furniture';
      return {
        ...type(category, part.part, `${mm(x)} x ${mm(y)}`, { width_m: x, depth_m: y, height_m: z }),
        shape: { kind: 'object', at: part.at, angle: part.angle, size: part.size, bottom: part.bottom ?? 0 },
      };
    }
    case 'grid':
      return { ...type('OST_Grids', 'Grid', 'Bubble'), name: part.name, shape: part };
    case 'text':
      return part.isNote
        ? null
        : { category: 'OST_TextNotes', type: textType(document, part.mm), shape: part, isDrafted: true };
    case 'label': {
      const text = { kind: 'text', at: part.to, text: part.text, mm: 2, leader: part.from } as const;
      return { category: 'OST_TextNotes', type: textType(document, 2), shape: text, isDrafted: true };
    }
    case 'level':
      return { category: 'OST_SpotElevations', shape: { ...part, kind: 'spot' }, isDrafted: true };
    case 'fill':
      return {
        ...type('OST_DetailComponents', 'Filled Region', part.fill),
        shape: { kind: 'region', outline: part.outline },
        isDrafted: true,
      };
    case 'dimension': {
      const points = part.points.map((at) => measured(building, at));
      return { category: 'OST_Dimensions', shape: { ...part, points }, isDrafted: true };
    }
    case 'line':
    case 'polyline':
    case 'arc':
    case 'circle':
    case 'spline':
      return { category: 'OST_Lines', shape: { kind: 'lines', points: lineOf(part) }, isDrafted: true };
    default:
      return null;
  }
}

function opening(
  part: Opening,
  wall: Element | undefined,
  type: (
    ...of: readonly [CategoryId, string, string, Readonly<Record<string, number>>, string]
  ) => Pick<Made, 'category' | 'type'>,
): Made | null {
  if (!wall) return null;
  const { along, width, height, sill, mirrored = false, toRight = false } = part;
  const dims = { width_m: width, height_m: height, ...(part.kind === 'window' && { sill_m: sill }) };
  const category = part.kind === 'door' ? 'OST_Doors' : 'OST_Windows';
  return {
    ...type(category, part.part, `${mm(width)} x ${mm(height)}`, dims, 'OneLevelBasedHosted'),
    host: wall.id,
    shape: {
      kind: 'opening',
      along,
      width,
      height,
      sill,
      handFlipped: mirrored,
      facingFlipped: toRight,
    },
  };
}

/** Returns the plane of a roof, which rises from its first edge, the eaves. */
function roof({ outline, eaves, pitch, thickness }: Roof, level: number): Shape {
  const [a = point(0, 0), b = a] = outline;
  const way = unit(minus(b, a));
  const up = { x: -way.y, y: way.x };
  const corners = outline.map((at) => ({
    ...at,
    z: level + eaves + thickness + Math.abs(dot(minus(at, a), up)) * Math.tan(pitch),
  }));
  return { kind: 'roof', corners, thickness };
}

function measured(building: House, at: DimensionPoint): Point {
  if (!('wall' in at)) return at;
  const wall = building.parts.find((part): part is Wall => part.kind === 'wall' && part.id === at.wall);
  return wall?.[at.end] ?? point(0, 0);
}

function lineOf(
  part: Extract<HousePart, { readonly kind: 'line' | 'polyline' | 'arc' | 'circle' | 'spline' }>,
): Ring {
  switch (part.kind) {
    case 'line':
      return [part.a, part.b];
    case 'polyline':
      return withArcs(part.points, part.arcs ?? [], false);
    case 'spline':
      return smooth(part.points);
    case 'arc': {
      const a = polar(part.center, part.radius, part.from);
      const b = polar(part.center, part.radius, part.to);
      return [a, ...arcSteps({ a, b, angle: part.to - part.from })];
    }
    case 'circle':
      return Array.from({ length: 33 }, (_, step) => polar(part.center, part.radius, (step * Math.PI) / 16));
  }
}

/** Returns a rounded line by cutting off each corner twice. At the scale of a plan, it looks like a curve. */
function smooth(line: Ring): Ring {
  const once = (points: Ring): Ring => {
    const cut = points.flatMap((a, index) => {
      const b = points[index + 1];
      return b ? [plus(middle(a, b), minus(a, b), 0.25), plus(middle(a, b), minus(b, a), 0.25)] : [];
    });
    return [...points.slice(0, 1), ...cut, ...points.slice(-1)];
  };
  return once(once(line));
}
