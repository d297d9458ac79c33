import { type PlanRing, WORKSHEET_STORY } from '../../../../../shared/cad/plan';
import { arcSegmentsOf } from '../../../../../shared/geometry/arcs';
import { filledText, number } from '../../../../../shared/read';
import { STRUCTURE_PREFIX } from '../../fields/choices';
import { roundCoord, roundPoint } from '../../geometry/points';
import type { PayloadContext } from './placeElements';

/**
 * The functions in this file build parts of the data for new elements. Fields that are undefined are not sent
 * to Archicad.
 */

type Fields = Readonly<Record<string, unknown>>;

/** Returns the absolute height in metres for a setting that is relative to the story. */
export function heightOf<Name extends string>(
  { story, values, resolved }: PayloadContext<Name>,
  key: NoInfer<Name>,
): number {
  return roundCoord(story.level + (number(values[key]) ?? number(resolved[key]) ?? 0));
}

export const layerAndFavorite = ({ values }: PayloadContext<'layerIndex'>) => ({
  layerIndex: number(values.layerIndex),
  favoriteName: filledText(values.favoriteName),
});

/** Returns a closed outline in Archicad's format, which repeats the first point at the end. */
export const polygonPayload = (points: PlanRing, arcs: readonly number[]) => ({
  polygonCoordinates: [...points, ...points.slice(0, 1)].map(roundPoint),
  ...arcsPayload('polygonArcs', arcs),
});

export function arcsPayload(
  key: 'arcs' | 'polygonArcs',
  arcs: readonly number[],
): { readonly arcs?: unknown; readonly polygonArcs?: unknown } {
  const curved = arcSegmentsOf(arcs);
  return curved.length > 0 ? { [key]: curved } : {};
}

/**
 * Sets the layer of a new element. Older plugins create it on the default layer of Archicad's tool, so that
 * it has to be moved to its layer afterwards.
 */
export function layerPayload(
  { values, keepsOpeningDefaults }: PayloadContext<'layerIndex'>,
  post: Fields = {},
) {
  const layerIndex = number(values.layerIndex);
  const isLater = layerIndex !== undefined && !keepsOpeningDefaults;
  const steps = isLater ? { header: { layerIndex }, ...post } : post;
  return {
    ...(layerIndex !== undefined && !isLater && { layerIndex }),
    ...(Object.keys(steps).length > 0 && { post: steps }),
  };
}

const STRUCTURE_IDS = {
  Basic: 'buildingMaterialId',
  Composite: 'compositeId',
  Profile: 'profileId',
} as const;

type StructureField = 'structureType' | (typeof STRUCTURE_IDS)[keyof typeof STRUCTURE_IDS];

/**
 * Converts a choice such as "composite:" followed by a GUID. Without a choice, a thickness makes the
 * structure basic.
 */
export function structurePayload(
  choice: unknown,
  thickness?: number,
): { readonly [Name in StructureField]?: unknown } {
  const [prefix, guid] = filledText(choice)?.split(':') ?? [];
  if (prefix === undefined) return thickness === undefined ? {} : { structureType: 'Basic' };
  for (const structureType of ['Basic', 'Composite', 'Profile'] as const) {
    if (prefix === STRUCTURE_PREFIX[structureType]) {
      return { structureType, [STRUCTURE_IDS[structureType]]: { guid } };
    }
  }
  return {};
}

/** Returns the fields that all drafting elements have in common. In a worksheet they belong to no story. */
export const draftingPayload = (context: PayloadContext<'layerIndex'>) => ({
  ...(context.story.index !== WORKSHEET_STORY && { floorInd: context.story.index }),
  ...layerAndFavorite(context),
});

/** Returns the fields that radial and angle dimensions have in common. */
export const dimensionPayload = (
  context: PayloadContext<'layerIndex' | 'linePen' | 'textHeight' | 'textPen'>,
) => ({
  ...(context.story.index !== WORKSHEET_STORY && { floorIndex: context.story.index }),
  ...layerAndFavorite(context),
  linePen: number(context.values.linePen),
  textHeight: number(context.values.textHeight),
  textPen: number(context.values.textPen),
});

export function linePenAndType({ values }: PayloadContext<'linePenIndex' | 'lineTypeId'>) {
  const guid = filledText(values.lineTypeId);
  return { linePenIndex: number(values.linePenIndex), lineTypeId: guid && { guid } };
}
