import { namedGuidOf } from '../../../../shared/cad/archicad/guids';
import type { CreatedType } from '../../../../shared/cad/archicad/operations';
import { fieldsOf, itemsOf, numberOr, recordsOf, textOr } from '../../../../shared/read';
import { writablePolygon } from './elementTypes';
import { keptStyle } from './modification';

type Fields = Readonly<Record<string, unknown>>;

/** An element of a worksheet, as Archicad reports it. */
export interface WorksheetElement {
  readonly guid: string;
  readonly type: string;
  readonly entry: Fields;
  readonly details: Fields;
}

/** Data with which `ac.create` can recreate an element. */
export interface WorksheetCopy {
  readonly source: string;
  readonly kind: CreatedType;
  readonly item: Fields;
}

/** Types that can be copied, with their default position in the drawing order. */
const DRAW_INDEX: Readonly<Partial<Record<string, number>>> = {
  Hatch: 6,
  Line: 9,
  Arc: 9,
  Circle: 9,
  PolyLine: 9,
  Spline: 9,
  Hotspot: 9,
  Text: 10,
};

export const isCopied = (type: string): boolean => type in DRAW_INDEX;

/** Returns null for elements that can't be recreated. */
export function worksheetCopyItem({ guid, type, entry, details }: WorksheetElement): WorksheetCopy | null {
  const shape = shapeOf(type, details);
  if (!shape) return null;
  const { kind, fields, modify } = shape;
  const { layerIndex, drawIndex } = entry;
  const id = textOr(entry.id, '');
  const isMoved = typeof drawIndex === 'number' && drawIndex !== DRAW_INDEX[kind];
  const post = { ...(modify && { modify }), ...(isMoved && { header: { drawIndex } }) };
  const item = {
    ...fields,
    ...(layerIndex !== undefined && { layerIndex }),
    ...(id !== '' && { id }),
    ...(Object.keys(post).length > 0 && { post }),
  };
  return { source: guid, kind, item };
}

interface Shape {
  readonly kind: CreatedType;
  readonly fields: Fields;
  /** Fields that Archicad only accepts for an existing element. */
  readonly modify?: Fields;
}

const LINE_FIELDS = ['linePenIndex', 'lineTypeId', 'roomSeparator'];

const pick = (fields: Fields, names: readonly string[]): Fields =>
  Object.fromEntries(names.flatMap((name) => (fields[name] === undefined ? [] : [[name, fields[name]]])));

function shapeOf(type: string, details: Fields): Shape | null {
  switch (type) {
    case 'Line':
      return { kind: type, fields: pick(details, ['begCoordinate', 'endCoordinate', ...LINE_FIELDS]) };
    case 'Arc':
    case 'Circle':
      return arcShape(type === 'Circle' || details.isWhole === true, details);
    case 'PolyLine': {
      const arcs = itemsOf(details.arcs).length > 0 ? ['arcs'] : [];
      return {
        kind: type,
        fields: pick(details, ['coordinates', ...arcs, 'linePenIndex', 'roomSeparator']),
        ...(namedGuidOf(details.lineTypeId) && { modify: pick(details, ['lineTypeId']) }),
      };
    }
    case 'Spline':
      return splineShape(details);
    case 'Hatch':
      return { kind: type, fields: hatchFields(details) };
    case 'Text': {
      const { x, y } = fieldsOf(details.position);
      return {
        kind: type,
        fields: { coordinate: { x, y, z: 0 }, ...pick(details, ['text']), style: keptStyle(details) },
      };
    }
    case 'Hotspot':
      return { kind: type, fields: pick(details, ['position', 'height', 'penIndex']) };
    default:
      return null;
  }
}

function arcShape(isCircle: boolean, details: Fields): Shape {
  const angles = isCircle ? [] : ['begAngle', 'endAngle'];
  const isDistorted =
    numberOr(details.ratio, 1) !== 1 || numberOr(details.angle, 0) !== 0 || details.reflected === true;
  return {
    kind: isCircle ? 'Circle' : 'Arc',
    fields: pick(details, ['origin', 'radius', ...LINE_FIELDS, ...angles]),
    ...(isDistorted && { modify: pick(details, ['angle', 'ratio', 'reflected']) }),
  };
}

function splineShape(details: Fields): Shape | null {
  if (itemsOf(details.coordinates).length < 3) return null;
  const bezierDirections = recordsOf(details.bezierDirections).map((direction) => ({
    lenPrev: direction.lenPrev ?? direction.previousLength,
    lenNext: direction.lenNext ?? direction.nextLength,
    dirAng: direction.dirAng ?? direction.angle,
  }));
  return {
    kind: 'Spline',
    fields: pick(details, ['coordinates', 'closed', ...LINE_FIELDS]),
    ...(details.autoSmooth === false && { modify: { bezierDirections } }),
  };
}

/** Returns the fields of a fill. A building material includes its own fill. */
function hatchFields(details: Fields): Fields {
  const { coordinates, arcs, holes } = writablePolygon('Hatch', details);
  const fill = ['fillPenIndex', 'fillBackgroundPenIndex', 'foregroundColor', 'backgroundColor'];
  return {
    coordinates,
    ...(itemsOf(arcs).length > 0 && { arcs }),
    ...(itemsOf(holes).length > 0 && { holes }),
    ...pick(details, ['contourPenIndex', 'roomSpecial', 'showArea']),
    ...(namedGuidOf(details.buildingMaterialId)
      ? pick(details, ['buildingMaterialId'])
      : pick(details, [...(namedGuidOf(details.fillId) ? ['fillId'] : []), ...fill])),
  };
}
