import { distance } from '../../geometry/points';
import { type Archicad, REFUSED, Refusal } from '../Archicad';
import { applySettings, settledHeader } from '../details';
import { type Element, FLOOR_PLAN, type Project } from '../Project';
import { anchorOf } from '../shape/dimensions';
import { roomAround } from '../shape/room';
import { bodyOf } from '../shape/shapes';
import { wallBody } from '../shape/walls';
import { drawIndexOf, toolDefaults } from '../toolDefaults';
import {
  type Fields,
  guidOf,
  itemsOf,
  newGuid,
  numberOf,
  pointOf,
  recordOf,
  recordsOf,
  reference,
  ringOf,
  textOf,
} from '../values';
import { type Command, type Commands, each, required } from './command';
import { favoriteDetails } from './favorites';

/** Creation commands whose name or list isn't the regular plural of the element type. */
const irregularCommands: Readonly<Record<string, readonly [type: string, list: string]>> = {
  CreateLineElements: ['Line', 'linesData'],
  CreatePolylines: ['PolyLine', 'polylinesData'],
  CreateHatches: ['Hatch', 'hatchesData'],
  CreateGridElements: ['GridElement', 'gridElements'],
  CreateMeshes: ['Mesh', 'meshesData'],
  PlaceOpenings: ['Opening', 'openingsData'],
  CreateWorksheetMarkers: ['Worksheet', 'worksheetMarkersData'],
  CreateAssociativeDimensions: ['Dimension', 'dimensionsData'],
};

const plurals = [
  'Wall',
  'Column',
  'Beam',
  'Slab',
  'Roof',
  'Zone',
  'Door',
  'Window',
  'Object',
  'Lamp',
  'Arc',
  'Circle',
  'Spline',
  'Text',
  'Hotspot',
  'Stair',
  'Railing',
  'CurtainWall',
  'Shell',
  'Morph',
  'Skylight',
  'LevelDimension',
  'RadialDimension',
  'AngleDimension',
  'Label',
];

const hosts: Readonly<Record<string, readonly string[]>> = {
  Door: ['Wall'],
  Window: ['Wall'],
  Skylight: ['Roof', 'Shell'],
  Opening: ['Wall', 'Slab', 'Roof', 'Shell', 'Beam', 'Column', 'Mesh'],
};

/** Types that can also be placed outside the floor plan. All others are part of the building model. */
const drafting = new Set([
  'Line',
  'Arc',
  'Circle',
  'PolyLine',
  'Spline',
  'Hatch',
  'Text',
  'Hotspot',
  'Label',
  'Dimension',
]);

export function create(archicad: Archicad, type: string, item: Fields): Element {
  const { project } = archicad;
  const { database } = project.window;
  const isPlan = database === FLOOR_PLAN.guid;
  if (!isPlan && !drafting.has(type) && !type.endsWith('Dimension')) {
    throw new Refusal(REFUSED, `A ${type} can be placed on the floor plan only`);
  }
  const favorite = textOf(item.favoriteName);
  const defaults = { ...toolDefaults(type), ...(favorite && favoriteDetails(project, favorite, type)) };
  const blank = {
    guid: newGuid(),
    type,
    id: '',
    floorIndex: isPlan ? project.activeStory : 0,
    layerIndex: defaults.layerIndex,
    drawIndex: drawIndexOf(type),
    database,
    details: defaults.details,
  };
  const placed = settledHeader(project, blank, item);
  // For new slabs, roofs and meshes, `level` is the height above project zero.
  const { level, ...rest } = item;
  const isAbsolute = level !== undefined && (type === 'Slab' || type === 'Roof' || type === 'Mesh');
  const given = isAbsolute ? { ...rest, zCoordinate: level } : item;
  const details = checked(project, placed, applySettings(project, placed, shaped(project, placed, given)));
  return project.put({ ...placed, details });
}

/** Converts parameters that only creation commands have into the fields of a stored element. */
function shaped(
  project: Project,
  { type, floorIndex }: Pick<Element, 'type' | 'floorIndex'>,
  item: Fields,
): Fields {
  if (type === 'Zone') {
    const { geometry, ...rest } = item;
    const given = recordOf(geometry);
    const at = pointOf(given.referencePosition);
    if (!at) return { ...rest, polygonArcs: [], holes: [], ...given };
    const walls = [...project.elements.values()]
      .filter((wall) => wall.type === 'Wall' && wall.floorIndex === floorIndex)
      .flatMap((wall) => {
        const body = bodyOf(project, wall);
        return body ? [body.outline] : [];
      });
    const polygonOutline = required(roomAround(at, walls), 'geometry: a closed room');
    return { ...rest, polygonArcs: [], holes: [], polygonOutline };
  }
  if (type === 'Morph') {
    const base = recordOf(item.basePoint);
    const size = recordOf(item.size);
    return { ...item, basePoint: undefined, size: undefined, ...boxBody(base, size) };
  }
  if (type === 'Railing' || type === 'CurtainWall') {
    return { ...item, coordinates: undefined, referenceLine: item.coordinates };
  }
  if (type === 'GridElement') {
    const name = recordsOf(item.parameters).find((parameter) => parameter.name === 'AC_MarkerText_1')?.value;
    return { ...item, marker: textOf(name, '?') };
  }
  if (type === 'Worksheet') {
    const { name, referenceId, markerPosition } = item;
    return { ...item, detailName: name, detailIdStr: referenceId, basePoint: markerPosition };
  }
  return item;
}

/** Returns a box with six faces. Faces refer to its corners by number, from 1 to 8. */
function boxBody(base: Fields, size: Fields): Fields {
  const x = numberOf(size.x, 1);
  const y = numberOf(size.y, 1);
  const z = numberOf(size.z, 1);
  const corners = [0, z].flatMap((height) => [
    { x: 0, y: 0, z: height },
    { x, y: 0, z: height },
    { x, y, z: height },
    { x: 0, y, z: height },
  ]);
  const faces = [
    [4, 3, 2, 1],
    [5, 6, 7, 8],
    [1, 2, 6, 5],
    [2, 3, 7, 6],
    [3, 4, 8, 7],
    [4, 1, 5, 8],
  ];
  return { origin: base, body: { vertices: corners, polygons: faces.map((vertexIds) => ({ vertexIds })) } };
}

/** Fields that define the position of an element. Each element has at least one of them. */
const positionFields = [
  'begCoordinate',
  'origin',
  'position',
  'coordinates',
  'polygonOutline',
  'referenceLine',
  'baseLinePoints',
  'basePoint',
  'ownerElementId',
  'witnessPoints',
  'pointOnArc',
  'arcPoint',
];

/**
 * Rejects what Archicad would reject, for example elements without a position, doors outside a wall, and
 * walls without length.
 */
function checked(project: Project, { type }: Pick<Element, 'type'>, details: Fields): Fields {
  if (!positionFields.some((name) => details[name]))
    throw new Refusal(REFUSED, `The ${type} has no position`);
  const hostTypes = hosts[type];
  if (hostTypes) {
    const host = project.elements.get(guidOf(details.ownerElementId) ?? '');
    if (!host || !hostTypes.includes(host.type))
      throw new Refusal(REFUSED, `The ${type} has nothing to sit in`);
    const offset = numberOf(details.centerOffset);
    const wall = type === 'Door' || type === 'Window' ? wallBody(host) : null;
    if (wall && wall.course.angle === 0 && offset > distance(wall.course.a, wall.course.b)) {
      throw new Refusal(REFUSED, `The ${type} lies beyond its wall`);
    }
  }
  const from = pointOf(details.begCoordinate);
  const to = pointOf(details.endCoordinate);
  if (from && to && distance(from, to) < 1e-6 && type !== 'Label')
    throw new Refusal(REFUSED, `The ${type} has no length`);
  const outline = details.polygonOutline;
  if (outline !== undefined && ringOf(outline).length < 3)
    throw new Refusal(REFUSED, `The ${type} needs three corners`);
  if (type === 'Dimension') checkWitnesses(project, details);
  return details;
}

function checkWitnesses(project: Project, details: Fields): void {
  const witnesses = recordsOf(details.witnessPoints);
  if (witnesses.length < 2) throw new Refusal(REFUSED, 'A dimension needs two points');
  for (const witness of witnesses) {
    const base = project.elements.get(guidOf(witness.baseElementId) ?? '');
    if (base ? !anchorOf(base, witness) : !pointOf(witness.coordinate)) {
      throw new Refusal(REFUSED, 'The dimension has a point that is not there');
    }
  }
}

const creator =
  (type: string, list: string): Command =>
  (archicad, parameters) => ({
    elements: each(required(parameters[list], list), (item) => reference(create(archicad, type, item).guid)),
  });

const dimensionItem = ({ referencePoint, witnessPoints, ...item }: Fields): Fields => ({
  ...item,
  dimensionLinePosition: referencePoint,
  witnessPoints: recordsOf(witnessPoints).map(({ elementId, ...witness }) =>
    elementId === undefined ? witness : { ...witness, baseElementId: elementId },
  ),
});

const lowerFirst = (type: string): string => `${type[0]?.toLowerCase()}${type.slice(1)}`;

export const creation: Commands = {
  ...Object.fromEntries(plurals.map((type) => [`Create${type}s`, creator(type, `${lowerFirst(type)}sData`)])),
  ...Object.fromEntries(
    Object.entries(irregularCommands).map(([name, [type, list]]) => [name, creator(type, list)]),
  ),
  CreateAssociativeDimensions: (archicad, { dimensionsData }) => ({
    elements: each(required(dimensionsData, 'dimensionsData'), (item) =>
      reference(create(archicad, 'Dimension', dimensionItem(item)).guid),
    ),
  }),
  GetElementDefaults: (_archicad, { elementTypes }) => ({
    defaults: itemsOf(elementTypes).map((type) => {
      const { layerIndex, details } = toolDefaults(textOf(type));
      return Object.keys(details).length > 0
        ? { layerIndex, details }
        : { error: { code: REFUSED, message: `The ${textOf(type)} tool has no settings` } };
    }),
  }),
};
