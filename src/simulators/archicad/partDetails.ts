import { plus, turned } from '../geometry/points';
import type { Furnishing, HousePart, WallBuild, Zone } from '../house/records';
import { attributeGuid, PENS, type PenName } from './attributes';
import { type Fields, guidFor } from './values';

/** A part of the house converted to an element of Archicad. */
interface Made {
  readonly type: string;
  readonly layer: string;
  readonly details: Fields;
}

/** Returns the GUID for a part of the house with the given id. */
export const partGuid = (kind: string, id: string): string => guidFor(`house ${kind} ${id}`);

const wallGuid = (id: string) => ({ guid: partGuid('wall', id) });
const attribute = (type: string, name: string) => ({ guid: attributeGuid(type, name) });
const penOf = (name: string): number => PENS[name as PenName] ?? PENS.contour;
const libPart = (name: string) => ({ name, ownUnID: { guid: guidFor(`library part ${name}`) } });

const noOverride = { overridden: false, penIndex: 0 };
const ownSurfaces = (...sides: readonly string[]): Fields =>
  Object.fromEntries(sides.map((side) => [side, { overridden: false }]));
const homeOnly = {
  isAutoOnStoryVisibility: false,
  showOnHome: true,
  showAllAbove: false,
  showAllBelow: false,
  showRelAbove: 0,
  showRelBelow: 0,
};
export const builtDetails = {
  contourPen: PENS.contour,
  cutFillPen: noOverride,
  cutFillBackgroundPen: noOverride,
  visibility: homeOnly,
};

const walls: Readonly<Record<WallBuild, Fields>> = {
  outer: {
    structureType: 'Composite',
    compositeId: attribute('Composite', 'Outer Wall 36.5'),
    begThickness: 0.365,
    endThickness: 0.365,
    referenceLineLocation: 'Outside',
  },
  bearing: {
    structureType: 'Basic',
    buildingMaterialId: attribute('BuildingMaterial', 'Brick'),
    begThickness: 0.175,
    endThickness: 0.175,
    referenceLineLocation: 'Center',
  },
  light: {
    structureType: 'Basic',
    buildingMaterialId: attribute('BuildingMaterial', 'Gypsum'),
    begThickness: 0.115,
    endThickness: 0.115,
    referenceLineLocation: 'Center',
  },
};

const categories: Readonly<Record<Zone['use'], string>> = {
  living: 'Living',
  sleeping: 'Sleeping',
  wet: 'Wet',
  circulation: 'Circulation',
};

const floorFill = (fill: string, pen: PenName) => ({
  use: true,
  fillId: attribute('Fill', fill),
  foregroundPen: PENS[pen],
  backgroundPen: PENS.paper,
});
const floors = {
  concrete: { use: false },
  deck: floorFill('Decking', 'wood'),
  parquet: { use: false },
} as const;

const textStyle = (height: number): Fields => ({
  fontName: 'Arial',
  height,
  angle: 0,
  bold: false,
  italic: false,
  underline: false,
  effectStrikeout: false,
  justification: 'Left',
  anchor: 'LeftBottom',
  penIndex: PENS.text,
  usedContour: false,
  contourPenIndex: PENS.text,
  boxWidth: 0,
  boxHeight: 0,
});

const dimensionSettings: Fields = {
  appearance: 'Linear',
  linePen: PENS.dimension,
  markerType: 'SlashLine45',
  markerPen: PENS.dimension,
  markerSize: 1.5,
  witnessForm: 'Large',
  witnessVal: 0.3,
  textPosition: 'Above',
  textHeight: 2,
  textPen: PENS.dimension,
  textFont: 'Arial',
  textFrame: false,
};

/** Returns the insertion point of a library part, which is its first corner. */
const firstCorner = ({ at, size, angle }: Furnishing) =>
  plus(at, turned({ x: -size.x / 2, y: -size.y / 2 }, angle));

const lineStyle = (pen: string, lineType = 'Solid Line') => ({
  linePenIndex: penOf(pen),
  lineTypeId: attribute('Line', lineType),
  roomSeparator: false,
});

export function detailsOf(part: HousePart): Made {
  switch (part.kind) {
    case 'wall':
      return {
        type: 'Wall',
        layer: part.build === 'light' ? 'Interior - Partitions' : 'Structure - Walls',
        details: {
          ...builtDetails,
          ...ownSurfaces('referenceMaterial', 'oppositeMaterial', 'sideMaterial'),
          ...walls[part.build],
          geometryType: 'Straight',
          begCoordinate: part.a,
          endCoordinate: part.b,
          arcAngle: part.angle ?? 0,
          height: part.height,
          bottomOffset: 0,
          topOffset: 0,
          relativeTopStory: 0,
          offset: 0,
          flipped: part.isFlipped ?? false,
          displayOption: 'Standard',
          viewDepthLimitation: 'ToFloorPlanRange',
        },
      };
    case 'door':
    case 'window':
      return {
        type: part.kind === 'door' ? 'Door' : 'Window',
        layer: 'Structure - Walls',
        details: {
          ownerElementId: wallGuid(part.wall),
          centerOffset: part.along,
          width: part.width,
          height: part.height,
          sillHeight: part.sill,
          // A door is hinged at the start of its opening if `reflected` and `oSide` are equal.
          reflected: !part.toRight !== (part.mirrored ?? false),
          oSide: !part.toRight,
          refSide: true,
          reveal: false,
          revealDepthOffset: 0.1,
          libPart: libPart(part.part),
        },
      };
    case 'slab':
      return {
        type: 'Slab',
        layer: 'Structure - Slabs',
        details: {
          ...builtDetails,
          ...ownSurfaces('topMaterial', 'sideMaterial', 'bottomMaterial'),
          polygonOutline: part.outline,
          polygonArcs: part.arcs ?? [],
          holes: (part.holes ?? []).map((polygonOutline) => ({ polygonOutline, polygonArcs: [] })),
          level: part.top,
          thickness: part.thickness,
          floorFill: floors[part.floor],
          referencePlaneLocation: 'Top',
          offsetFromTop: 0,
          ...(part.floor === 'deck'
            ? { structureType: 'Basic', buildingMaterialId: attribute('BuildingMaterial', 'Timber') }
            : { structureType: 'Composite', compositeId: attribute('Composite', 'Floor 25') }),
        },
      };
    case 'zone':
      return {
        type: 'Zone',
        layer: 'Zones',
        details: {
          name: part.name,
          numberStr: part.id,
          categoryAttributeId: attribute('ZoneCategory', categories[part.use]),
          polygonOutline: part.outline,
          polygonArcs: part.arcs ?? [],
          holes: [],
          stampPosition: part.stamp,
          stampAngle: 0,
        },
      };
    case 'stair':
      return {
        type: 'Stair',
        layer: 'Structure - Slabs',
        details: {
          ...builtDetails,
          baseLinePoints: part.line,
          flightWidth: part.width,
          level: 0,
          totalHeight: part.rise,
          numberOfRisers: part.risers,
        },
      };
    case 'railing':
      return {
        type: 'Railing',
        layer: 'Structure - Slabs',
        details: { ...builtDetails, referenceLine: part.line, height: part.height },
      };
    case 'column':
      return {
        type: 'Column',
        layer: part.story === 2 ? 'Structure - Roof' : 'Structure - Walls',
        details: {
          ...builtDetails,
          buildingMaterialId: attribute('BuildingMaterial', part.round ? 'Timber' : 'Brick'),
          origin: part.at,
          width: part.width,
          depth: part.width,
          axisRotationAngle: 0,
          circleBased: part.round,
          height: part.height,
          bottomOffset: part.bottom,
        },
      };
    case 'beam':
      return {
        type: 'Beam',
        layer: 'Structure - Walls',
        details: {
          ...builtDetails,
          buildingMaterialId: attribute('BuildingMaterial', 'Timber'),
          begCoordinate: part.a,
          endCoordinate: part.b,
          arcAngle: 0,
          width: part.width,
          height: part.depth,
          level: part.top - part.depth,
        },
      };
    case 'roof':
      return {
        type: 'Roof',
        layer: 'Structure - Roof',
        details: {
          ...builtDetails,
          compositeId: attribute('Composite', 'Roof 28'),
          structureType: 'Composite',
          polygonOutline: part.outline,
          polygonArcs: [],
          holes: [],
          level: part.eaves,
          thickness: part.thickness,
          floorFill: { use: false },
          slantAngle: part.pitch,
          pivotLine: { begCoordinate: part.outline[0], endCoordinate: part.outline[1] },
        },
      };
    case 'object':
    case 'lamp':
      return {
        type: part.kind === 'lamp' ? 'Lamp' : 'Object',
        layer: part.part === 'Tree' ? 'Site' : 'Interior - Furniture',
        details: {
          visibility: homeOnly,
          origin: { ...firstCorner(part), z: part.bottom ?? 0 },
          dimensions: part.size,
          angle: part.angle,
          reflected: false,
          libPart: libPart(part.part),
          pen: part.part === 'Tree' ? PENS.green : PENS.furniture,
        },
      };
    case 'line':
      return {
        type: 'Line',
        layer: 'Site',
        details: { ...lineStyle(part.pen, part.lineType), begCoordinate: part.a, endCoordinate: part.b },
      };
    case 'arc':
    case 'circle':
      return {
        type: part.kind === 'arc' ? 'Arc' : 'Circle',
        layer: 'Site',
        details: {
          ...lineStyle(part.pen),
          origin: part.center,
          radius: part.radius,
          ratio: 1,
          angle: 0,
          begAngle: part.kind === 'arc' ? part.from : 0,
          endAngle: part.kind === 'arc' ? part.to : 2 * Math.PI,
          reflected: false,
          isWhole: part.kind === 'circle',
        },
      };
    case 'polyline':
      return {
        type: 'PolyLine',
        layer: 'Site',
        details: {
          ...lineStyle(part.pen, part.lineType),
          coordinates: part.points,
          arcs: part.arcs ?? [],
          closed: false,
        },
      };
    case 'spline':
      return {
        type: 'Spline',
        layer: 'Site',
        details: { ...lineStyle(part.pen), coordinates: part.points, closed: false, autoSmooth: true },
      };
    case 'fill':
      return {
        type: 'Hatch',
        layer: 'Site',
        details: {
          coordinates: part.outline,
          arcs: [],
          holes: [],
          fillId: attribute('Fill', part.fill),
          fillPenIndex: penOf(part.pen),
          fillBackgroundPenIndex: PENS.paper,
          contourPenIndex: PENS.light,
        },
      };
    case 'text':
      return {
        type: 'Text',
        layer: part.isNote ? 'Office Notes' : 'Drafting',
        details: {
          position: part.at,
          angle: 0,
          height: part.mm,
          text: part.text,
          pen: PENS.text,
          paragraphCount: part.text.split('\n').length,
          runs: [],
          style: textStyle(part.mm),
        },
      };
    case 'label':
      return {
        type: 'Label',
        layer: 'Drafting',
        details: {
          ownerElementId: wallGuid(part.of),
          begCoordinate: part.from,
          midCoordinate: { x: part.to.x + 1, y: part.to.y },
          endCoordinate: part.to,
          hasLeaderLine: true,
          leaderLine: { hasLeaderLine: true, leaderShape: 'Segmented' },
          labelClass: 'Text',
          text: part.text,
          paragraphCount: 1,
          runs: [],
          style: textStyle(2),
        },
      };
    case 'hotspot':
      return { type: 'Hotspot', layer: 'Drafting', details: { position: part.at } };
    case 'level':
      return {
        type: 'LevelDimension',
        layer: 'Dimensions',
        details: {
          position: part.at,
          level: part.level,
          ...(part.of && {
            ownerElementId: { guid: partGuid('slab', part.of) },
            ownerElementType: 'Slab',
          }),
          staticLevel: false,
          dimForm: 'Meter',
          needPlus: true,
          pen: PENS.dimension,
          textHeight: 2,
          textPen: PENS.dimension,
          markerSize: 2.5,
          angle: 0,
          origin: 'ProjectZero',
        },
      };
    case 'dimension':
      return {
        type: 'Dimension',
        layer: 'Dimensions',
        details: {
          direction: part.way,
          dimensionLinePosition: part.line,
          appearance: 'Linear',
          settings: dimensionSettings,
          witnessPoints: part.points.map((at) =>
            'wall' in at
              ? { baseElementId: wallGuid(at.wall), inIndex: at.end === 'a' ? 1 : 2 }
              : { coordinate: at },
          ),
        },
      };
    case 'grid':
      return {
        type: 'GridElement',
        layer: 'Drafting',
        details: { begCoordinate: part.a, endCoordinate: part.b, marker: part.name },
      };
    case 'section':
      return {
        type: 'CutPlane',
        layer: 'Drafting',
        details: {
          begCoordinate: part.a,
          endCoordinate: part.b,
          name: part.name,
          idStr: part.id,
          horizontalRange: part.depth,
        },
      };
  }
}
