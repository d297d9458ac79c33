import type { ArchicadOp, RefusedElement } from '../../../../shared/cad/archicad/operations';
import { isRecord } from '../../../../shared/isRecord';
import { fieldsOf, filledText, numberOr, recordsOf } from '../../../../shared/read';
import { exactPoint, type PerIdOutcome, readDetails } from '../replies';
import { restoring } from '../undo/inverses';
import { currentTextRuns, readDimensionSettings, snapshotModifyFields } from '../undo/stateReaders';
import { createElement, deleteReplaced } from './createElements';
import { type ElementChange, modifyElements } from './elementTypes';
import type { EditedArchicad, OperationKinds, OpResult } from './operationKind';

type Fields = Readonly<Record<string, unknown>>;
type Modification = ArchicadOp<'ac.modify'>;

/** Archicad's error message for a text that can't be changed, but can be recreated. */
const TEXT_REFUSED = 'Failed to modify the Text.';

export const modification = {
  'ac.modify': {
    showsInElements: true,
    touches: ({ ids, hostIds = [] }) => [...ids, ...hostIds],
    async run(archicad, op) {
      const { elementType, ids, fields } = op;
      const refusal = modifyRefusal(elementType, fields);
      if (refusal !== null) return { failed: ids.map((id) => ({ id, message: refusal })) };
      if (elementType === 'Wall' && 'viewDepthLimitation' in fields && 'displayOption' in fields) {
        return modifyWallDisplay(archicad, ids, fields);
      }
      const outcome = await modifyElements(archicad, elementType, await modifyFieldsPerElement(archicad, op));
      return elementType === 'Text' ? withTextsMadeAgain(archicad, fields, outcome) : outcome;
    },
    async inverse({ elementType, ids, fields }, archicad) {
      const old =
        elementType === 'Dimension'
          ? await readDimensionSettings(archicad, ids, fields)
          : await readSettings(archicad, elementType, ids, fields);
      return (
        old && restoring(old, (of, values) => ({ op: 'ac.modify', elementType, ids: of, fields: values }))
      );
    },
  },
} satisfies Partial<OperationKinds>;

async function readSettings(
  archicad: EditedArchicad,
  type: string,
  ids: readonly string[],
  fields: Fields,
): Promise<ReadonlyMap<string, Fields> | null> {
  const entries = await readDetails(archicad, ids);
  const old = new Map<string, Fields>();
  for (const id of ids) {
    const values = snapshotModifyFields(type, fields, entries.get(id));
    if (!values) return null;
    old.set(id, values);
  }
  return old;
}

const UNCHANGEABLE: Readonly<Partial<Record<string, string>>> = {
  LevelDimension: 'Level Dimension',
  RadialDimension: 'Radial Dimension',
  AngleDimension: 'Angle Dimension',
};

/** Returns the reason why Archicad can't make the change, or null if it can. */
function modifyRefusal(type: string, fields: Fields): string | null {
  if ((type === 'Door' || type === 'Window') && 'revealDepthOffset' in fields) {
    return 'Archicad takes a reveal depth only once, so Dolva does not change it.';
  }
  if (type === 'Wall' && fields.displayOption === 'CutAll') {
    return 'Archicad does not take Symbolic Cut from the Archicad plugin.';
  }
  const name = UNCHANGEABLE[type];
  return name === undefined
    ? null
    : `The Archicad plugin cannot change a placed ${name}: Drag, Rotate, Mirror and Delete work.`;
}

/**
 * Writes the view depth separately, after the display option that it depends on. If it is refused, the other
 * changes remain.
 */
async function modifyWallDisplay(
  archicad: EditedArchicad,
  ids: readonly string[],
  { viewDepthLimitation, ...fields }: Fields,
): Promise<PerIdOutcome> {
  const same = (of: readonly string[], written: Fields) => of.map((id) => ({ id, fields: written }));
  const { ok, failed } = await modifyElements(archicad, 'Wall', same(ids, fields));
  if (ok.length === 0) return { ok, failed };
  const second = await modifyElements(archicad, 'Wall', same(ok, { viewDepthLimitation }));
  return { ok, failed: [...failed, ...second.failed] };
}

/** Returns the fields to write for each element. Objects that are moved in the plan keep their own height. */
async function modifyFieldsPerElement(
  archicad: EditedArchicad,
  { elementType, ids, fields }: Modification,
): Promise<readonly ElementChange[]> {
  const { coordinates } = fields;
  const isPlaced = elementType === 'Object' || elementType === 'Lamp';
  if (!isPlaced || !isRecord(coordinates) || coordinates.z !== undefined) {
    return ids.map((id) => ({ id, fields }));
  }
  const entries = await readDetails(archicad, ids, ['details']);
  return ids.map((id) => {
    const details = entries.get(id)?.details;
    const origin = fieldsOf(fieldsOf(details).origin);
    return { id, fields: { ...fields, coordinates: { ...coordinates, z: origin.z } } };
  });
}

async function withTextsMadeAgain(
  archicad: EditedArchicad,
  fields: Fields,
  { ok, failed }: PerIdOutcome,
): Promise<Partial<OpResult>> {
  const isOther = ({ message }: RefusedElement) => message !== TEXT_REFUSED;
  const ids = failed.filter((each) => !isOther(each)).map(({ id }) => id);
  if (ids.length === 0) return { ok, failed };
  const again = await textModifyByRecreate(archicad, ids, fields);
  return {
    ok: [...ok, ...again.ok],
    failed: [...failed.filter(isOther), ...again.failed],
    created: again.replaced.map(([, now]) => now),
    replaced: again.replaced,
  };
}

/** Recreates texts with the change applied, because Archicad can only change texts with a single line. */
async function textModifyByRecreate(
  archicad: EditedArchicad,
  ids: readonly string[],
  fields: Fields,
): Promise<PerIdOutcome & Pick<OpResult, 'replaced'>> {
  const entries = await readDetails(archicad, ids);
  const ok: string[] = [];
  const failed: RefusedElement[] = [];
  const replaced: (readonly [string, string])[] = [];
  for (const id of ids) {
    const item = changedText(entries.get(id), fields, archicad.isWorksheet);
    const made = item && (await createElement(archicad, 'Text', item));
    if (!made?.id) {
      failed.push({ id, message: TEXT_REFUSED });
      continue;
    }
    const refusals = await deleteReplaced(archicad, id, made.id);
    failed.push(...refusals);
    if (refusals.length > 0) continue;
    ok.push(id);
    replaced.push([id, made.id]);
  }
  return { ok, failed, replaced };
}

/**
 * Returns the data for recreating a text with the change applied. Returns null if the text has only one line,
 * because the change then failed for another reason.
 */
function changedText(entry: Fields | undefined, fields: Fields, isWorksheet: boolean): Fields | null {
  const { details, floorIndex, layerIndex, id } = entry ?? {};
  const position = isRecord(details) ? exactPoint(details.position) : null;
  if (!isRecord(details) || !position) return null;
  const content = [details.rawText, details.text].find((text) => typeof text === 'string');
  const written = [fields.text, ...recordsOf(fields.runs).map(({ text }) => text), content];
  if (!written.some((text) => typeof text === 'string' && /[\r\n]/.test(text))) return null;
  const [x, y] = position;
  const style = fieldsOf(fields.style);
  return {
    coordinate: isRecord(fields.coordinate)
      ? fields.coordinate
      : { x, y, z: numberOr(details.zCoordinate, 0) },
    ...(newContent(fields) ?? keptContent(details, content, style)),
    style: { ...keptStyle(details), ...style },
    ...(!isWorksheet && typeof floorIndex === 'number' && { floorIndex }),
    ...(typeof layerIndex === 'number' && { layerIndex }),
    ...(filledText(id) && { id }),
  };
}

function newContent({ runs, text }: Fields): Fields | null {
  if (runs !== undefined) return { runs };
  return text === undefined ? null : { text };
}

/**
 * Returns the existing content. Runs with a style of their own keep it, except for what the change sets for
 * the whole text.
 */
function keptContent(details: Fields, content: unknown, style: Fields): Fields {
  const withPlainLines = (text: unknown) => (typeof text === 'string' ? text.replace(/\r\n?/g, '\n') : text);
  const runs = currentTextRuns(details);
  if (runs.length === 0) return { text: withPlainLines(content) };
  const isSet = (name: string) => (name === 'heightOverride' ? 'height' : name) in style;
  return {
    runs: runs.map((run) => ({
      ...Object.fromEntries(Object.entries(run).filter(([name]) => !isSet(name))),
      text: withPlainLines(runs.length === 1 ? content : run.text),
    })),
  };
}

const TEXT_STYLE_FIELDS = [
  'penIndex',
  'fontIndex',
  'fontName',
  'bold',
  'italic',
  'underline',
  'justification',
  'height',
  'spacing',
  'angle',
  'effectStrikeout',
  'effectSuperscript',
  'effectSubscript',
  'effectProtected',
  'widthFactor',
  'charSpaceFactor',
  'fixedSize',
  'usedContour',
  'usedFill',
  'contourPenIndex',
  'fillPenIndex',
  'anchor',
  'fixedAngle',
  'contourOffset',
  'flipEnabled',
  'textFrameShape',
  'textFrameSizeFixed',
  'textFrameFixedWidth',
  'textFrameFixedHeight',
];

export const keptStyle = ({ style }: Fields): Fields =>
  Object.fromEntries(Object.entries(fieldsOf(style)).filter(([name]) => TEXT_STYLE_FIELDS.includes(name)));
