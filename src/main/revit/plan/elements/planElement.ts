import type { PlanElement } from '../../../../shared/cad/plan';
import { fieldsOf, numberOr, textOr } from '../../../../shared/read';
import type { PlanContext } from '../stories';
import { boxOf, type Fields, pointOf } from '../values';
import {
  readCloud,
  readDetailLine,
  readDimension,
  readGrid,
  readRegion,
  readSpot,
  readTag,
  readText,
} from './annotations';
import { readColumn, readOpening, readPlate, readRailing, readRoom, readStair, readWall } from './building';
import { readBeamOrRun, readInstance } from './services';
import { colourOf, type ElementParts, type ElementSource } from './source';

interface Kind {
  /** Drawing order: elements with a higher value are drawn later. */
  readonly drawIndex: number;
  /** Returns null for an element with too little data to be drawn. */
  readonly read: (source: ElementSource) => ElementParts | null;
}

const KINDS: ReadonlyMap<unknown, Kind> = new Map<unknown, Kind>([
  ['room', { drawIndex: 0, read: readRoom('revit:room') }],
  ['space', { drawIndex: 0, read: readRoom('revit:space') }],
  ['floor', { drawIndex: 1, read: readPlate('floor') }],
  ['ceiling', { drawIndex: 1, read: readPlate('ceiling') }],
  ['roof', { drawIndex: 1, read: readPlate('roof') }],
  ['stair', { drawIndex: 1, read: readStair }],
  ['wall', { drawIndex: 2, read: readWall }],
  ['column', { drawIndex: 2, read: readColumn }],
  ['railing', { drawIndex: 2, read: readRailing }],
  ['beam', { drawIndex: 3, read: readBeamOrRun }],
  ['mep', { drawIndex: 3, read: readBeamOrRun }],
  ['opening', { drawIndex: 4, read: readOpening }],
  ['fitting', { drawIndex: 5, read: readInstance }],
  ['instance', { drawIndex: 5, read: readInstance }],
  ['grid', { drawIndex: 6, read: readGrid }],
  ['region', { drawIndex: 6, read: readRegion }],
  ['line', { drawIndex: 7, read: readDetailLine }],
  ['cloud', { drawIndex: 7, read: readCloud }],
  ['dimension', { drawIndex: 8, read: readDimension }],
  ['spot', { drawIndex: 8, read: readSpot }],
  ['tag', { drawIndex: 8, read: readTag }],
  ['text', { drawIndex: 8, read: readText }],
]);

const unknownKinds = new Set<unknown>();

/** Returns null for an element that isn't on any story of the plan, or that can't be drawn. */
export function toPlanElement(record: Fields, context: PlanContext): PlanElement | null {
  const id = numberOr(record.id, null);
  const story =
    context.storyByLevel.get(numberOr(record.level_id, Number.NaN)) ??
    context.storyByView.get(numberOr(record.owner_view, Number.NaN));
  if (id === null || story === undefined) return null;
  const kind = KINDS.get(record.kind);
  if (!kind) {
    warnOnce(record);
    return null;
  }
  const source = sourceOf(record);
  const parts = kind.read(source);
  if (!parts) return null;
  const category = textOr(record.category, undefined);
  const typeName = textOr(record.type, undefined);
  return {
    guid: String(id),
    type: 'Object',
    id: typeName ?? category ?? '',
    story,
    layer: 0,
    drawIndex: kind.drawIndex,
    box: source.box,
    uniqueId: textOr(record.uid, undefined),
    category,
    family: textOr(record.family, undefined),
    typeName,
    typeId: numberOr(record.type_id, undefined),
    fillColor: colourOf(record.fill),
    ...parts,
  };
}

function sourceOf(record: Fields): ElementSource {
  const line = fieldsOf(record.line);
  const a = pointOf(line.a);
  const b = pointOf(line.b);
  return {
    record,
    builtin: textOr(record.builtin, ''),
    box: boxOf(record.bbox),
    props: fieldsOf(record.props),
    line,
    ends: a && b ? { a, b } : null,
  };
}

function warnOnce({ id, kind, category }: Fields): void {
  if (unknownKinds.has(kind)) return;
  unknownKinds.add(kind);
  const first = `element ${id}, ${textOr(category, 'no category')}`;
  console.warn(`[revit] plan records of kind "${kind}" are not drawn yet (first: ${first})`);
}
