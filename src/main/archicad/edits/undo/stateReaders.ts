import { guidOf, namedGuidOf } from '../../../../shared/cad/archicad/guids';
import {
  type ArchicadOp,
  type OpPoint,
  type SolidLink,
  UNDO_FAVORITE,
} from '../../../../shared/cad/archicad/operations';
import type { WitnessReference } from '../../../../shared/cad/plan';
import { isRecord } from '../../../../shared/isRecord';
import { fieldsOf, filledText, itemsOf, numberOr, recordsOf } from '../../../../shared/read';
import { elementsOf } from '../../bridge';
import { witnessReference } from '../../plan/details/dimension';
import type { EditedArchicad, OpPosition, Undoing } from '../kinds/operationKind';
import { elementId, exactPoint, perIdOutcome, readDetails, uniqueIds } from '../replies';

/*
 * These functions read the state of elements before an edit, in the form of the operation that restores it.
 * They return null if any value is uncertain, because a step that can't be undone is better than one that is
 * undone wrongly.
 */

type Fields = Readonly<Record<string, unknown>>;

const TEXT_RUN_FIELDS = [
  'text',
  'penIndex',
  'fontIndex',
  'fontName',
  'bold',
  'italic',
  'underline',
  'heightOverride',
  'effectStrikeout',
  'effectSuperscript',
  'effectSubscript',
  'effectProtected',
];

/** Style fields that change every run of a text when they are written for the whole text. */
const RUN_STYLE_FIELDS = [
  'penIndex',
  'fontIndex',
  'fontName',
  'bold',
  'italic',
  'underline',
  'height',
  'effectStrikeout',
  'effectSuperscript',
  'effectSubscript',
  'effectProtected',
];

const HEIGHT_FIELDS = ['height', 'relativeTopStory', 'topOffset'];
const DISPLAY_FIELDS = ['displayOption', 'viewDepthLimitation'];
const STRUCTURE_FIELDS = ['structureType', 'compositeId', 'buildingMaterialId', 'profileId', 'thickness'];

/**
 * Returns the current values of all fields that an `ac.modify` will write, based on the element's entry of
 * `readDetails`. Returns null if one of them can't be restored.
 */
export function snapshotModifyFields(type: string, fields: Fields, entry: Fields | undefined): Fields | null {
  if (!entry || !isRecord(entry.details)) return null;
  const { details } = entry;
  const open = new Set(Object.keys(fields));
  const old: Record<string, unknown> = {};
  const writes = (names: readonly string[]) => names.some((name) => open.has(name));
  const take = (current: Fields, closed: readonly string[]) => {
    Object.assign(old, current);
    for (const name of closed) open.delete(name);
  };
  if (type === 'Hatch') {
    for (const name of open) take(currentHatchField(name, details, entry), [name]);
  }
  if ((type === 'Wall' || type === 'Slab') && writes(['structureType'])) {
    const alsoWritten = type === 'Wall' ? [...HEIGHT_FIELDS, 'referenceLineLocation'] : [];
    take(currentStructure(type, details, fields), [...STRUCTURE_FIELDS, ...alsoWritten]);
  }
  if (type === 'Wall' && writes(HEIGHT_FIELDS)) take(currentHeight(details, fields), HEIGHT_FIELDS);
  if (type === 'Wall' && writes(DISPLAY_FIELDS)) {
    // Archicad reports this value, but doesn't accept it.
    if (details.displayOption === 'CutAll') return null;
    const { displayOption, viewDepthLimitation } = details;
    take({ displayOption, viewDepthLimitation }, DISPLAY_FIELDS);
  }
  // These positions include a height, which has to be restored even if the edit doesn't set it.
  const positionField =
    type === 'Text' ? 'coordinate' : type === 'Object' || type === 'Lamp' ? 'coordinates' : '';
  if (writes([positionField]))
    take({ [positionField]: currentFieldValue(type, positionField, details, entry) }, [positionField]);
  const content = type === 'Text' || type === 'Label' ? currentTextContent(details, fields) : null;
  if (content) take(content, ['text', 'runs']);
  for (const name of open) {
    old[name] = sameParts(currentFieldValue(type, name, details, entry), fields[name]);
  }
  return Object.values(old).includes(undefined) ? null : old;
}

/** Returns only the parts of a record that the edit writes, or undefined if one of them is unknown. */
function sameParts(current: unknown, written: unknown): unknown {
  if (!isRecord(current) || !isRecord(written) || 'overridden' in current) return current;
  const parts = Object.keys(written).map((name) => [name, current[name]] as const);
  return parts.some(([, value]) => value === undefined) ? undefined : Object.fromEntries(parts);
}

function currentFieldValue(type: string, name: string, details: Fields, entry: Fields): unknown {
  if (name === 'floorIndex') return entry.floorIndex;
  if (type === 'Wall' && name === 'thickness') return wallThickness(details);
  if ((type === 'Object' || type === 'Lamp') && name === 'coordinates') return details.origin;
  if (type === 'Slab' && name === 'zCoordinate') return details.zCoordinate ?? details.level;
  if (type === 'Text' && name === 'coordinate') {
    const at = exactPoint(details.position);
    return at ? { x: at[0], y: at[1], z: numberOr(details.zCoordinate, 0) } : undefined;
  }
  return details[name];
}

/** Returns undefined for a tapered wall, which has no single thickness. */
const wallThickness = ({ begThickness, endThickness }: Fields): unknown =>
  begThickness === endThickness ? begThickness : undefined;

/**
 * Returns what defines the height: a fixed value, or the story above that the wall is linked to. If the edit
 * links the wall to a story, the result also removes that link.
 */
function currentHeight({ height, relativeTopStory, topOffset }: Fields, written: Fields): Fields {
  if (numberOr(relativeTopStory, 0) !== 0) return { relativeTopStory, topOffset };
  return 'relativeTopStory' in written ? { height, relativeTopStory: 0 } : { height };
}

function currentStructure(type: 'Wall' | 'Slab', details: Fields, written: Fields): Fields {
  const { structureType, compositeId, profileId, buildingMaterialId, thickness } = details;
  const isWall = type === 'Wall';
  const structure =
    structureType === 'Composite'
      ? { structureType, compositeId }
      : structureType === 'Profile'
        ? { structureType, profileId }
        : {
            structureType: 'Basic',
            buildingMaterialId,
            thickness: isWall ? wallThickness(details) : thickness,
          };
  const { referenceLineLocation } = details;
  return isWall ? { ...structure, ...currentHeight(details, written), referenceLineLocation } : structure;
}

/**
 * Returns the values that restore one field of a fill. The fill may come from a building material, and a
 * colour may override the pen.
 */
function currentHatchField(name: string, details: Fields, entry: Fields): Fields {
  const { buildingMaterialId, fillPenIndex, foregroundColor, fillBackgroundPenIndex, backgroundColor } =
    details;
  if ((name === 'fillId' || name === 'buildingMaterialId') && namedGuidOf(buildingMaterialId)) {
    return { buildingMaterialId };
  }
  if (name === 'fillPenIndex' || name === 'foregroundColor') {
    return { fillPenIndex, ...(foregroundColor !== undefined && { foregroundColor }) };
  }
  if (name === 'fillBackgroundPenIndex' || name === 'backgroundColor') {
    return { fillBackgroundPenIndex, ...(backgroundColor !== undefined && { backgroundColor }) };
  }
  return { [name]: currentFieldValue('Hatch', name, details, entry) };
}

/** Returns the runs of a text that have a style of their own, in the format for writing them. */
export const currentTextRuns = ({ runs }: Fields): readonly Fields[] =>
  recordsOf(runs).map((run) =>
    Object.fromEntries(
      TEXT_RUN_FIELDS.flatMap((name) => (run[name] === undefined ? [] : [[name, run[name]]])),
    ),
  );

/** Returns null if the edit doesn't change the content. */
function currentTextContent(details: Fields, { text: newText, runs: newRuns, style }: Fields): Fields | null {
  const runs = currentTextRuns(details);
  const restyles = isRecord(style) && runs.length > 1 && RUN_STYLE_FIELDS.some((name) => name in style);
  if (newText === undefined && newRuns === undefined && !restyles) return null;
  const { text, rawText } = details;
  const hasOtherText = typeof rawText === 'string' && rawText !== text && runs.length === 1;
  if (runs.length > 0 && !hasOtherText) return { runs };
  return { text: [rawText, text].find((content) => typeof content === 'string') };
}

/** Stores all settings of the elements as favorites in the project, from which undo restores them. */
export async function favoriteSnapshot(
  archicad: EditedArchicad,
  ids: readonly string[],
  { key8, index }: OpPosition,
): Promise<Undoing | null> {
  const names = ids.map((_, elementIndex) => `${UNDO_FAVORITE}${key8} ${index}.${elementIndex}`);
  const favoritesFromElements = ids.map((id, elementIndex) => ({
    ...elementId(id),
    favorite: names[elementIndex],
  }));
  const reply = await archicad
    .tapir('CreateFavoritesFromElements', { favoritesFromElements })
    .catch(() => null);
  if (!reply) return null;
  const { ok: saved, failed } = perIdOutcome(reply, names);
  return {
    cleanup: saved.length > 0 ? [{ op: 'ac.favorites.delete', names: saved }] : [],
    undo: (result) => {
      if (failed.length > 0) return null;
      const changed = new Set(uniqueIds(result.ok));
      return ids.flatMap((id, elementIndex): ArchicadOp[] => {
        const favorite = names[elementIndex];
        if (favorite === undefined || !changed.has(id)) return [];
        const all = { applySettings: true, applyClassifications: true };
        return [
          { op: 'ac.favorite', ids: [id], favorite, ...all, applyCategories: true, applyProperties: true },
        ];
      });
    },
  };
}

const DIMENSION_SETTINGS = [
  'appearance',
  'linePen',
  'markerType',
  'markerPen',
  'markerSize',
  'witnessForm',
  'witnessVal',
  'textPosition',
  'textHeight',
  'textPen',
  'textFont',
  'textFrame',
];

/** Data for creating a dimension. */
export type DimensionItem = {
  readonly points: readonly {
    readonly at: OpPoint;
    readonly element?: string;
    readonly ref?: WitnessReference;
  }[];
  readonly direction: OpPoint;
  /** A point on the dimension line. */
  readonly linePos: OpPoint;
  readonly settings?: Fields;
  readonly layerIndex?: number;
  readonly floorIndex?: number;
};

async function readDimensions(archicad: EditedArchicad, ids: readonly string[]): Promise<readonly unknown[]> {
  const { dimensionsData } = await archicad.tapir('GetDimensionData', { elements: elementsOf(ids) });
  return itemsOf(dimensionsData);
}

/** Returns the data for recreating a dimension, or null if it can't be read. */
export async function readDimensionForReplace(
  archicad: EditedArchicad,
  id: string,
): Promise<DimensionItem | null> {
  const [data] = await readDimensions(archicad, [id]);
  const header = (await readDetails(archicad, [id], ['layerIndex', 'floorIndex'])).get(id);
  if (!isRecord(data) || data.error) return null;
  const direction = exactPoint(data.direction);
  const linePos = exactPoint(data.dimensionLinePosition);
  if (!direction || !linePos) return null;
  const layerIndex = numberOr(header?.layerIndex, undefined);
  const floorIndex = numberOr(header?.floorIndex, undefined);
  return {
    points: recordsOf(data.witnessPoints).flatMap((witness) => {
      const at = exactPoint(witness.coordinate);
      const element = namedGuidOf(witness.baseElementId);
      return at ? [{ at, ...(element && { element, ref: witnessReference(witness) }) }] : [];
    }),
    direction,
    linePos,
    settings: dimensionSettingsOf(data),
    ...(layerIndex !== undefined && { layerIndex }),
    ...(floorIndex !== undefined && { floorIndex }),
  };
}

function dimensionSettingsOf({ settings }: Fields): Fields {
  const all = fieldsOf(settings);
  return Object.fromEntries(
    DIMENSION_SETTINGS.flatMap((name) => (all[name] === undefined ? [] : [[name, all[name]]])),
  );
}

/** Returns the current values of all fields that an `ac.modify` will write to dimensions. */
export async function readDimensionSettings(
  archicad: EditedArchicad,
  ids: readonly string[],
  fields: Fields,
): Promise<ReadonlyMap<string, Fields> | null> {
  const dimensions = await readDimensions(archicad, ids);
  const headers = 'layerIndex' in fields ? await readDetails(archicad, ids, ['layerIndex']) : null;
  const all = new Map<string, Fields>();
  for (const [index, id] of ids.entries()) {
    const data = dimensions[index];
    if (!isRecord(data) || data.error) return null;
    const current: Fields = {
      ...dimensionSettingsOf(data),
      referencePoint: data.dimensionLinePosition,
      direction: data.direction,
      layerIndex: headers?.get(id)?.layerIndex,
    };
    const old = Object.keys(fields).map((name) => [name, current[name]] as const);
    if (old.some(([, value]) => value === undefined)) return null;
    all.set(id, Object.fromEntries(old));
  }
  return all;
}

export const solidLinkKey = ({ target, operator }: Pick<SolidLink, 'target' | 'operator'>): string =>
  `${target}|${operator}`;

/** Returns the links whose target is one of the elements, keyed by `solidLinkKey`. */
export async function readSolidLinks(
  archicad: EditedArchicad,
  targets: readonly string[],
): Promise<ReadonlyMap<string, Pick<SolidLink, 'operation' | 'skipHoles'>>> {
  const ids = uniqueIds(targets);
  if (ids.length === 0) return new Map();
  const reply = await archicad.tapir('GetSolidElementLinks', { elements: elementsOf(ids) });
  const entries = itemsOf(reply.solidLinks);
  return new Map(
    ids.flatMap((target, index) => {
      const entry = entries[index];
      const links = recordsOf(isRecord(entry) ? entry.solidLinksWithTheGivenTarget : null);
      return links.map(({ operatorId, operation, linkFlags }) => {
        const skipHoles = isRecord(linkFlags) && linkFlags.skipPolygonHoles === true;
        const key = solidLinkKey({ target, operator: guidOf(operatorId) ?? '' });
        return [key, { operation: filledText(operation), skipHoles }] as const;
      });
    }),
  );
}
