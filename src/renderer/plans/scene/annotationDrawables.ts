import type {
  PlanAnnotation,
  PlanElement,
  PlanPath,
  PlanPoint,
  PlanRing,
  Rgb,
} from '../../../shared/cad/plan';
import { segmentNormal, strokeBands } from '../../../shared/geometry/arcs';
import { circlePolygon, eachEdge, pointDistance, signedArea } from '../../../shared/geometry/rings';
import type { FillSpec, MillimetreFactor, PlanStyleMaps } from '../planTypes';
import { segmentIntersection } from '../snap/SnapIndex';
import { dimensionAngle, drawDimension } from './dimensions';
import type { ElementDrawing } from './ElementDrawing';
import { solidFill } from './fills';
import { GREY } from './styles';
import { textBlockCorners, wrapText } from './texts';

// Sizes on paper, in millimetres.
const TEXT_SIZE = 2.5;
const ARROW_LENGTH = 2;
const HALF_BAND = 0.75;
const CLOUD_BUMP = 6;

const REGION_COLOR: Rgb = [0.32, 0.32, 0.32];
const REGION_PATTERN = '8040201008040201';

/** Draws an annotation of a Revit view. */
export function annotationDrawables(
  into: ElementDrawing,
  element: PlanElement,
  annotation: PlanAnnotation,
  mmToMetres: MillimetreFactor,
  maps: PlanStyleMaps,
): void {
  const drawing = new Annotation(into, annotation, maps.penColor(element.pens?.contour), mmToMetres);
  switch (annotation.kind) {
    case 'text':
      drawing.text();
      break;
    case 'tag':
      drawing.tag();
      break;
    case 'spot':
      drawing.spot();
      break;
    case 'dimension':
      drawing.dimension();
      break;
    case 'region':
      drawing.region();
      break;
    case 'cloud':
      drawing.cloud();
      break;
    case 'line':
      drawing.curves(lineWeightOfStyle(annotation.lineStyle));
      break;
  }
  into.hit(drawing.hits, annotation.kind === 'cloud' || annotation.kind === 'line');
}

/** Draws one annotation and collects the areas in which it can be selected. */
class Annotation {
  readonly hits: PlanRing[] = [];
  readonly #into: ElementDrawing;
  readonly #annotation: PlanAnnotation;
  readonly #color: Rgb;
  readonly #mm: MillimetreFactor;

  constructor(into: ElementDrawing, annotation: PlanAnnotation, color: Rgb, mm: MillimetreFactor) {
    this.#into = into;
    this.#annotation = annotation;
    this.#color = color;
    this.#mm = mm;
  }

  text(): void {
    const { point, text, align = 'left', angle = 0, widthMm } = this.#annotation;
    if (!point || !text) return;
    const hasCurves = this.curves();
    const block = this.#write(point, text, { align, anchor: 'top', angle, widthMm });
    if (!hasCurves) this.#leaderArrow(block);
  }

  tag(): void {
    const { point, text, angle = 0 } = this.#annotation;
    if (!point) return;
    const hasCurves = this.curves();
    const block = text ? this.#write(point, text, { align: 'center', anchor: 'middle', angle }) : [];
    if (!text) this.hits.push(circlePolygon(point, 2.5 * this.#mm, 12));
    if (!hasCurves) this.#leaderArrow(block);
  }

  spot(): void {
    const { point, text, leader = [] } = this.#annotation;
    if (!point) return;
    if (!this.curves()) {
      const radius = 1.2 * this.#mm;
      const stroke = { color: this.#color, weight: 0.13 };
      this.#into.arc('annotations', { origin: point, radius }, stroke);
      const across = (x: number, y: number) => [
        { x: point.x - x, y: point.y - y },
        { x: point.x + x, y: point.y + y },
      ];
      for (const line of [across(radius, 0), across(0, radius), leader]) {
        if (line.length >= 2) this.#into.path('annotations', line, stroke);
      }
      this.hits.push(circlePolygon(point, 1.8 * this.#mm, 12));
    }
    const place = leader.at(-1) ?? { x: point.x + 1.8 * this.#mm, y: point.y };
    if (text) this.#write(place, text, { align: 'left', anchor: 'middle', angle: 0 });
  }

  dimension(): void {
    const annotation = this.#annotation;
    if (!this.curves()) {
      const line = drawDimension(this.#into, annotation, this.#mm, this.#color);
      this.hits.push(...strokeBands(line, HALF_BAND * this.#mm));
    }
    const angle = dimensionAngle(annotation);
    for (const { point, text } of annotation.segments ?? []) {
      if (point && text) this.#write(point, text, { align: 'center', anchor: 'middle', angle });
    }
  }

  region(): void {
    const { loops = [], solid, fillColor } = this.#annotation;
    if (loops.length > 0) {
      const hatched: FillSpec = {
        kind: 'pattern',
        color: fillColor ?? GREY,
        alpha: 1,
        background: null,
        pattern: REGION_PATTERN,
      };
      this.#into.polygon('regions', loops, solid ? solidFill(fillColor ?? REGION_COLOR) : hatched);
      this.hits.push(...loops);
    }
    if (!this.curves()) this.#into.outlines('annotations', loops, { color: this.#color, weight: 0.13 });
  }

  cloud(): void {
    if (this.curves()) return;
    const bump = CLOUD_BUMP * this.#mm;
    for (const loop of this.#annotation.loops ?? []) {
      const outline = cloudOutline(loop, bump);
      if (outline.length < 2) continue;
      this.#into.path('annotations', outline, { color: this.#color, weight: 0.18 });
      // Bands along the bumps would overlap like petals, so they follow the loop.
      this.hits.push(...strokeBands([...loop, ...loop.slice(0, 1)], HALF_BAND * this.#mm + bump / 2));
    }
  }

  /** Draws the curves exported from the view. Returns false if there are none. */
  curves(weight = 0.13): boolean {
    const { curves = [] } = this.#annotation;
    for (const curve of curves) this.#curve(curve, weight);
    return curves.length > 0;
  }

  #curve({ points, closed }: PlanPath, weight: number): void {
    const [first] = points;
    if (!first || points.length < 2) return;
    this.#into.path('annotations', points, { color: this.#color, weight }, { closed: closed === true });
    this.hits.push(...strokeBands(closed ? [...points, first] : points, HALF_BAND * this.#mm));
  }

  /**
   * Draws the leader with its arrow. The leader starts at the position of its text, so the part behind the
   * letters is left out.
   */
  #leaderArrow(block: PlanRing): void {
    const leader = lineOutsideRing(this.#annotation.leader ?? [], block);
    const from = leader.at(-2);
    const tip = leader.at(-1);
    if (!from || !tip) return;
    this.#into.path('annotations', leader, { color: this.#color, weight: 0.13 });
    const arrow = arrowHead(from, tip, ARROW_LENGTH * this.#mm, 0.25);
    this.#into.polygon('annotations', [arrow], solidFill(this.#color));
  }

  #write(
    position: PlanPoint,
    text: string,
    place: {
      readonly align: 'left' | 'center' | 'right';
      readonly anchor: 'top' | 'middle';
      readonly angle: number;
      readonly widthMm?: number | undefined;
    },
  ): PlanRing {
    const { align, anchor, angle, widthMm } = place;
    const { sizeMm = TEXT_SIZE } = this.#annotation;
    const size = sizeMm * this.#mm;
    const lines = wrapText(text, sizeMm, widthMm);
    const sized = lines.map((line) => ({ text: line, size }));
    this.#into.text('annotations', position, sized, { angle, color: this.#color, align, anchor, minPx: 9 });
    const block = textBlockCorners(position, lines, size, align, anchor, angle);
    this.hits.push(block);
    return block;
  }
}

/** Returns the end of a line, starting where the line last leaves a ring. */
function lineOutsideRing(line: PlanRing, ring: PlanRing): PlanRing {
  for (let at = line.length - 1; at > 0; at -= 1) {
    const a = line[at - 1];
    const b = line[at];
    if (!a || !b) continue;
    const crossings: PlanPoint[] = [];
    eachEdge(ring, (from, to) => {
      const crossing = segmentIntersection(
        { ax: a.x, ay: a.y, bx: b.x, by: b.y },
        { ax: from.x, ay: from.y, bx: to.x, by: to.y },
      );
      if (crossing) crossings.push(crossing);
    });
    const [last] = crossings.sort((one, other) => pointDistance(one, b) - pointDistance(other, b));
    if (last) return [last, ...line.slice(at)];
  }
  return line;
}

/**
 * Returns a triangle that ends a line with its tip. Its base is `2 * slimness` times as wide as its length.
 */
export function arrowHead(from: PlanPoint, tip: PlanPoint, length: number, slimness: number): PlanPoint[] {
  const { x: nx, y: ny } = segmentNormal(from, tip);
  // The direction of the line is its normal, turned back by 90°.
  const base = { x: tip.x - ny * length, y: tip.y + nx * length };
  const half = length * slimness;
  return [
    tip,
    { x: base.x + nx * half, y: base.y + ny * half },
    { x: base.x - nx * half, y: base.y - ny * half },
  ];
}

/** Maximum number of bumps per edge, because damaged models may have extremely long edges. */
const MAX_BUMPS = 2000;

/** Returns a closed outline with bumps of about the given size around a loop. */
export function cloudOutline(loop: PlanRing, size: number): PlanRing {
  const first = loop[0];
  const last = loop.at(-1);
  const isClosed = loop.length > 1 && first && last && pointDistance(first, last) < 1e-9;
  const corners = isClosed ? loop.slice(0, -1) : loop;
  if (corners.length < 3) return loop;
  const outwards = signedArea(corners) < 0 ? 1 : -1;
  const outline = corners.flatMap((a, at) => {
    const b = corners[(at + 1) % corners.length] ?? a;
    const count = Math.min(MAX_BUMPS, Math.max(1, Math.round(pointDistance(a, b) / size)));
    const normal = segmentNormal(a, b);
    const dx = (b.x - a.x) / count;
    const dy = (b.y - a.y) / count;
    const radius = (outwards * Math.hypot(dx, dy)) / 2;
    return Array.from({ length: count * 8 }, (_, step) => {
      const angle = ((step % 8) * Math.PI) / 8;
      const along = Math.floor(step / 8) + (1 - Math.cos(angle)) / 2;
      const aside = radius * Math.sin(angle);
      return { x: a.x + dx * along + normal.x * aside, y: a.y + dy * along + normal.y * aside };
    });
  });
  return [...outline, ...outline.slice(0, 1)];
}

/** Returns the line weight in millimetres for the name of a Revit line style. */
export function lineWeightOfStyle(name: string | null | undefined): number {
  if (/wide/i.test(name ?? '')) return 0.5;
  return /medium/i.test(name ?? '') ? 0.25 : 0.13;
}
