import type { ArchicadOp } from '../../../../shared/cad/archicad/operations';
import { isRecord } from '../../../../shared/isRecord';
import { fieldsOf, textOr } from '../../../../shared/read';
import { geometrySnapshotFields } from '../kinds/elementTypes';
import type { EditedArchicad } from '../kinds/operationKind';
import { readDetails, readModificationStamps, uniqueIds } from '../replies';
import { archicadOpTouchedIds } from '../sequence';
import { snapshotModifyFields } from './stateReaders';
import type { UndoStep } from './undoSteps';

type Fields = Readonly<Record<string, unknown>>;

/** Elements as a step has left them, keyed by id: their details, or only the `STAMP` of each if there are many. */
export type ElementsAsLeft = ReadonlyMap<string, Fields>;

/**
 * Maximum number of elements whose details are read after a step. Reading more would delay the next step
 * noticeably, but modification stamps take hardly any time.
 */
const MAX_DETAILS = 500;
const STAMP = 'modiStamp';
/** Largest difference in metres or radians between values that count as equal. */
const ROUNDING_ERROR = 0.0001;

const DETAILS = ['type', 'id', 'floorIndex', 'layerIndex', 'drawIndex', 'details'] as const;

/** Fields that change when an element is moved, turned or reshaped. */
const GEOMETRY = new Set([
  ...Object.values(geometrySnapshotFields).flat(),
  'angle',
  'axisRotationAngle',
  'baseLinePoints',
  'centerOffset',
  'level',
  'midCoordinate',
  'polygonCoordinates',
  'position',
  'referenceLine',
  'reflected',
  'xAxis',
  'yAxis',
  'zAxis',
  'zCoordinate',
]);

/** Whether only the modification stamps are known. Any later edit can change them, also of connected elements. */
export const hasOnlyStamps = (left: ElementsAsLeft): boolean => {
  const [entry] = left.values();
  return entry !== undefined && STAMP in entry;
};

/**
 * Reads elements of the active window. Returns nothing if Archicad can't be asked. The journal then decides
 * whether others have changed them.
 */
export async function readElementsAsLeft(
  archicad: EditedArchicad,
  ids: readonly string[],
  onlyStamps = ids.length > MAX_DETAILS,
): Promise<ElementsAsLeft> {
  if (ids.length === 0) return new Map();
  try {
    if (onlyStamps) {
      const stamps = await readModificationStamps(archicad, uniqueIds(ids));
      return new Map([...stamps].map(([id, stamp]) => [id, { [STAMP]: stamp }]));
    }
    const entries = await readDetails(archicad, uniqueIds(ids), DETAILS);
    // Archicad may leave out details of elements in other windows.
    return new Map([...entries].filter(([, { fromOtherDatabase }]) => fromOtherDatabase !== true));
  } catch (error) {
    console.warn('[archicad] elements of a step not read', error);
    return new Map();
  }
}

/**
 * Finds out whether others have changed what the operations of an undo or redo will overwrite. Returns null if
 * the details of the elements can't tell, because they don't contain everything that the operations change. The
 * journal then has to decide.
 */
export async function isChangedSinceLeft(
  archicad: EditedArchicad,
  { databaseId, left }: Pick<UndoStep, 'databaseId' | 'left'>,
  operations: readonly ArchicadOp[],
): Promise<boolean | null> {
  const onlyStamps = hasOnlyStamps(left);
  const read = (edited: EditedArchicad) => readElementsAsLeft(edited, [...left.keys()], onlyStamps);
  const now = await (databaseId === undefined ? read(archicad) : archicad.inWorksheet(databaseId, read));
  // Archicad may keep the stamp of an element when its properties change.
  let isCertain = !onlyStamps;
  for (const op of operations) {
    for (const id of archicadOpTouchedIds(op)) {
      const before = left.get(id);
      const current = now.get(id);
      const part = before && current && overwrittenBy(op, before);
      if (part && !isSame(part, overwrittenBy(op, current))) return true;
      // An element also has properties and other data that its details don't contain.
      if (!part || op.op === 'ac.delete') isCertain = false;
    }
  }
  return isCertain ? false : null;
}

/** Returns the part of an element's details that the operation overwrites, or null if they don't contain it. */
function overwrittenBy(op: ArchicadOp, entry: Fields): unknown {
  if (STAMP in entry) return entry[STAMP];
  switch (op.op) {
    case 'ac.move':
    case 'ac.rotate':
    case 'ac.mirror':
    case 'ac.geom': {
      const geometry = Object.entries(fieldsOf(entry.details)).filter(([name]) => GEOMETRY.has(name));
      return geometry.length > 0 ? geometry : null;
    }
    case 'ac.modify':
      return snapshotModifyFields(textOr(entry.type, op.elementType), op.fields, entry);
    case 'ac.header':
      return Object.keys(op.set).map((name) => entry[name]);
    case 'ac.delete': {
      // The position in the drawing order also changes when other elements are created.
      const { drawIndex, ...content } = entry;
      return content;
    }
    default:
      return null;
  }
}

/**
 * Whether two values are equal except for rounding errors, which remain when a change is undone. Rounded values
 * can't be compared instead, because such an error may also change the last digit.
 */
function isSame(one: unknown, other: unknown): boolean {
  if (typeof one === 'number' && typeof other === 'number') return Math.abs(one - other) < ROUNDING_ERROR;
  if (Array.isArray(one) && Array.isArray(other)) {
    return one.length === other.length && one.every((item, index) => isSame(item, other[index]));
  }
  if (!isRecord(one) || !isRecord(other)) return one === other;
  return Object.keys({ ...one, ...other }).every((name) => isSame(one[name], other[name]));
}
