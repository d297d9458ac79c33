import type { CreatedType, RefusedElement } from '../../../../shared/cad/archicad/operations';
import { filledText, itemsOf, recordsOf } from '../../../../shared/read';
import { ArchicadBridgeError } from '../../bridge';
import { errorMessage, madeGuid, type PerIdOutcome } from '../replies';
import type { EditedArchicad } from './operationKind';

type Fields = Readonly<Record<string, unknown>>;

const NOT_CREATED = 'Archicad did not create it';

/** Commands that create elements, each with the name of the parameter for their data. */
export const createCommandByType: Readonly<Record<CreatedType, readonly [command: string, list: string]>> = {
  Wall: ['CreateWalls', 'wallsData'],
  Column: ['CreateColumns', 'columnsData'],
  Beam: ['CreateBeams', 'beamsData'],
  Slab: ['CreateSlabs', 'slabsData'],
  Roof: ['CreateRoofs', 'roofsData'],
  Zone: ['CreateZones', 'zonesData'],
  Door: ['CreateDoors', 'doorsData'],
  Window: ['CreateWindows', 'windowsData'],
  Object: ['CreateObjects', 'objectsData'],
  Lamp: ['CreateLamps', 'lampsData'],
  Line: ['CreateLineElements', 'linesData'],
  Arc: ['CreateArcs', 'arcsData'],
  Circle: ['CreateCircles', 'circlesData'],
  PolyLine: ['CreatePolylines', 'polylinesData'],
  Spline: ['CreateSplines', 'splinesData'],
  Hatch: ['CreateHatches', 'hatchesData'],
  Text: ['CreateTexts', 'textsData'],
  Hotspot: ['CreateHotspots', 'hotspotsData'],
  GridElement: ['CreateGridElements', 'gridElements'],
  Stair: ['CreateStairs', 'stairsData'],
  Railing: ['CreateRailings', 'railingsData'],
  CurtainWall: ['CreateCurtainWalls', 'curtainWallsData'],
  Shell: ['CreateShells', 'shellsData'],
  Mesh: ['CreateMeshes', 'meshesData'],
  Morph: ['CreateMorphs', 'morphsData'],
  Skylight: ['CreateSkylights', 'skylightsData'],
  Opening: ['PlaceOpenings', 'openingsData'],
  Worksheet: ['CreateWorksheetMarkers', 'worksheetMarkersData'],
  Dimension: ['CreateAssociativeDimensions', 'dimensionsData'],
  LevelDimension: ['CreateLevelDimensions', 'levelDimensionsData'],
  RadialDimension: ['CreateRadialDimensions', 'radialDimensionsData'],
  AngleDimension: ['CreateAngleDimensions', 'angleDimensionsData'],
  Label: ['CreateLabels', 'labelsData'],
};

/** Result for one requested element: its id, or the reason why it was not created. */
export type Made =
  { readonly id: string; readonly message?: never } | { readonly id: null; readonly message: string };

export interface Creation {
  /** Results in the order of the requested elements. */
  readonly made: readonly Made[];
  readonly warnings: readonly string[];
}

export async function createElements(
  archicad: EditedArchicad,
  type: CreatedType,
  items: readonly Fields[],
): Promise<Creation> {
  const known = createCommandByType[type];
  if (!known) throw new Error(`Dolva can’t create elements of type “${type}”.`);
  const [command, list] = known;
  const reply = await archicad.tapir(command, { [list]: items });
  const entries = itemsOf(reply.elements);
  return {
    made: items.map((_, index) => {
      const id = madeGuid(entries[index], 'elementId');
      return id === null ? { id, message: errorMessage(entries[index], NOT_CREATED) } : { id };
    }),
    warnings: itemsOf(reply.warnings).flatMap((warning) => filledText(warning) ?? []),
  };
}

export async function createElement(
  archicad: EditedArchicad,
  type: CreatedType,
  item: Fields,
): Promise<Made> {
  const { made } = await createElements(archicad, type, [item]);
  return made[0] ?? { id: null, message: NOT_CREATED };
}

/**
 * Returns the failures of a write that follows a creation as warnings, because they don't undo the creation.
 */
export async function refusalsOf(label: string, writing: Promise<PerIdOutcome>): Promise<readonly string[]> {
  try {
    const { failed } = await writing;
    return failed.map(({ message }) => `${label}: ${message}`);
  } catch (error) {
    return [`${label}: ${error instanceof Error ? error.message : String(error)}`];
  }
}

/**
 * Deletes an element that was recreated under a new id. If it can't be deleted, the new element is deleted
 * instead, because both must never exist together. Returns the reasons in that case.
 */
export async function deleteReplaced(
  archicad: EditedArchicad,
  old: string,
  now: string,
): Promise<readonly RefusedElement[]> {
  const { failed } = await archicad.run({ op: 'ac.delete', ids: [old] }).catch((error: unknown) => {
    // Without a response, the old element may already be deleted, and the new one may be all that is left.
    if (!(error instanceof ArchicadBridgeError) || error.code !== 'command_failed') throw error;
    return { failed: [{ id: old, message: error.reason }] };
  });
  if (failed.length > 0) await archicad.run({ op: 'ac.delete', ids: [now] });
  return failed;
}

/**
 * Returns an error message if a worksheet already uses one of the reference IDs, ignoring case, otherwise
 * null.
 */
export async function referenceIdRefusal(
  archicad: EditedArchicad,
  referenceIds: readonly string[],
): Promise<string | null> {
  const plain = (id: unknown) => (typeof id === 'string' ? id.trim().toLowerCase() : null);
  const reply = await archicad.tapir('GetDatabases', { types: ['Worksheet'] }).catch((): Fields => ({}));
  const used = new Set(recordsOf(reply.databases).map(({ referenceId }) => plain(referenceId)));
  const taken = referenceIds.find((id) => used.has(plain(id)));
  return taken === undefined ? null : `The ID ${taken} is used by another worksheet. Pick another one.`;
}
