import type { PlanAnnotation, PlanPoint, PlanRing } from '../../../../shared/cad/plan';
import { isRecord } from '../../../../shared/isRecord';
import { fieldsOf, itemsOf, numberOr, numbersOf, recordsOf, textOr } from '../../../../shared/read';
import { areaOf, boxCentre, curvesOf, type Fields, loopsOf, pointOf, radiansOf, rounded } from '../values';
import { colourOf, type ElementParts, type ElementSource } from './source';

const LETTERS_M = 0.25;

/** Returns an annotation with the fields that all kinds share. `own` has the others. */
function annotation(
  { record }: ElementSource,
  kind: PlanAnnotation['kind'],
  own: Omit<PlanAnnotation, 'kind'>,
): PlanAnnotation {
  return {
    kind,
    ownerView: numberOr(record.owner_view, null),
    sizeMm: above0(record.size_mm) ?? above0(fieldsOf(record.text).size_mm),
    ...own,
    curves: curvesOf(record.symbol),
  };
}

const above0 = (value: unknown): number | undefined => {
  const number = numberOr(value, 0);
  return number > 0 ? number : undefined;
};

function textOf({ text_lines, text }: Fields): string {
  const lines = itemsOf(text_lines);
  return lines.length > 0
    ? lines.map((line) => textOr(line, '')).join('\n')
    : textOr(text, textOr(fieldsOf(text).value, ''));
}

const cleanTextOf = (record: Fields): string => textOf(record).replace(/\r\n?/g, '\n').replace(/\n+$/, '');

/** Returns the leader line from the annotation through its bend to the point it refers to. */
function leaderOf({ leader, leaders }: Fields, from: PlanPoint): PlanRing | undefined {
  const first = leader ?? itemsOf(leaders)[0];
  const { end, elbow, bend } = fieldsOf(first);
  const [tip, middle] = Array.isArray(first) ? first : [end, elbow ?? bend];
  const to = pointOf(tip);
  const by = pointOf(middle);
  return to && [from, ...(by ? [by] : []), to];
}

const placeOf = ({ record, box }: ElementSource): PlanPoint | undefined =>
  pointOf(record.point) ?? (box && boxCentre(box));

export function readGrid({ record, ends }: ElementSource): ElementParts | null {
  const symbol = curvesOf(record.symbol) ?? (ends && [{ points: [ends.a, ends.b] }]);
  const position = symbol?.[0]?.points[0];
  if (!symbol || !position) return null;
  const text = textOf(record) || textOr(record.type, '');
  return { type: 'Grid', symbol, pens: { contour: 4 }, label: { text, position, pen: 4 }, planRep: 'below' };
}

export function readText(source: ElementSource): ElementParts | null {
  const { record } = source;
  const point = pointOf(record.point);
  const text = cleanTextOf(record);
  if (!point || text === '') return null;
  const block = fieldsOf(record.text);
  const angle = radiansOf(record.rotation_deg);
  const width = above0(block.width_m);
  return {
    type: 'Text',
    text: { position: point, angle, height: numberOr(block.height_m, LETTERS_M) * 10, text, pen: 1 },
    annotation: annotation(source, 'text', {
      text,
      point,
      angle,
      align: alignmentOf(record.align) ?? alignmentOf(block.align),
      widthMm: above0(record.width_mm) ?? (width && rounded(width * 1000)),
      leader: leaderOf(record, point),
    }),
    planRep: 'below',
  };
}

const alignmentOf = (value: unknown): PlanAnnotation['align'] =>
  value === 'left' || value === 'center' || value === 'right' ? value : undefined;

export function readDetailLine(source: ElementSource): ElementParts | null {
  const { symbol: lines, line_style } = source.record;
  const symbol = curvesOf(lines);
  if (!symbol) return null;
  const lineStyle = textOr(line_style, null);
  return {
    type: 'DetailLine',
    symbol,
    annotation: annotation(source, 'line', { lineStyle }),
    planRep: 'below',
  };
}

export function readTag(source: ElementSource): ElementParts | null {
  const { record } = source;
  const point = placeOf(source);
  if (!point) return null;
  const { tagged, keynote, orientation, rotation_deg } = record;
  const upright = orientation === 'vertical' ? Math.PI / 2 : 0;
  return {
    type: 'Tag',
    annotation: annotation(source, 'tag', {
      text: cleanTextOf(record) || textOr(fieldsOf(keynote).key, ''),
      point,
      angle: numberOr(rotation_deg, null) === null ? upright : radiansOf(rotation_deg),
      leader: leaderOf(record, point),
      tagged: numbersOf(tagged).map(String),
      keynote: isRecord(keynote),
    }),
    planRep: 'below',
  };
}

export function readDimension(source: ElementSource): ElementParts | null {
  const { record, ends } = source;
  const segments = recordsOf(record.segments).map(({ text, value_text, value_m, text_point, a, b }) => {
    const value = numberOr(value_m, null);
    const measured = value === null ? '' : String(Math.round(value * 1000));
    return {
      text: textOr(text, '') || textOr(value_text, '') || measured,
      point: pointOf(text_point),
      a: pointOf(a),
      b: pointOf(b),
    };
  });
  if (!ends && !curvesOf(record.symbol) && !segments.some(({ point }) => point)) return null;
  const dimLine = ends && [ends.a, ends.b];
  const angle = radiansOf(record.rotation_deg);
  return {
    type: 'Dimension',
    annotation: annotation(source, 'dimension', { segments, dimLine, angle }),
    planRep: 'below',
  };
}

export function readSpot(source: ElementSource): ElementParts | null {
  const { record } = source;
  const point = placeOf(source);
  if (!point) return null;
  const leader = leaderOf(record, point);
  return {
    type: 'SpotElevation',
    annotation: annotation(source, 'spot', { text: cleanTextOf(record), point, leader }),
    planRep: 'below',
  };
}

export function readRegion(source: ElementSource): ElementParts | null {
  const loops = regionLoopsOf(source.record);
  if (!loops) return null;
  const { solid, pattern, fill } = source.record;
  return {
    type: 'FilledRegion',
    annotation: annotation(source, 'region', {
      loops,
      solid: solid === true,
      pattern: textOr(pattern, null),
      fillColor: colourOf(fill),
    }),
    planRep: 'below',
  };
}

export function readCloud(source: ElementSource): ElementParts | null {
  const loops = regionLoopsOf(source.record);
  if (!loops) return null;
  const revision = revisionOf(source.record.revision);
  return {
    type: 'RevisionCloud',
    annotation: annotation(source, 'cloud', { loops, revision }),
    planRep: 'below',
  };
}

/** Returns null if neither loops nor lines give the position. */
function regionLoopsOf(record: Fields): readonly PlanRing[] | null {
  const loops = Array.isArray(record.loops) ? loopsOf(record.loops) : areaOf(record);
  return loops.length > 0 || curvesOf(record.symbol) ? loops : null;
}

function revisionOf(revision: unknown): string | null {
  if (!isRecord(revision))
    return typeof revision === 'string' || typeof revision === 'number' ? String(revision) : null;
  const { name, sequence } = revision;
  return textOr(name, null) ?? (numberOr(sequence, null) === null ? null : String(sequence));
}
