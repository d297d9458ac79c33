import type { RhinoPoint } from '../../../../shared/cad/rhino/document';
import type { RhinoCreateOp } from '../../../../shared/cad/rhino/operations';
import type { CPlane, RhinoCommandContext, RhinoQuestions } from '../editorTypes';
import { cplaneCircle, cplaneNormal, cplaneOffset, cplaneRectangle, distanceBetween, vector } from './cplane';

/** A command of the viewer. If it returns a string, the command history shows it as the result. */
export type RhinoCommand = (context: RhinoCommandContext, ask: RhinoQuestions) => unknown;

/** Returns a command that creates an object. Nothing is sent if `draw` returns null. */
const drawing =
  (
    label: string,
    draw: (ask: RhinoQuestions, context: RhinoCommandContext) => Promise<RhinoCreateOp | null>,
  ): RhinoCommand =>
  async (context, ask) => {
    const operation = await draw(ask, context);
    if (operation) await context.edit(label, [operation]);
  };

const axesOf = ({ x, y }: CPlane) => ({ x, y });

export const drawPoint = drawing('Point', async (ask) => ({
  op: 'rh.create',
  kind: 'point',
  point: await ask.getPoint({ prompt: 'Location of point' }),
}));

export const drawLine = drawing('Line', async (ask) => {
  const from = await ask.getPoint({ prompt: 'Start of line' });
  const to = await ask.getPoint({ prompt: 'End of line', base: from });
  return { op: 'rh.create', kind: 'line', from, to };
});

/**
 * Asks for points until the user presses Enter or returns to the first point. Returns null for a single point.
 */
async function askPoints(ask: RhinoQuestions, prompt: string): Promise<readonly RhinoPoint[] | null> {
  const start = await ask.getPoint({ prompt });
  const points = [start];
  for (let base = points.at(-1); base; base = points.at(-1)) {
    const canClose = points.length > 2;
    const next = await ask.getNextPoint({
      prompt: 'Next point. Press Enter when done',
      base,
      start: canClose ? start : undefined,
      preview: (cursor) => [[...points, cursor]],
    });
    if (next === null) break;
    if (next === 'undo') {
      points.pop();
      continue;
    }
    points.push(next);
    if (canClose && distanceBetween(next, start) === 0) break;
  }
  return points.length > 1 ? points : null;
}

export const drawPolyline = drawing('Polyline', async (ask) => {
  const points = await askPoints(ask, 'Start of polyline');
  return points && { op: 'rh.create', kind: 'polyline', points };
});

export const rhinoCurveCommand = drawing('Curve', async (ask) => {
  const points = await askPoints(ask, 'Start of curve');
  return points && { op: 'rh.create', kind: 'curve', points, interpolate: true };
});

async function askRadius(ask: RhinoQuestions, center: RhinoPoint, plane: CPlane): Promise<number> {
  const end = await ask.getPoint({
    prompt: 'Radius',
    base: center,
    typedDistance: true,
    preview: (cursor) => [cplaneCircle(center, distanceBetween(center, cursor), plane)],
  });
  return distanceBetween(center, end);
}

export const drawCircle = drawing('Circle', async (ask, context) => {
  const center = await ask.getPoint({ prompt: 'Center of circle' });
  const plane = context.plane();
  const radius = await askRadius(ask, center, plane);
  return { op: 'rh.create', kind: 'circle', center, radius, plane: axesOf(plane) };
});

export const drawArc = drawing('Arc', async (ask) => {
  const start = await ask.getPoint({ prompt: 'Start of arc' });
  const end = await ask.getPoint({ prompt: 'End of arc', base: start });
  const through = await ask.getPoint({ prompt: 'Point on arc', base: end });
  return { op: 'rh.create', kind: 'arc', start, through, end };
});

const askCorner = (ask: RhinoQuestions, prompt: string, first: RhinoPoint, plane: CPlane) =>
  ask.getPoint({
    prompt: `${prompt} or length`,
    base: first,
    typedSides: 'Width. Type it or click the other corner',
    preview: (cursor) => [[...cplaneRectangle(first, cursor, plane), first]],
  });

export const drawRectangle = drawing('Rectangle', async (ask, context) => {
  const first = await ask.getPoint({ prompt: 'First corner of rectangle' });
  const plane = context.plane();
  const other = await askCorner(ask, 'Other corner', first, plane);
  return { op: 'rh.create', kind: 'polyline', points: cplaneRectangle(first, other, plane), closed: true };
});

/** Asks for a height above a point, which the user can type or show in the views. */
async function askHeight(
  ask: RhinoQuestions,
  base: RhinoPoint,
  plane: CPlane,
  fallback: number,
  outline: readonly RhinoPoint[],
): Promise<number> {
  const axis = cplaneNormal(plane);
  const heightOf = (top: RhinoPoint) => vector(top).sub(vector(base)).dot(axis);
  const preview = (top: RhinoPoint) => [
    outline,
    outline.map((point) => cplaneOffset(point, plane, 0, 0, heightOf(top))),
  ];
  const question = { prompt: 'Height', base, axis: axis.toArray(), preview };
  const height = await ask.getLengthOrPoint(question, fallback);
  return typeof height === 'number' ? height : heightOf(height);
}

export const rhinoBoxCommand = drawing('Box', async (ask, context) => {
  const first = await ask.getPoint({ prompt: 'First corner of base' });
  const plane = context.plane();
  const other = await askCorner(ask, 'Other corner of base', first, plane);
  const outline = [...cplaneRectangle(first, other, plane), first];
  const height = await askHeight(ask, other, plane, distanceBetween(first, other) / 2, outline);
  const top = cplaneOffset(other, plane, 0, 0, height);
  const corner = (pick: (...values: number[]) => number): RhinoPoint => [
    pick(first[0], top[0]),
    pick(first[1], top[1]),
    pick(first[2], top[2]),
  ];
  return { op: 'rh.create', kind: 'box', min: corner(Math.min), max: corner(Math.max) };
});

export const drawSphere = drawing('Sphere', async (ask, context) => {
  const center = await ask.getPoint({ prompt: 'Center of sphere' });
  const radius = await askRadius(ask, center, context.plane());
  return { op: 'rh.create', kind: 'sphere', center, radius };
});

export const rhinoCylinderConeCommand = (kind: 'cylinder' | 'cone'): RhinoCommand =>
  drawing(kind === 'cylinder' ? 'Cylinder' : 'Cone', async (ask, context) => {
    const center = await ask.getPoint({ prompt: `Base of ${kind}` });
    const plane = context.plane();
    const radius = await askRadius(ask, center, plane);
    const outline = cplaneCircle(center, radius, plane);
    const height = await askHeight(ask, center, plane, radius * 2, outline);
    return { op: 'rh.create', kind, center, radius, height, plane: axesOf(plane) };
  });
