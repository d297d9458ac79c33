import type { InfoField } from '../editorTypes';
import { dimensionFields, labelFields, levelDimensionFields, textFields } from './annotations';
import {
  beamFields,
  columnFields,
  curtainWallFields,
  lampFields,
  meshFields,
  objectFields,
  railingFields,
  roofFields,
  shellFields,
  skylightFields,
  stairFields,
  zoneFields,
} from './building';
import {
  arcFields,
  circleFields,
  fillFields,
  lineFamilyFields,
  lineFields,
  polylineFields,
  splineFields,
} from './drafting';
import { openingFields } from './openings';
import { slabFields } from './slab';
import { wallFields } from './wall';

/** Fields of placed elements by their type. To add a type, list its fields here. */
const INFO_FIELDS: Readonly<Record<string, readonly InfoField[]>> = {
  Wall: wallFields,
  Slab: slabFields,
  Column: columnFields,
  Beam: beamFields,
  Object: objectFields,
  Lamp: lampFields,
  Door: openingFields,
  Window: openingFields,
  Zone: zoneFields,
  Roof: roofFields,
  CurtainWall: curtainWallFields,
  Railing: railingFields,
  Stair: stairFields,
  Mesh: meshFields,
  Shell: shellFields,
  Skylight: skylightFields,

  Text: textFields,
  Label: labelFields,
  Dimension: dimensionFields,
  LevelDimension: levelDimensionFields,
  Hatch: fillFields,
  Line: lineFields,
  PolyLine: polylineFields,
  Arc: arcFields,
  Circle: circleFields,
  Spline: splineFields,
  LineFamily: lineFamilyFields,
};

export const infoFieldsOf = (elementType: string): readonly InfoField[] => INFO_FIELDS[elementType] ?? [];
