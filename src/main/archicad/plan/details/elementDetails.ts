import { guidOf } from '../../../../shared/cad/archicad/guids';
import type { PlanElement } from '../../../../shared/cad/plan';
import { isRecord } from '../../../../shared/isRecord';
import { number, numberOr } from '../../../../shared/read';
import {
  type Details,
  type ElementParts,
  readBeam,
  readColumn,
  readMesh,
  readObject,
  readOpening,
  readRailing,
  readRoof,
  readSlab,
  readStair,
  readWall,
  readZone,
} from './construction';
import {
  readArc,
  readHatch,
  readHotspot,
  readLabel,
  readLevelDimension,
  readLine,
  readPolyline,
  readSpline,
  readText,
  readWorksheet,
} from './drafting';
import { readMorph } from './morph';

const READERS = new Map<string, (details: Details) => ElementParts>([
  ['Wall', readWall],
  ['Slab', readSlab],
  ['Roof', readRoof],
  ['Mesh', readMesh],
  ['Zone', readZone],
  ['Door', readOpening('door')],
  ['Window', readOpening('window')],
  ['Skylight', readOpening('skylight')],
  ['Column', readColumn],
  ['Beam', readBeam],
  ['Object', readObject],
  ['Lamp', readObject],
  ['Stair', readStair],
  ['Railing', readRailing],
  ['Morph', readMorph],
  ['Line', readLine],
  ['Arc', readArc('Arc')],
  ['Circle', readArc('Circle')],
  ['Spline', readSpline],
  ['PolyLine', readPolyline],
  ['Hatch', readHatch],
  ['Worksheet', readWorksheet],
  ['Text', readText],
  ['Label', readLabel],
  ['LevelDimension', readLevelDimension],
  ['Hotspot', readHotspot],
]);

/** Returns everything that a plan needs from the details of an element. */
export const readElementDetails = (type: string, details: Details): ElementParts => ({
  material: guidOf(details.buildingMaterialId) ?? undefined,
  composite: guidOf(details.compositeId) ?? undefined,
  profile: guidOf(details.profileId) ?? undefined,
  pens: readPens(details),
  visibility: readVisibility(details.visibility),
  ...READERS.get(type)?.(details),
});

function readPens(details: Details): PlanElement['pens'] {
  const overriding = (pen: unknown) =>
    isRecord(pen) && pen.overridden === true ? number(pen.penIndex) : undefined;
  const contour = number(details.contourPen);
  const cutFill = overriding(details.cutFillPen);
  const cutFillBackground = overriding(details.cutFillBackgroundPen);
  const isSet = contour !== undefined || cutFill !== undefined || cutFillBackground !== undefined;
  return isSet ? { contour, cutFill, cutFillBackground } : undefined;
}

function readVisibility(value: unknown): PlanElement['visibility'] {
  if (!isRecord(value)) return undefined;
  return {
    showOnHome: value.showOnHome === true,
    showAllAbove: value.showAllAbove === true,
    showAllBelow: value.showAllBelow === true,
    showRelAbove: numberOr(value.showRelAbove, 0),
    showRelBelow: numberOr(value.showRelBelow, 0),
    auto: value.isAutoOnStoryVisibility === true,
  };
}
