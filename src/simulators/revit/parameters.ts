import { Refusal } from '../frame/bridge';
import { courseLength } from '../geometry/curves';
import { distance } from '../geometry/points';
import type { Document } from './Document';
import { type Element, type ElementType, isPlaced, type Shape, type ShapeKind } from './elements';
import { mepParameters } from './mepParameters';
import { lookUp } from './operations/lookups';
import { areaOf } from './planRecords';
import { risersOf } from './stairs';

type Value = number | string | null;

/** A parameter of elements. Parameters without `write` are computed and read-only. */
export interface Parameter {
  readonly key: string;
  readonly name: string;
  readonly group: string;
  readonly storage: 'Double' | 'Integer' | 'String' | 'ElementId';
  readonly unit?: 'm' | 'm2';
  readonly isOf: (element: Element) => boolean;
  readonly read: (element: Element, document: Document) => Value;
  readonly write?: (element: Element, value: Value, document: Document) => Element;
}

const ofKind =
  (...kinds: readonly ShapeKind[]) =>
  ({ shape }: Element): boolean =>
    kinds.includes(shape.kind);

/** Returns a parameter whose value is only stored, and doesn't affect the shape of the element. */
const kept = (
  key: string,
  name: string,
  group: string,
  storage: Parameter['storage'],
  isOf: Parameter['isOf'],
  otherwise: Value = null,
): Parameter => ({
  key,
  name,
  group,
  storage,
  isOf,
  read: ({ values }) => (values[key] as Value | undefined) ?? otherwise,
  write: (element, value) => ({ ...element, values: { ...element.values, [key]: value } }),
});

/** Returns a parameter for a length that is a field of the shape. */
function length<Kind extends ShapeKind>(
  kind: Kind,
  key: string,
  name: string,
  field: keyof Extract<Shape, { readonly kind: Kind }>,
): Parameter {
  return {
    key,
    name,
    group: 'Constraints',
    storage: 'Double',
    unit: 'm',
    isOf: ofKind(kind),
    read: ({ shape }) => Number((shape as Extract<Shape, { kind: Kind }>)[field]),
    // `isOf` has checked the kind of the shape, and its field is a number.
    write: (element, value) => ({ ...element, shape: { ...element.shape, [field]: value } as Shape }),
  };
}

const named = (key: string, name: string, isOf: Parameter['isOf']): Parameter => ({
  key,
  name,
  group: 'Identity Data',
  storage: 'String',
  isOf,
  read: (element) => element.name,
  write: (element, value, document) => {
    const isTaken = [...document.elements.values()].some(
      (other) => other.id !== element.id && other.category === element.category && other.name === value,
    );
    if (isTaken) throw new Refusal(422, 'name_in_use', `The name "${value}" is already in use`);
    return { ...element, name: String(value) };
  },
});

const parameters: readonly Parameter[] = [
  kept('ALL_MODEL_MARK', 'Mark', 'Identity Data', 'String', isPlaced, ''),
  kept('ALL_MODEL_INSTANCE_COMMENTS', 'Comments', 'Identity Data', 'String', isPlaced, ''),
  kept('PHASE_CREATED', 'Phase Created', 'Phasing', 'ElementId', isPlaced, 2),
  kept('VIEW_PHASE', 'Phase', 'Phasing', 'ElementId', ofKind('view'), 2),
  kept('ELEM_PARTITION_PARAM', 'Workset', 'Identity Data', 'Integer', isPlaced, 1),
  {
    key: 'WALL_BASE_CONSTRAINT',
    name: 'Base Constraint',
    group: 'Constraints',
    storage: 'ElementId',
    isOf: ofKind('wall'),
    read: ({ level }) => level,
    write: (element, value) => ({ ...element, level: Number(value) }),
  },
  length('wall', 'WALL_BASE_OFFSET', 'Base Offset', 'bottom'),
  length('wall', 'WALL_USER_HEIGHT_PARAM', 'Unconnected Height', 'height'),
  {
    key: 'CURVE_ELEM_LENGTH',
    name: 'Length',
    group: 'Dimensions',
    storage: 'Double',
    unit: 'm',
    isOf: ofKind('wall', 'run', 'beam', 'grid'),
    read: ({ shape }) => lengthOf(shape),
  },
  length('opening', 'INSTANCE_SILL_HEIGHT_PARAM', 'Sill Height', 'sill'),
  length('object', 'INSTANCE_ELEVATION_PARAM', 'Elevation from Level', 'bottom'),
  length('column', 'FAMILY_BASE_LEVEL_OFFSET_PARAM', 'Base Offset', 'bottom'),
  ...mepParameters,
  length('level', 'LEVEL_ELEV', 'Elevation', 'elevation'),
  {
    ...length('plate', 'FLOOR_HEIGHTABOVELEVEL_PARAM', 'Height Offset From Level', 'top'),
    isOf: ({ category }) => category === 'OST_Floors',
  },
  {
    key: 'CEILING_HEIGHTABOVELEVEL_PARAM',
    name: 'Height Offset From Level',
    group: 'Constraints',
    storage: 'Double',
    unit: 'm',
    isOf: ({ category }) => category === 'OST_Ceilings',
    read: ({ shape }) => (shape.kind === 'plate' ? shape.top - shape.thickness : 0),
    write: (element, value) =>
      element.shape.kind === 'plate'
        ? { ...element, shape: { ...element.shape, top: Number(value) + element.shape.thickness } }
        : element,
  },
  {
    key: 'STAIRS_ACTUAL_NUM_RISERS',
    name: 'Actual Number of Risers',
    group: 'Dimensions',
    storage: 'Integer',
    isOf: ofKind('stair'),
    read: ({ shape }) => (shape.kind === 'stair' ? risersOf(shape) : 0),
  },
  {
    key: 'HOST_AREA_COMPUTED',
    name: 'Area',
    group: 'Dimensions',
    storage: 'Double',
    unit: 'm2',
    isOf: ofKind('plate'),
    read: ({ shape }) => (shape.kind === 'plate' ? areaOf(shape.outline) : 0),
  },
  {
    key: 'ROOM_AREA',
    name: 'Area',
    group: 'Dimensions',
    storage: 'Double',
    unit: 'm2',
    isOf: ofKind('room'),
    read: ({ shape }) => (shape.kind === 'room' ? areaOf(shape.outline) : 0),
  },
  {
    ...kept('ROOM_UPPER_LEVEL', 'Upper Limit', 'Constraints', 'ElementId', ofKind('room')),
    read: ({ values, level }) => Number(values.ROOM_UPPER_LEVEL ?? level),
  },
  { ...kept('ROOM_UPPER_OFFSET', 'Limit Offset', 'Constraints', 'Double', ofKind('room'), 2.5), unit: 'm' },
  { ...kept('ROOM_LOWER_OFFSET', 'Base Offset', 'Constraints', 'Double', ofKind('room'), 0), unit: 'm' },
  kept('ROOM_NUMBER', 'Number', 'Identity Data', 'String', ofKind('room'), ''),
  kept('ROOM_NAME', 'Name', 'Identity Data', 'String', ofKind('room'), 'Room'),
  named('DATUM_TEXT', 'Name', ofKind('level', 'grid')),
  named('VIEW_NAME', 'View Name', ofKind('view')),
];

function lengthOf(shape: Shape): number {
  if (shape.kind === 'wall') return courseLength(shape);
  if (shape.kind === 'run') {
    return Math.hypot(distance(shape.a, shape.b), shape.a.z - shape.b.z);
  }
  return shape.kind === 'beam' || shape.kind === 'grid' ? distance(shape.a, shape.b) : 0;
}

const shown = (value: Value, unit: Parameter['unit']): string => {
  if (value === null) return '';
  if (typeof value === 'string' || !unit) return String(value);
  return unit === 'm' ? `${Math.round(value * 1000)}` : `${value.toFixed(2)} m²`;
};

const lists: Readonly<Record<string, string>> = {
  PHASE_CREATED: 'phases',
  VIEW_PHASE: 'phases',
  ELEM_PARTITION_PARAM: 'worksets',
};

/** Returns the name of the element or list entry that a value refers to. */
function nameOf(document: Document, key: string, value: Value): string | undefined {
  const list = lists[key];
  if (list) return lookUp(document, list, null).find(({ id }) => id === value)?.name;
  return document.elements.get(Number(value))?.name;
}

export function parametersOf(document: Document, element: Element) {
  return Object.fromEntries(
    parameters
      .filter(({ isOf }) => isOf(element))
      .map(({ key, name, group, storage, unit = null, read, write }) => {
        const value = read(element, document);
        const pointsTo = storage === 'ElementId' || key in lists ? nameOf(document, key, value) : undefined;
        const display = pointsTo ?? shown(value, unit ?? undefined);
        return [key, { name, group, storage, unit, value, display, read_only: !write, is_type: false }];
      }),
  );
}

const typeNames: Readonly<Record<string, readonly [key: string, name: string]>> = {
  width_m: ['FAMILY_WIDTH_PARAM', 'Width'],
  height_m: ['FAMILY_HEIGHT_PARAM', 'Height'],
  depth_m: ['FAMILY_DEPTH_PARAM', 'Depth'],
  sill_m: ['WINDOW_SILL_PARAM', 'Default Sill Height'],
  diameter_m: ['RBS_CURVE_DIAMETER_PARAM', 'Diameter'],
  riser_m: ['STAIRS_ATTR_MAX_RISER_HEIGHT', 'Maximum Riser Height'],
  tread_m: ['STAIRS_ATTR_MINIMUM_TREAD_DEPTH', 'Minimum Tread Depth'],
  run_width_m: ['STAIRSTYPE_MINIMUM_RUN_WIDTH', 'Minimum Run Width'],
};

export function typeParametersOf(type: ElementType | null) {
  return Object.fromEntries(
    Object.entries(type?.dims ?? {}).map(([dim, value]) => {
      const [key, name] = typeNames[dim] ?? [dim, dim];
      const display = shown(value, 'm');
      const kind = { group: 'Dimensions', storage: 'Double', unit: 'm', read_only: false, is_type: true };
      return [key, { name, value, display, ...kind }];
    }),
  );
}

/**
 * Returns the element with a changed parameter. A value that refers to another element may be given as a
 * record with its id.
 */
export function withParameter(document: Document, element: Element, key: string, given: unknown): Element {
  const parameter = parameters.find((known) => known.key === key && known.isOf(element));
  if (!parameter) throw new Refusal(422, 'not_found', `The element has no parameter ${key}`);
  if (!parameter.write) throw new Refusal(422, 'read_only', `${parameter.name} is read-only`);
  const value =
    typeof given === 'object' && given !== null && 'id' in given ? Number(given.id) : (given as Value);
  const isNumber = parameter.storage !== 'String';
  if (isNumber ? typeof value !== 'number' || !Number.isFinite(value) : typeof value !== 'string') {
    throw new Refusal(422, 'bad_value', `${parameter.name} takes ${isNumber ? 'a number' : 'a text'}`);
  }
  return parameter.write(element, value, document);
}
