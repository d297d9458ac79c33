import { guidOf } from '../../../../shared/cad/archicad/guids';
import type {
  ElementStructure,
  OpeningBlock,
  PlanElement,
  PlanOutline,
  WallBlock,
} from '../../../../shared/cad/plan';
import { isRecord } from '../../../../shared/isRecord';
import { fieldsOf, filledOr, filledText, itemsOf, number, numberOr, textOr } from '../../../../shared/read';
import { arcsOf, pointOf, ringOf } from '../../values';

export type Details = Readonly<Record<string, unknown>>;

/** Fields of a plan's element that depend on its type. */
export type ElementParts = Partial<PlanElement>;

export const ORIGIN = { x: 0, y: 0 };

const structureOf = (value: unknown): ElementStructure | undefined =>
  value === 'Basic' || value === 'Composite' || value === 'Profile' ? value : undefined;

const libPartName = ({ libPart }: Details): string | undefined =>
  isRecord(libPart) ? filledText(libPart.name) : undefined;

export function outlineOf(details: Details, outline: unknown, arcs = details.polygonArcs): PlanOutline {
  const holes = itemsOf(details.holes).flatMap((entry) => {
    const hole = fieldsOf(entry);
    const ring = ringOf(hole.polygonOutline ?? hole.polygonCoordinates ?? hole.coordinates ?? entry);
    return ring.length < 3 ? [] : [{ ring, arcs: arcsOf(hole.polygonArcs ?? hole.arcs) ?? null }];
  });
  return {
    outline: ringOf(outline),
    holes: holes.map(({ ring }) => ring),
    arcs: arcsOf(arcs),
    holeArcs: holes.some((hole) => hole.arcs) ? holes.map((hole) => hole.arcs) : undefined,
  };
}

export function readWall(details: Details): ElementParts {
  if (details.geometryType === 'Polygonal') {
    const outline = ringOf(details.polygonOutline);
    return outline.length < 3 ? {} : { wallPolygon: { outline, arcs: arcsOf(details.polygonArcs) } };
  }
  // Walls are joined and trimmed at these points. Rounded to only 4 decimals, they would no longer meet.
  const a = pointOf(details.begCoordinate, 9);
  const b = pointOf(details.endCoordinate, 9);
  if (!a || !b) return {};
  const width = Math.max(numberOr(details.begThickness, 0), numberOr(details.endThickness, 0));
  const arcAngle = numberOr(details.arcAngle, 0);
  const wall: WallBlock = {
    a,
    b,
    z: numberOr(details.zCoordinate, 0),
    width,
    ...wallFaces(details, width),
    flipped: details.flipped === true,
    ...(arcAngle !== 0 && { arc: true, arcAngle }),
    refLine: filledText(details.referenceLineLocation),
    height: numberOr(details.height, 0),
    bottomOffset: numberOr(details.bottomOffset, 0),
    topOffset: numberOr(details.topOffset, 0),
    topLink: numberOr(details.relativeTopStory, 0),
    structure: structureOf(details.structureType),
    displayOption: filledText(details.displayOption),
    viewDepth: filledText(details.viewDepthLimitation),
  };
  return { wall };
}

function wallFaces(details: Details, width: number): Pick<WallBlock, 'left' | 'right'> {
  const location = filledOr(details.referenceLineLocation, 'Center').replace(/^Core/, '');
  if (location !== 'Outside' && location !== 'Inside') return { left: width / 2, right: width / 2 };
  const offset = numberOr(details.offset, 0);
  return (location === 'Outside') === (details.flipped === true)
    ? { left: width - offset, right: offset }
    : { left: offset, right: width - offset };
}

export function readSlab(details: Details): ElementParts {
  const floorFill = fieldsOf(details.floorFill);
  const fill = floorFill.use === true ? guidOf(floorFill.fillId) : null;
  return {
    slab: {
      ...outlineOf(details, details.polygonOutline),
      level: numberOr(details.level, 0),
      thickness: numberOr(details.thickness, 0),
      floorFill: fill
        ? {
            fill,
            foreground: numberOr(floorFill.foregroundPen, 0),
            background: numberOr(floorFill.backgroundPen, -1),
          }
        : undefined,
      referencePlane: filledText(details.referencePlaneLocation),
      offsetFromTop: numberOr(details.offsetFromTop, 0),
      structure: structureOf(details.structureType),
    },
  };
}

export const readRoof = (details: Details): ElementParts => ({
  roof: {
    ...outlineOf(details, details.polygonOutline),
    level: numberOr(details.level, 0),
    thickness: numberOr(details.thickness, 0),
  },
});

export const readMesh = (details: Details): ElementParts => ({
  mesh: {
    ...outlineOf(details, details.polygonCoordinates ?? details.polygonOutline),
    level: numberOr(details.level, 0),
  },
});

export const readZone = (details: Details): ElementParts => ({
  zone: {
    name: textOr(details.name, ''),
    number: textOr(details.numberStr, ''),
    category: guidOf(details.categoryAttributeId),
    ...outlineOf(details, details.polygonOutline),
    stamp: pointOf(details.stampPosition) ?? ORIGIN,
    stampAngle: numberOr(details.stampAngle, 0),
  },
});

export const readOpening =
  (kind: OpeningBlock['kind']) =>
  (details: Details): ElementParts => ({
    opening: {
      kind,
      owner: guidOf(details.ownerElementId),
      width: numberOr(details.width, 0),
      height: numberOr(details.height, 0),
      sillHeight: numberOr(details.sillHeight, 0),
      centerOffset: numberOr(details.centerOffset, 0),
      reflected: details.reflected === true,
      oSide: details.oSide === true,
      refSide: details.refSide === true,
      libPart: libPartName(details),
      ...(kind !== 'skylight' && {
        reveal: details.reveal === true,
        revealDepth: numberOr(details.revealDepthOffset, 0),
      }),
    },
  });

export const readColumn = (details: Details): ElementParts => ({
  column: {
    origin: pointOf(details.origin) ?? ORIGIN,
    width: numberOr(details.width, 0),
    depth: numberOr(details.depth, 0),
    angle: numberOr(details.axisRotationAngle, 0),
    circle: details.circleBased === true,
    height: numberOr(details.height, 0),
    z: numberOr(details.zCoordinate, 0),
  },
});

export const readBeam = (details: Details): ElementParts => ({
  beam: {
    begin: pointOf(details.begCoordinate) ?? ORIGIN,
    end: pointOf(details.endCoordinate) ?? ORIGIN,
    width: numberOr(details.width, 0),
    height: numberOr(details.height, 0),
    z: numberOr(details.zCoordinate, 0),
  },
});

export function readObject(details: Details): ElementParts {
  const { x, y, z } = fieldsOf(details.dimensions);
  return {
    object: {
      origin: pointOf(details.origin) ?? ORIGIN,
      dimensions: { x: numberOr(x, 0), y: numberOr(y, 0), z: numberOr(z, 0) },
      angle: numberOr(details.angle, 0),
      reflected: details.reflected === true,
      libPart: libPartName(details),
      pen: number(details.pen),
    },
  };
}

export const readStair = (details: Details): ElementParts => ({
  stair: {
    baseLine: ringOf(details.baseLinePoints),
    flightWidth: numberOr(details.flightWidth, 0),
    level: numberOr(details.level, 0),
  },
});

export const readRailing = (details: Details): ElementParts => ({
  railing: { path: ringOf(details.referenceLine) },
});
