import { guidOf } from '../../../shared/cad/archicad/guids';
import { isRecord } from '../../../shared/isRecord';
import { filledOr, textOr } from '../../../shared/read';
import { elementGuids, elementsOf } from '../bridge';
import { askInBatches, ignoreFailure, type PlanCommandClient } from './client';

const setOf = (names: string): ReadonlySet<string> => new Set(names.trim().split(/\s+/));

export const ALWAYS_DETAILED = setOf(`
  Door Window Skylight Zone Slab Column Beam Object Lamp Stair Roof Mesh Line Arc Circle Text Label Hatch
  PolyLine CurtainWall Morph`);

/** Types whose details are also read for an index, which contains everything. */
export const DETAILED_FOR_ALL = setOf(`
  Wall PolyLine Spline Hotspot LevelDimension CurtainWall CurtainWallSegment Railing Skylight Opening
  GridElement Detail Worksheet Drawing CutPlane Elevation InteriorElevation ChangeMarker Picture Camera CamSet
  ColumnSegment BeamSegment CurtainWallPanel CurtainWallFrame`);

/** Types whose details only Dolva's own add-on provides. */
export const DETAILED_BY_PLUGIN = setOf('Wall Spline Worksheet Hotspot LevelDimension');

/** Types that Archicad cuts at the height of the floor plan. */
export const WITH_POLYGONS = setOf('Wall Column Beam Slab Roof Shell Mesh Morph CurtainWall Stair');

/**
 * Types whose appearance depends on library parts, or on settings that no command returns. For these,
 * Archicad's own drawing is used.
 */
export const DRAWN_BY_ARCHICAD = setOf(`
  Object Lamp Door Window Skylight Opening Zone Stair Railing CurtainWall Line Arc Circle PolyLine Spline Hatch
  Text Label Hotspot Picture Dimension LevelDimension RadialDimension AngleDimension GridElement CutPlane
  Elevation InteriorElevation Detail Worksheet ChangeMarker CamSet Camera`);

/** Types that are parts of other elements. Archicad lists them next to the whole element. */
export const SUB_ELEMENTS = setOf(`
  ColumnSegment BeamSegment CurtainWallSegment CurtainWallFrame CurtainWallPanel CurtainWallJunction
  CurtainWallAccessory StairStructure Riser Tread RailingSegment RailingNode RailingPost RailingRail
  RailingHandrail RailingToprail RailingBaluster RailingBalusterSet RailingPanel RailingPattern RailingInnerPost
  RailingEndFinish RailingRailEnd RailingHandrailEnd RailingToprailEnd RailingRailConnection
  RailingHandrailConnection RailingToprailConnection`);

export const FROM_LIBRARY = setOf('Object Lamp Door Window Skylight');

/** Types that are looked up one by one if Archicad doesn't return the types of all elements. */
const SCANNED = new Set([...ALWAYS_DETAILED, ...WITH_POLYGONS, 'PolyLine', 'Spline', 'Railing', 'Opening']);

export const TYPES_AT_ONCE = 250;

/**
 * Returns the types of elements as far as Archicad reports them. With `scan`, missing ones are looked up type
 * by type, which takes some 30 requests.
 */
export async function readElementTypes(
  client: PlanCommandClient,
  guids: readonly string[],
  scan = true,
): Promise<Map<string, string>> {
  const types = new Map<string, string>();
  const ask = async (batch: readonly string[]) => {
    const { typesOfElements, types: listed } = await client.official('GetTypesOfElements', {
      elements: elementsOf(batch),
    });
    return typesOfElements ?? listed;
  };
  await ignoreFailure(() =>
    askInBatches(guids, TYPES_AT_ONCE, ask, (guid, answer) => {
      const found = isRecord(answer?.typeOfElement) ? answer.typeOfElement : {};
      const type = filledOr(found.elementType, textOr(answer?.elementType, ''));
      if (type) types.set(spelledAs(guid, guidOf(found.elementId)), type);
    }),
  );
  if (!scan || types.size >= guids.length) return types;
  for (const elementType of SCANNED) {
    await ignoreFailure(async () => {
      const { elements } = await client.tapir('GetElementsByType', { elementType });
      for (const guid of elementGuids(elements)) if (!types.has(guid)) types.set(guid, elementType);
    });
  }
  return types;
}

/**
 * Returns the GUID as it was requested. Archicad's own commands and those of the add-on may write the same
 * GUID in different cases.
 */
const spelledAs = (asked: string, answered: string | null): string =>
  answered === null || answered.toUpperCase() === asked.toUpperCase() ? asked : answered;

/**
 * Looks up the types that are still missing. Throws if that fails, because a plan can't be read without them.
 */
export async function completeElementTypes(
  client: PlanCommandClient,
  guids: readonly string[],
  types: Map<string, string>,
): Promise<void> {
  const missing = guids.filter((guid) => !types.has(guid));
  const ask = async (batch: readonly string[]) =>
    (await client.tapir('GetDetailsOfElements', { elements: elementsOf(batch), fields: ['type'] }))
      .detailsOfElements;
  await askInBatches(missing, TYPES_AT_ONCE, ask, (guid, answer) => {
    const type = textOr(answer?.type, '');
    if (type) types.set(guid, type);
  });
}
