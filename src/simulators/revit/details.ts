import type { Document } from './Document';
import { categories, type Element } from './elements';
import { parametersOf, typeParametersOf } from './parameters';
import { boxOf, placeOf, pointInWall } from './shapes';

type Place = readonly [number, number, number];

export type Location =
  | { readonly kind: 'point'; readonly point: Place }
  | { readonly kind: 'line' | 'arc'; readonly a: Place; readonly b: Place };

function locationOf(document: Document, element: Element): Location | null {
  const { shape } = element;
  const base = document.elevationOf(element.level);
  switch (shape.kind) {
    case 'wall':
    case 'grid':
    case 'beam': {
      const z = shape.kind === 'wall' ? base + shape.bottom : shape.kind === 'beam' ? base + shape.top : 0;
      const kind = shape.kind === 'wall' && shape.angle !== 0 ? 'arc' : 'line';
      return { kind, a: [shape.a.x, shape.a.y, z], b: [shape.b.x, shape.b.y, z] };
    }
    case 'run':
      return {
        kind: 'line',
        a: [shape.a.x, shape.a.y, shape.a.z],
        b: [shape.b.x, shape.b.y, shape.b.z],
      };
    case 'opening': {
      const place = placeOf(document, element);
      const at = place && pointInWall(place, shape.along, 0);
      return at && { kind: 'point', point: [at.x, at.y, base + shape.sill] };
    }
    case 'fitting':
      return { kind: 'point', point: [shape.at.x, shape.at.y, shape.at.z] };
    case 'column':
    case 'object':
      return { kind: 'point', point: [shape.at.x, shape.at.y, base + shape.bottom] };
    case 'room':
    case 'text':
    case 'tag':
    case 'spot':
      return { kind: 'point', point: [shape.at.x, shape.at.y, base] };
    default:
      return null;
  }
}

/** Returns all details of an element that the API provides. Responses to changes contain the same details. */
export function detailsOf(document: Document, element: Element) {
  const { id, uniqueId, category, name, level, view, host, pinned, shape } = element;
  const type = document.typeOf(element);
  const levelElement = level === null ? undefined : document.elements.get(level);
  const parameters = parametersOf(document, element);
  return {
    id,
    unique_id: uniqueId,
    class: categories[category].class,
    category: { builtin: category, name: categories[category].name },
    family: type?.family ?? null,
    type: type && { id: type.id, name: type.name },
    name: name || (type?.name ?? ''),
    level: levelElement ? { id: levelElement.id, name: levelElement.name } : null,
    owner_view: view,
    host_id: host,
    pinned,
    parameters,
    type_parameters: typeParametersOf(type),
    location: locationOf(document, element),
    bbox: boxOf(document, element),
    ...(parameters.CURVE_ELEM_LENGTH && { summary: { length_m: parameters.CURVE_ELEM_LENGTH.value } }),
    ...(shape.kind === 'room' && { room: { enclosed: shape.outline.length > 2 } }),
    ...(shape.kind === 'run' && {
      mep: shape.isRound ? { diameter_m: shape.width } : { width_m: shape.width, height_m: shape.height },
    }),
    ...(shape.kind === 'text' && { annotation: { text: shape.text } }),
  };
}
