import { randomUUID } from 'node:crypto';
import type { RhinoPoint } from '../../../shared/cad/rhino/document';
import { recordOf, textOf, textsOf } from '../../frame/values';
import { point, polar } from '../../geometry/points';
import {
  cross,
  dot,
  identity,
  length,
  type Matrix,
  minus,
  moved,
  placing,
  translation,
  unit,
} from '../matrix';
import { type Shape, transformed } from '../shapes';
import { plainAttributes, type State, type Thing } from '../state';
import {
  type Done,
  type Fields,
  layerIn,
  type Operation,
  pointOf,
  positiveOf,
  refuse,
  thingsIn,
  withoutThings,
  withThings,
} from './operation';

const ROUND = 64;

function pointsOf(fields: Fields): readonly RhinoPoint[] {
  const { points } = fields;
  const all = Array.isArray(points) ? points.map((_, index) => pointOf({ ...points }, String(index))) : [];
  return all.length > 1 ? all : refuse('"points" must hold two points or more');
}

/** Returns the matrix that places a shape on the construction plane in which the user drew it. */
function onPlane(fields: Fields, center: RhinoPoint): Matrix {
  const plane = recordOf(fields.plane);
  const x = unit(pointOf(plane, 'x'));
  const y = unit(pointOf(plane, 'y'));
  return placing(center, x, y, cross(x, y));
}

const circle = (radius: number): readonly RhinoPoint[] =>
  Array.from({ length: ROUND + 1 }, (_, step) => {
    const { x, y } = polar(point(0, 0), radius, (step * 2 * Math.PI) / ROUND);
    return [x, y, 0];
  });

function arc(start: RhinoPoint, through: RhinoPoint, end: RhinoPoint): Shape {
  const a = minus(through, start);
  const b = minus(end, start);
  const normal = cross(a, b);
  const size = dot(normal, normal);
  if (size < 1e-12) return refuse('The points lie on a line');
  const to = (share: number, way: RhinoPoint): RhinoPoint => [way[0] * share, way[1] * share, way[2] * share];
  const first = to(dot(b, b) / (2 * size), cross(normal, a));
  const second = to(-dot(a, a) / (2 * size), cross(normal, b));
  const offset: RhinoPoint = [first[0] + second[0], first[1] + second[1], first[2] + second[2]];
  const center: RhinoPoint = [start[0] + offset[0], start[1] + offset[1], start[2] + offset[2]];
  const x = unit(minus(start, center));
  const y = cross(unit(normal), x);
  const toEnd = minus(end, center);
  const angle = (Math.atan2(dot(toEnd, y), dot(toEnd, x)) + 2 * Math.PI) % (2 * Math.PI);
  const radius = length(offset);
  const points = Array.from({ length: ROUND + 1 }, (_, step): RhinoPoint => {
    const { x: along, y: up } = polar(point(0, 0), radius, (angle * step) / ROUND);
    return [along, up, 0];
  });
  return { kind: 'curve', points, center: [0, 0, 0], matrix: placing(center, x, y, unit(normal)) };
}

function extruded(state: State, fields: Fields): Shape {
  const { shape } = state.objects.get(textOf(fields.curve)) ?? refuse('There is no such curve', 'not_found');
  if (shape.kind !== 'curve') return refuse('Only curves can be extruded');
  const points = shape.points.map((at) => moved(shape.matrix, at));
  const a = points[0];
  const b = points[1];
  const c = points[Math.floor(points.length / 2) + 1];
  const vector = pointOf(fields, 'vector');
  if (!a || !b || !c || length(minus(points.at(-1) ?? b, a)) > 1e-6) {
    return refuse('Only closed curves can be extruded here');
  }
  const x = unit(minus(b, a));
  const normal = unit(cross(x, minus(c, a)));
  const y = cross(normal, x);
  const outline = points.slice(0, -1).map((at) => point(dot(minus(at, a), x), dot(minus(at, a), y)));
  return { kind: 'prism', outline, holes: [], height: 1, matrix: placing(a, x, y, vector) };
}

const shapes: Readonly<Record<string, (fields: Fields, state: State) => Shape>> = {
  point: (fields) => ({ kind: 'point', matrix: translation(pointOf(fields, 'point')) }),
  line: (fields) => ({
    kind: 'curve',
    points: [pointOf(fields, 'from'), pointOf(fields, 'to')],
    matrix: identity,
  }),
  polyline: (fields) => {
    const points = pointsOf(fields);
    const closed = fields.closed === true ? [...points, ...points.slice(0, 1)] : points;
    return { kind: 'curve', points: closed, matrix: identity };
  },
  curve: (fields) => ({ kind: 'curve', points: pointsOf(fields), matrix: identity }),
  circle: (fields) => ({
    kind: 'curve',
    points: circle(positiveOf(fields, 'radius')),
    center: [0, 0, 0],
    matrix: onPlane(fields, pointOf(fields, 'center')),
  }),
  arc: (fields) => arc(pointOf(fields, 'start'), pointOf(fields, 'through'), pointOf(fields, 'end')),
  box: (fields) => {
    const min = pointOf(fields, 'min');
    const [x, y, height] = minus(pointOf(fields, 'max'), min);
    if (Math.min(x, y, height) <= 0) refuse('The box has no volume');
    const outline = [point(0, 0), point(x, 0), point(x, y), point(0, y)];
    return { kind: 'prism', outline, holes: [], height, matrix: translation(min) };
  },
  sphere: (fields) => ({
    kind: 'sphere',
    radius: positiveOf(fields, 'radius'),
    matrix: translation(pointOf(fields, 'center')),
  }),
  cylinder: (fields) => ({
    kind: 'prism',
    outline: circle(positiveOf(fields, 'radius'))
      .slice(0, -1)
      .map(([x, y]) => point(x, y)),
    holes: [],
    height: positiveOf(fields, 'height'),
    matrix: onPlane(fields, pointOf(fields, 'center')),
  }),
  cone: (fields) => ({
    kind: 'cone',
    radius: positiveOf(fields, 'radius'),
    height: positiveOf(fields, 'height'),
    matrix: onPlane(fields, pointOf(fields, 'center')),
  }),
  extrude: (fields, state) => extruded(state, fields),
};

function create(state: State, fields: Fields): Done {
  const kind = textOf(fields.kind);
  const shape = Object.hasOwn(shapes, kind) ? shapes[kind]?.(fields, state) : undefined;
  if (!shape) return refuse(`This plug-in can't make a ${kind}.`, 'unsupported');
  const thing: Thing = {
    id: randomUUID(),
    shape,
    name: '',
    layer: state.currentLayer,
    hidden: false,
    locked: false,
    groups: [],
    userText: {},
    attributes: plainAttributes,
  };
  return { state: withThings(state, [thing]), result: { created: [thing.id] } };
}

function transform(state: State, fields: Fields): Done {
  const { matrix } = fields;
  if (!Array.isArray(matrix) || matrix.length !== 16 || !matrix.every(Number.isFinite)) {
    return refuse('"matrix" must hold sixteen numbers');
  }
  const isCopy = fields.copy === true;
  const things = thingsIn(state, fields).map((thing) => {
    if (thing.locked) refuse('The object is locked.');
    return {
      ...thing,
      id: isCopy ? randomUUID() : thing.id,
      shape: transformed(thing.shape, matrix.map(Number)),
    };
  });
  return {
    state: withThings(state, things),
    result: isCopy ? { created: things.map(({ id }) => id) } : {},
  };
}

const changed =
  (change: (thing: Thing, fields: Fields, state: State) => Thing): Operation =>
  (state, fields) => ({
    state: withThings(
      state,
      thingsIn(state, fields).map((thing) => change(thing, fields, state)),
    ),
  });

/** Fields with the source of each attribute. Setting an attribute changes its source to the object itself. */
const ownSources: Readonly<Record<string, string>> = {
  color: 'color_source',
  linetype: 'linetype_source',
  plot_color: 'plot_color_source',
  plot_weight: 'plot_weight_source',
  render_material: 'material_source',
};

function withAttributes(thing: Thing, set: Fields, state: State): Thing {
  const { name, layer, linetype_name, color, ...others } = set;
  const linetype =
    typeof linetype_name === 'string'
      ? { linetype: state.linetypes.findIndex((type) => type.name === linetype_name) }
      : {};
  const own = Object.keys({ ...set, ...linetype }).flatMap((key) => {
    const source = ownSources[key];
    return source ? [[source, 'object'] as const] : [];
  });
  const attributes = {
    ...thing.attributes,
    ...others,
    ...linetype,
    ...Object.fromEntries(own),
    ...(color !== undefined && { object_color: pointOf(set, 'color') }),
  };
  return {
    ...thing,
    attributes,
    ...(typeof name === 'string' && { name }),
    ...(layer !== undefined && { layer: layerIn(state, layer).id }),
  };
}

export function withEntries(
  before: Readonly<Record<string, string>>,
  { set, remove }: Fields,
): Readonly<Record<string, string>> {
  const removed = new Set(textsOf(remove));
  const after = { ...before, ...recordOf(set) };
  return Object.fromEntries(
    Object.entries(after).flatMap(([key, value]) => (removed.has(key) ? [] : [[key, textOf(value)]])),
  );
}

export const objectOperations: Readonly<Record<string, Operation>> = {
  'rh.create': create,
  'rh.transform': transform,
  'rh.delete': (state, fields) => ({
    state: withoutThings(
      state,
      thingsIn(state, fields).map(({ id }) => id),
    ),
  }),
  'rh.visibility': changed((thing, { hidden, locked }) => ({
    ...thing,
    ...(typeof hidden === 'boolean' && { hidden }),
    ...(typeof locked === 'boolean' && { locked }),
  })),
  'rh.attributes': changed((thing, { set }, state) => withAttributes(thing, recordOf(set), state)),
  'rh.render_mesh': changed((thing, { custom }) => ({
    ...thing,
    attributes: { ...thing.attributes, custom_mesh: custom === true },
  })),
  'rh.usertext': changed((thing, fields) => ({ ...thing, userText: withEntries(thing.userText, fields) })),
  'rh.match': (state, fields) => {
    const [source] = thingsIn(state, { ids: [fields.source] });
    if (!source) return { state };
    const { material_source, render_material } = source.attributes;
    const material = { material_source, render_material };
    return changed((thing) =>
      fields.what === 'material'
        ? { ...thing, attributes: { ...thing.attributes, ...material } }
        : { ...thing, layer: source.layer, attributes: source.attributes },
    )(state, fields);
  },
  'rh.copy_to_layer': (state, fields) => {
    const layer = layerIn(state, fields.layer).id;
    const copies = thingsIn(state, fields).map((thing) => ({ ...thing, id: randomUUID(), layer }));
    return { state: withThings(state, copies), result: { created: copies.map(({ id }) => id) } };
  },
  'rh.group': (state, fields) => {
    const used = [...state.objects.values()].flatMap(({ groups }) => groups);
    const group = used.reduce((most, each) => Math.max(most, each), -1) + 1;
    return changed((thing) => ({ ...thing, groups: [...thing.groups, group] }))(state, fields);
  },
  'rh.ungroup': changed((thing) => ({ ...thing, groups: thing.groups.slice(0, -1) })),
};
