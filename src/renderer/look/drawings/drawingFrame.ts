import type { PlanPoint } from '../../../shared/cad/plan';
import {
  type Bounds2,
  boundsIsEmpty,
  EMPTY_BOUNDS,
  growBounds,
  joinBounds,
} from '../../../shared/geometry/bounds';
import type { LookShot } from '../../../shared/records/look';
import type { ElementLookup, PlanHit, PlanScene, PlanView } from '../../plans/planTypes';
import { outlierNote } from '../outlierNote';

const MIN_SIZE = 0.5;
const MIN_FRACTION = 0.01;
const MIN_ZOOM = 0.05;
const MARGIN = 1.04;
const MIN_HITS = 8;

interface PictureSize {
  readonly width: number;
  readonly height: number;
}

export interface DrawingFrame {
  readonly view: PlanView;
  /** The visible part of the drawing. */
  readonly area: Bounds2;
}

/**
 * Returns the part of a drawing that a shot shows: the elements in focus, otherwise the requested area,
 * otherwise everything.
 */
export function drawingFrame(
  scene: PlanScene,
  elements: ElementLookup,
  shot: LookShot,
  focus: ReadonlySet<string>,
  { width, height }: PictureSize,
  notes: string[],
): DrawingFrame {
  let frame = scene.bounds;
  const area = rectangleOf(shot.area);
  const isWhole = focus.size === 0 && !area;
  if (boundsIsEmpty(frame)) notes.push('nothing is drawn in this drawing with these filters');
  else if (isWhole) frame = outlierFrame(scene, elements, notes);

  if (focus.size > 0) {
    const focused = boundsOf(scene.hits.filter(({ element }) => focus.has(element)));
    if (!boundsIsEmpty(focused)) {
      const size = Math.max(focused.maxX - focused.minX, focused.maxY - focused.minY);
      frame = growBounds(focused, Math.max(1, 0.15 * size));
    }
  } else if (area) frame = area;
  if (boundsIsEmpty(frame)) frame = { minX: -5, minY: -5, maxX: 5, maxY: 5 };

  const { x, y, ...size } = placed(frame, shot, MIN_SIZE, isWhole ? MARGIN : 1);
  const scale = Math.min(width / size.width, height / size.height);
  const right = width / scale / 2;
  const up = height / scale / 2;
  return {
    view: { scale, ox: width / 2 - x * scale, oy: height / 2 + y * scale },
    area: { minX: x - right, minY: y - up, maxX: x + right, maxY: y + up },
  };
}

/** Returns the part of an image that a shot shows, as fractions from the top left corner. */
export function pictureFrame(shot: LookShot, notes: string[]): Bounds2 {
  const frame = rectangleOf(shot.area) ?? { minX: 0, minY: 0, maxX: 1, maxY: 1 };
  if (Object.values(frame).some((side) => side > 1.0001 || side < -0.0001)) {
    notes.push('a picture is framed in fractions of it (0 to 1 from the top left)');
  }
  const { x, y, width, height } = placed(frame, shot, MIN_FRACTION);
  return { minX: x - width / 2, minY: y - height / 2, maxX: x + width / 2, maxY: y + height / 2 };
}

/** Applies the centre and the zoom of a shot to a frame. */
function placed(
  { minX, minY, maxX, maxY }: Bounds2,
  { center, zoom = 1 }: LookShot,
  least: number,
  margin = 1,
): PictureSize & { readonly x: number; readonly y: number } {
  const [x, y] = center ?? [(minX + maxX) / 2, (minY + maxY) / 2];
  const factor = margin / Math.max(MIN_ZOOM, zoom);
  return {
    x,
    y,
    width: Math.max(least, maxX - minX) * factor,
    height: Math.max(least, maxY - minY) * factor,
  };
}

/** Returns an area as a rectangle. The heights of a 3D area are ignored. */
function rectangleOf(area: LookShot['area']): Bounds2 | null {
  if (!area) return null;
  const [x0 = 0, y0 = 0, x1 = 0, y1 = 0] = area.length === 6 ? [0, 1, 3, 4].map((at) => area[at]) : area;
  return {
    minX: Math.min(x0, x1),
    minY: Math.min(y0, y1),
    maxX: Math.max(x0, x1),
    maxY: Math.max(y0, y1),
  };
}

const boundsOf = (hits: readonly PlanHit[]): Bounds2 =>
  hits.reduce((all, { bounds }) => joinBounds(all, bounds), EMPTY_BOUNDS);

const areaOf = ({ minX, minY, maxX, maxY }: Bounds2) => Math.max(1, (maxX - minX) * (maxY - minY));

const centreOf = ({ bounds: { minX, minY, maxX, maxY } }: PlanHit): PlanPoint => ({
  x: (minX + maxX) / 2,
  y: (minY + maxY) / 2,
});

/**
 * Returns the frame without distant elements. A single element left a kilometre away would reduce the drawing
 * to a dot. More elements are left out than by `separateDistant`, which frames the user's views: the agent is
 * told what is missing, and can look there too.
 */
function outlierFrame({ hits, bounds }: PlanScene, elements: ElementLookup, notes: string[]): Bounds2 {
  if (hits.length < MIN_HITS) return bounds;
  const centres = hits.map(centreOf);
  const isNearX = usualRange(centres.map(({ x }) => x));
  const isNearY = usualRange(centres.map(({ y }) => y));
  const outliers = new Map<string, PlanPoint>();
  for (const hit of hits) {
    const centre = centreOf(hit);
    const isFar = !isNearX(centre.x) || !isNearY(centre.y);
    if (isFar && !outliers.has(hit.element)) outliers.set(hit.element, centre);
  }
  const core = boundsOf(hits.filter(({ element }) => !outliers.has(element)));
  if (outliers.size === 0 || boundsIsEmpty(core) || areaOf(bounds) < 1.5 * areaOf(core)) return bounds;

  const named = Array.from(outliers, ([guid, centre]) => {
    const { type, id } = elements.get(guid) ?? {};
    return { name: `${type || 'Element'}${id ? ` ${id}` : ''}`, ...centre };
  });
  notes.push(outlierNote('drawing', named));
  return core;
}

/** Returns a function that tells whether a value is close to the middle 80% of all values. */
function usualRange(values: readonly number[]): (value: number) => boolean {
  const sorted = [...values].sort((one, other) => one - other);
  const [low = 0, high = 0] = [0.1, 0.9].map((part) => sorted[Math.floor(part * (sorted.length - 1))]);
  const spread = Math.max(5, high - low);
  return (value) => value >= low - spread && value <= high + spread;
}
