import { house } from '../house/house';
import { layerIndex } from './attributes';
import { builtDetails, detailsOf } from './partDetails';
import type { Fields } from './values';

/** Parts of the house whose settings are the defaults of the tool for their type. */
const exampleParts: Readonly<Record<string, string>> = {
  Wall: 'IW-01',
  Door: 'D-03',
  Window: 'W-01',
  Slab: 'S-11',
  Column: 'C-01',
  Object: 'F-03',
};

const positionFields = new Set([
  'begCoordinate',
  'midCoordinate',
  'endCoordinate',
  'origin',
  'position',
  'stampPosition',
  'coordinates',
  'polygonOutline',
  'polygonArcs',
  'holes',
  'arcs',
  'arcAngle',
  'baseLinePoints',
  'referenceLine',
  'ownerElementId',
  'centerOffset',
  'witnessPoints',
  'dimensionLinePosition',
  'direction',
  'pivotLine',
  'text',
  'runs',
  'name',
  'numberStr',
  'marker',
]);

/** Returns the details of an element without those that define its position or content. */
export const settingsOf = (details: Fields): Fields =>
  Object.fromEntries(Object.entries(details).filter(([name]) => !positionFields.has(name)));

const draftingDefaults = { layerIndex: layerIndex('Drafting'), details: builtDetails };

export function toolDefaults(type: string): { readonly layerIndex: number; readonly details: Fields } {
  for (const part of house.parts) {
    const model = exampleParts[type];
    if (model !== undefined && model !== part.id) continue;
    const example = detailsOf(part);
    if (example.type !== type) continue;
    return { layerIndex: layerIndex(example.layer), details: settingsOf(example.details) };
  }
  return draftingDefaults;
}

/** Returns the draw index for new elements of a type. Elements with a higher index are drawn on top. */
export const drawIndexOf = (type: string): number => {
  if (type === 'Hatch' || type === 'Zone') return 6;
  if (type === 'Text') return 10;
  const isDrafting = /Dimension$|^(Label|Line|PolyLine|Arc|Circle|Spline|Hotspot)$/.test(type);
  return isDrafting ? 9 : 7;
};
