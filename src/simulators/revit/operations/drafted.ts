import { numberOf, recordOf, recordsOf, textOf } from '../../frame/values';
import { cross, distance, minus, type Point, plus, unit } from '../../geometry/points';
import type { Document } from '../Document';
import { type ReferenceLine, referenceLine } from '../dimensions';
import type { DimensionReference, Element, Shape } from '../elements';
import { lineStyleIn } from './lookups';
import {
  type Fields,
  type Maker,
  pointIn,
  refuse,
  requiredElement,
  requiredPoint,
  ringIn,
  typeIn,
} from './making';

/** Minimum length of a line in metres. */
const MIN_LENGTH = 0.0008;
/** Sine of the largest angle between two lines that count as parallel. */
const PARALLEL = 0.01;

const onto = (view: Element) => ({ view: view.id, level: view.level });

const text: Maker = (document, data) => {
  const view = requiredElement(document, data.view, 'view');
  const type = typeIn(document, data, 'OST_TextNotes');
  const written = textOf(data.text);
  if (written.trim() === '') throw refuse('A text note needs a text');
  const leader = pointIn(recordOf(data.leader).to);
  const align = data.align === 'center' || data.align === 'right' ? data.align : undefined;
  const width = numberOf(data.width_mm);
  const mm = Number.parseFloat(type.name) || 2.5;
  if (width > 0 && width < mm) throw refuse('The text note is too narrow', 'failed');
  // For a text that wraps, the request contains the upper left corner. The plan contains the point that its
  // lines are aligned to.
  const scale = view.shape.kind === 'view' ? view.shape.scale : 100;
  const aside = (width * scale * (align === 'center' ? 0.5 : align === 'right' ? 1 : 0)) / 1000;
  const at = plus(requiredPoint(data.point, 'point'), { x: aside, y: 0 });
  const shape: Shape = {
    kind: 'text',
    at,
    text: written,
    mm,
    ...(align && { align }),
    ...(width > 0 && { width }),
    ...(leader && { leader }),
  };
  return [document.add({ category: 'OST_TextNotes', type: type.id, ...onto(view), shape })];
};

const detailLines: Maker = (document, data) => {
  const view = requiredElement(document, data.view, 'view');
  const style = lineStyleIn(document, data);
  const { a, b } = recordOf(data.line);
  const corners =
    data.points === undefined
      ? [requiredPoint(a, 'line.a'), requiredPoint(b, 'line.b')]
      : ringIn(data.points);
  const way = data.closed === true ? [...corners, ...corners.slice(0, 1)] : corners;
  return way.slice(1).map((to, index) => {
    const from = way[index] ?? to;
    if (distance(from, to) < MIN_LENGTH) throw refuse('The line is too short', 'too_short');
    const shape = { kind: 'lines', points: [from, to], ...(style && { style }) } as const;
    return document.add({ category: 'OST_Lines', ...onto(view), shape });
  });
};

function referenceIn({ element, face }: Fields): DimensionReference {
  return { element: numberOf(element, -1), face: typeof face === 'string' ? face : null };
}

function requiredLine(document: Document, reference: DimensionReference): ReferenceLine {
  const line = referenceLine(document, reference);
  if (line) return line;
  throw refuse(`Element ${reference.element} has no reference "${reference.face ?? ''}"`, 'not_found');
}

/** Returns the direction of a line in which text along it can be read from below or from the right. */
const readable = ({ x, y }: Point): Point => (x < -1e-6 || (x < 1e-6 && y < 0) ? { x: -x, y: -y } : { x, y });

const dimension: Maker = (document, data) => {
  const view = requiredElement(document, data.view, 'view');
  const { id: type } = typeIn(document, data, 'OST_Dimensions');
  const { a, b } = recordOf(data.line);
  const line = requiredPoint(a, 'line.a');
  const end = requiredPoint(b, 'line.b');
  const references = recordsOf(data.references).map(referenceIn);
  const lines = references.map((reference) => requiredLine(document, reference));
  const [first, second] = lines;
  if (!first || !second) throw refuse('A dimension needs two references', 'failed');
  if (lines.some(({ way }) => Math.abs(cross(first.way, way)) > PARALLEL)) {
    throw refuse('The references of a dimension must be parallel', 'failed');
  }
  if (distance(line, end) < MIN_LENGTH) throw refuse('The references lie in one place', 'failed');
  const way = readable(unit(minus(end, line)));
  if (Math.abs(cross(first.way, way)) < PARALLEL)
    throw refuse('The dimension runs along its references', 'failed');
  const shape = { kind: 'dimension', points: lines.map(({ at }) => at), way, line, references } as const;
  return [document.add({ category: 'OST_Dimensions', type, ...onto(view), shape })];
};

export const draftedMakers: Readonly<Record<string, Maker>> = {
  Text: text,
  DetailLine: detailLines,
  Dimension: dimension,
};
