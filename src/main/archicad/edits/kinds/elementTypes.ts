import type { RESHAPED_TYPES } from '../../../../shared/cad/archicad/operations';
import { isRecord } from '../../../../shared/isRecord';
import { fieldsOf, numberOr } from '../../../../shared/read';
import { pointOf } from '../../values';
import { elementId, type PerIdOutcome, perIdOutcome } from '../replies';
import type { EditedArchicad } from './operationKind';

type Fields = Readonly<Record<string, unknown>>;

interface ModifyCommand {
  readonly command: string;
  /** Name of the parameter that contains the elements. */
  readonly list: string;
  /** Wraps an element's fields, for commands that don't expect them next to its id. */
  readonly nestedIn?: (fields: Fields) => Fields;
}

const otherTypes: ModifyCommand = {
  command: 'SetDetailsOfElements',
  list: 'elementsWithDetails',
  nestedIn: (typeSpecificDetails) => ({ details: { typeSpecificDetails } }),
};

/** Commands that change existing elements, keyed by element type. */
const modifyCommandByType: Readonly<Partial<Record<string, ModifyCommand>>> = {
  Wall: { command: 'ModifyWalls', list: 'wallsWithDetails' },
  Column: { command: 'ModifyColumns', list: 'columnsWithDetails' },
  Beam: { command: 'ModifyBeams', list: 'beamsWithDetails' },
  Slab: { command: 'ModifySlabs', list: 'slabsWithDetails' },
  Object: { command: 'ModifyObjects', list: 'objectsWithDetails' },
  Lamp: { command: 'ModifyLamps', list: 'lampsWithDetails' },
  Door: { command: 'ModifyDoors', list: 'doorsWithDetails' },
  Window: { command: 'ModifyWindows', list: 'windowsWithDetails' },
  Zone: { command: 'ModifyZones', list: 'zonesWithDetails' },
  Text: { command: 'ModifyTexts', list: 'textsWithDetails' },
  Line: { command: 'ModifyLines', list: 'linesWithDetails' },
  PolyLine: { command: 'ModifyPolylines', list: 'polylinesWithDetails' },
  Arc: { command: 'ModifyArcs', list: 'arcsWithDetails' },
  Circle: { command: 'ModifyCircles', list: 'circlesWithDetails' },
  Spline: { command: 'ModifySplines', list: 'splinesWithDetails' },
  Mesh: { command: 'ModifyMeshes', list: 'meshesData', nestedIn: (meshData) => ({ meshData }) },
  Morph: { command: 'ModifyMorphs', list: 'morphsWithDetails' },
  Opening: { command: 'ModifyOpenings', list: 'openingsWithDetails' },
  CurtainWall: { command: 'ModifyCurtainWalls', list: 'curtainWallsWithDetails' },
  Railing: { command: 'ModifyRailings', list: 'railingsWithDetails' },
  Stair: { command: 'ModifyStairs', list: 'stairsWithDetails' },
  Roof: { command: 'ModifyRoofs', list: 'roofsWithDetails' },
  Shell: { command: 'ModifyShells', list: 'shellsWithDetails' },
  Skylight: { command: 'ModifySkylights', list: 'skylightsWithDetails' },
  Dimension: { command: 'ModifyDimensions', list: 'dimensionsWithDetails' },
  Label: { command: 'ModifyLabels', list: 'labelsWithDetails' },
};

export interface ElementChange {
  readonly id: string;
  readonly fields: Fields;
}

/** Runs a command that takes a list of elements with the fields to write to each of them. */
export async function writeElements(
  archicad: EditedArchicad,
  command: string,
  list: string,
  changes: readonly ElementChange[],
): Promise<PerIdOutcome> {
  const entries = changes.map(({ id, fields }) => ({ ...elementId(id), ...fields }));
  const ids = changes.map(({ id }) => id);
  return perIdOutcome(await archicad.tapir(command, { [list]: entries }), ids);
}

/** Changes the settings of elements of one type. Each element has its own fields. */
export function modifyElements(
  archicad: EditedArchicad,
  type: string,
  changes: readonly ElementChange[],
): Promise<PerIdOutcome> {
  const { command, list, nestedIn } = modifyCommandByType[type] ?? otherTypes;
  const entries = changes.map(({ id, fields }) => ({ id, fields: nestedIn ? nestedIn(fields) : fields }));
  return writeElements(archicad, command, list, entries);
}

/**
 * Fields that define the geometry of an element and can be written, keyed by type. Other types have no
 * writable geometry.
 */
export const geometrySnapshotFields: Readonly<Partial<Record<string, readonly string[]>>> = {
  Wall: ['begCoordinate', 'endCoordinate', 'arcAngle', 'flipped'],
  Beam: ['begCoordinate', 'endCoordinate', 'arcAngle'],
  Line: ['begCoordinate', 'endCoordinate'],
  Arc: ['origin', 'radius', 'begAngle', 'endAngle'],
  Circle: ['origin', 'radius'],
  PolyLine: ['coordinates', 'arcs'],
  Spline: ['coordinates', 'closed', 'bezierDirections'],
  Slab: ['polygonOutline', 'polygonArcs', 'holes'],
  Roof: ['polygonOutline', 'polygonArcs', 'holes'],
  Zone: ['polygonOutline', 'polygonArcs', 'holes', 'stampPosition'],
  Hatch: ['coordinates', 'arcs', 'holes'],
  Mesh: ['holes'],
} satisfies Record<(typeof RESHAPED_TYPES)[number] | 'Mesh', readonly string[]>;

/**
 * Converts outlines to the format that Archicad accepts. Archicad returns them closed, with the last arc
 * ending at the first corner.
 */
export function writablePolygon(type: string, fields: Fields): Fields {
  if (type === 'Hatch') {
    const coordinates = openRing(fields.coordinates);
    return {
      ...(coordinates && { coordinates }),
      ...(Array.isArray(fields.arcs) && { arcs: fixedArcs(fields.arcs, coordinates) }),
      ...(Array.isArray(fields.holes) && {
        holes: fields.holes.map((hole) => {
          const outline = openRing(outlineOf(hole));
          return holeOf(hole, outline, outline);
        }),
      }),
    };
  }
  if (type !== 'Slab' && type !== 'Roof' && type !== 'Zone') return fields;
  const { polygonOutline, polygonArcs, holes } = fields;
  return {
    ...fields,
    ...(Array.isArray(polygonArcs) && { polygonArcs: fixedArcs(polygonArcs, openRing(polygonOutline)) }),
    ...(Array.isArray(holes) && {
      holes: holes.map((hole) => holeOf(hole, outlineOf(hole), openRing(outlineOf(hole)))),
    }),
  };
}

function outlineOf(hole: unknown): unknown {
  return isRecord(hole) ? (hole.polygonOutline ?? hole.polygonCoordinates) : undefined;
}

function holeOf(hole: unknown, polygonOutline: unknown, corners: readonly unknown[] | undefined): Fields {
  const { polygonArcs, arcs = [] } = fieldsOf(hole);
  return { polygonOutline, polygonArcs: fixedArcs(polygonArcs ?? arcs, corners) };
}

function openRing(ring: unknown): readonly unknown[] | undefined {
  if (!Array.isArray(ring)) return undefined;
  const first = pointOf(ring[0], 9);
  const last = pointOf(ring.at(-1), 9);
  const isClosed = ring.length > 1 && first && last && first.x === last.x && first.y === last.y;
  return isClosed ? ring.slice(0, -1) : ring;
}

function fixedArcs(arcs: unknown, corners: readonly unknown[] = []): readonly unknown[] {
  const list: readonly unknown[] = Array.isArray(arcs) ? arcs : [];
  return list.map((arc) =>
    isRecord(arc) && numberOr(arc.endIndex, null) === 0 ? { ...arc, endIndex: corners.length } : arc,
  );
}
