import { guidOf, namedGuidOf } from '../../../../shared/cad/archicad/guids';
import type { LineStyle, PlanPoint, TextStyle } from '../../../../shared/cad/plan';
import { isRecord } from '../../../../shared/isRecord';
import { fieldsOf, filledText, flag, number, numberOr, textOr } from '../../../../shared/read';
import { arcsOf, pointOf, ringOf } from '../../values';
import { type Details, type ElementParts, ORIGIN, outlineOf } from './construction';

const lineStyle = (details: Details): LineStyle => ({
  pen: numberOr(details.linePenIndex, 1),
  lineType: guidOf(details.lineTypeId) ?? undefined,
  ...(details.roomSeparator === true && { roomSeparator: true }),
});

export const readLine = (details: Details): ElementParts => ({
  line: {
    begin: pointOf(details.begCoordinate) ?? ORIGIN,
    end: pointOf(details.endCoordinate) ?? ORIGIN,
    ...lineStyle(details),
  },
});

export const readArc =
  (type: 'Arc' | 'Circle') =>
  (details: Details): ElementParts => {
    const whole = type === 'Circle' || details.isWhole === true;
    return {
      arc: {
        origin: pointOf(details.origin) ?? ORIGIN,
        radius: numberOr(details.radius, 0),
        ratio: numberOr(details.ratio, 1) || 1,
        angle: numberOr(details.angle, 0),
        begAngle: whole ? 0 : numberOr(details.begAngle, 0),
        endAngle: whole ? 2 * Math.PI : numberOr(details.endAngle, 0),
        reflected: details.reflected === true,
        ...(whole && { whole }),
        ...lineStyle(details),
      },
    };
  };

export const readSpline = (details: Details): ElementParts => ({
  spline: {
    points: ringOf(details.coordinates),
    closed: details.closed === true,
    ...lineStyle(details),
  },
});

export const readPolyline = (details: Details): ElementParts => ({
  polyline: { points: ringOf(details.coordinates), arcs: arcsOf(details.arcs), ...lineStyle(details) },
});

export const readHatch = (details: Details): ElementParts => ({
  hatch: {
    ...outlineOf(details, details.polygonOutline ?? details.coordinates, details.polygonArcs ?? details.arcs),
    fill: guidOf(details.fillId),
    foreground: numberOr(details.fillPenIndex, 1),
    background: numberOr(details.fillBackgroundPenIndex, -1),
    contour: numberOr(details.contourPenIndex, 1),
  },
});

export const readWorksheet = (details: Details): ElementParts => ({
  worksheetMarker: {
    name: textOr(details.detailName, ''),
    referenceId: textOr(details.detailIdStr, ''),
    base: pointOf(details.basePoint) ?? ORIGIN,
    viewItem: isRecord(details.linkData) ? guidOf(details.linkData.referredPMViewPoint) : null,
  },
});

export function readHotspot(details: Details): ElementParts {
  const position = pointOf(details.position);
  return position ? { hotspot: { position } } : {};
}

function textStyle(value: unknown): TextStyle | undefined {
  if (!isRecord(value)) return undefined;
  return {
    font: textOr(value.fontName, undefined),
    height: number(value.height),
    angle: number(value.angle),
    bold: flag(value.bold),
    italic: flag(value.italic),
    underline: flag(value.underline),
    strikeout: flag(value.effectStrikeout),
    justification: textOr(value.justification, undefined),
    anchor: textOr(value.anchor, undefined),
    pen: number(value.penIndex),
    contour: flag(value.usedContour),
    contourPen: number(value.contourPenIndex),
    boxWidth: number(value.boxWidth),
    boxHeight: number(value.boxHeight),
  };
}

const writing = ({ paragraphCount, runs }: Details) => ({
  paragraphs: number(paragraphCount),
  runs: Array.isArray(runs) ? runs.length : undefined,
});

export function readText(details: Details): ElementParts {
  const style = textStyle(details.style);
  return {
    text: {
      position: pointOf(details.position) ?? ORIGIN,
      angle: numberOr(details.angle, style?.angle ?? 0),
      height: numberOr(details.height, style?.height ?? 0),
      text: textOr(details.text, ''),
      pen: numberOr(details.pen, style?.pen ?? 1),
      style,
      ...writing(details),
    },
  };
}

const LEADER_SHAPES = ['Segmented', 'Splinear', 'SquareRoot'] as const;
const LABEL_CLASSES = ['Text', 'Symbol'] as const;

export function readLabel(details: Details): ElementParts {
  const parent = namedGuidOf(details.ownerElementId) ?? undefined;
  const [begin, middle, end] = [details.begCoordinate, details.midCoordinate, details.endCoordinate].map(
    (point) => pointOf(point),
  );
  const leaderLine = fieldsOf(details.leaderLine);
  const hasLeader =
    typeof details.hasLeaderLine === 'boolean' ? details.hasLeaderLine : leaderLine.hasLeaderLine === true;
  const position = (hasLeader ? end : begin) ?? end ?? begin ?? middle;
  if (!position) return { parent };

  const style = textStyle(details.style);
  const leader: readonly [PlanPoint, PlanPoint, PlanPoint] | undefined =
    hasLeader && begin && middle && end ? [begin, middle, end] : undefined;
  return {
    parent,
    label: {
      text: textOr(details.text, ''),
      position,
      pen: style?.pen,
      leader,
      hasLeader,
      leaderShape: LEADER_SHAPES.find((shape) => shape === leaderLine.leaderShape),
      labelClass: LABEL_CLASSES.find((labelClass) => labelClass === details.labelClass),
      style,
      ...writing(details),
    },
  };
}

export function readLevelDimension(details: Details): ElementParts {
  const owner = namedGuidOf(details.ownerElementId) ?? undefined;
  const position = pointOf(details.position);
  if (!position) return { parent: owner };
  return {
    parent: owner,
    levelDimension: {
      position,
      level: numberOr(details.level, 0),
      owner,
      ownerType: owner && filledText(details.ownerElementType),
      staticLevel: details.staticLevel === true,
      dimForm: textOr(details.dimForm, ''),
      needPlus: details.needPlus === true,
      pen: numberOr(details.pen, 1),
      textHeight: numberOr(details.textHeight, 0),
      textPen: numberOr(details.textPen, 1),
      markerSize: numberOr(details.markerSize, 0),
      angle: numberOr(details.angle, 0),
      origin: textOr(details.origin, ''),
    },
  };
}
