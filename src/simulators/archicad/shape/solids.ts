import { band, middle, type Point, plus, turned } from '../../geometry/points';
import type { Solid } from '../../geometry/solids';
import { openingFilling } from '../../house/fittings';
import { furnitureOf } from '../../house/furniture';
import { attributeGuid } from '../attributes';
import { type Element, levelOf, type Project } from '../Project';
import { guidOf, numberOf, recordOf, ringOf, textOf } from '../values';
import { bodyOf, objectRing, placeOf, roofHeight } from './shapes';
import { stairSolids } from './stairs';

/** Surface of each element type. */
const surfaces: Readonly<Record<string, string>> = {
  Wall: 'White Render',
  Slab: 'Concrete',
  Roof: 'Clay Tiles',
  Column: 'Oak',
  Beam: 'Oak',
  Mesh: 'Leaves',
  Stair: 'Oak',
  Railing: 'Steel',
  CurtainWall: 'Glass',
};

/** Returns the solids of an element as the 3D view shows them, without the cuts made by other elements. */
export function solidsOf(project: Project, element: Element): readonly Solid[] {
  const { type, details, floorIndex } = element;
  const body = bodyOf(project, element);
  if (!body || type === 'Zone') return [];
  const isBrick = guidOf(details.buildingMaterialId) === attributeGuid('BuildingMaterial', 'Brick');
  const surface = type === 'Column' && isBrick ? 'Brick' : (surfaces[type] ?? 'White');
  const level = levelOf(project, floorIndex);
  if (type === 'Roof') {
    const thickness = numberOf(details.thickness, 0.2);
    const corners = body.outline.map((at) => ({
      ...at,
      z: body.bottom + thickness + roofHeight(details, at),
    }));
    return [{ kind: 'plate', surface, corners, thickness }];
  }
  if (type === 'Object' || type === 'Lamp') return furniture(element, level);
  if (type === 'Door' || type === 'Window') {
    const place = placeOf(project, element);
    return place ? openingFilling(place, type === 'Door', body.bottom, body.top) : [];
  }
  if (type === 'Stair') {
    return stairSolids(element, body.bottom, body.top);
  }
  if (type === 'Railing') {
    const line = ringOf(details.referenceLine);
    return [
      { kind: 'prism', surface, outline: band(line, 0.05), bottom: body.top - 0.05, top: body.top },
      {
        kind: 'prism',
        surface: 'Glass',
        outline: band(line, 0.015),
        bottom: body.bottom + 0.05,
        top: body.top - 0.05,
      },
    ];
  }
  // Slabs made of a single material are terraces, which have wooden planks.
  if (type === 'Slab' && details.structureType === 'Basic')
    return [{ kind: 'prism', surface: 'Oak', ...body }];
  return [{ kind: 'prism', surface, ...body }];
}

function furniture({ details }: Element, level: number): readonly Solid[] {
  const { x, y, z } = recordOf(details.dimensions);
  const [first = { x: 0, y: 0 }, , opposite = first] = objectRing(details);
  const center = middle(first, opposite);
  const side = details.reflected === true ? -1 : 1;
  const at = (from: Point) => plus(center, turned({ x: from.x * side, y: from.y }, numberOf(details.angle)));
  const lift = level + numberOf(recordOf(details.origin).z);
  const part = textOf(recordOf(details.libPart).name);
  return furnitureOf(part, numberOf(x, 1), numberOf(y, 1), numberOf(z, 1)).map((solid) =>
    solid.kind === 'plate'
      ? solid
      : { ...solid, outline: solid.outline.map(at), bottom: solid.bottom + lift, top: solid.top + lift },
  );
}
