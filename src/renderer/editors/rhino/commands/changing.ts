import { MathUtils, Matrix4 } from 'three';
import type { RhinoPoint } from '../../../../shared/cad/rhino/document';
import type { RhinoObjectOp } from '../../../../shared/cad/rhino/operations';
import type { RhinoCommandContext, RhinoQuestions } from '../editorTypes';
import { toRhinoMatrix, transformAbout } from '../scene/frame';
import { cplaneAngle, cplaneNormal, distanceBetween, translationBetween, vector } from './cplane';
import type { RhinoCommand } from './drawing';

type Ids = readonly string[];

/** Returns the selected objects. If nothing is selected, asks the user to select some. */
async function commandSelection(
  context: RhinoCommandContext,
  ask: RhinoQuestions,
  verb: string,
): Promise<Ids> {
  const selected = context.selection();
  if (selected.length > 0) return selected;
  await ask.getObjects(`Select objects to ${verb}. Press Enter when done`);
  return context.selection();
}

/** Returns a command that changes objects. It does nothing if none are selected. */
const changing =
  (
    verb: string,
    change: (ids: Ids, ask: RhinoQuestions, context: RhinoCommandContext) => Promise<unknown>,
  ): RhinoCommand =>
  async (context, ask) => {
    const ids = await commandSelection(context, ask, verb);
    if (ids.length === 0) return;
    // Points that the user picks belong to the objects as they are now.
    const since = context.now();
    const edit: typeof context.edit = (label, operations) => context.edit(label, operations, since);
    await change(ids, ask, { ...context, edit });
  };

export const changeObjects = (label: string, operation: (ids: Ids) => RhinoObjectOp): RhinoCommand =>
  changing(label.toLowerCase(), (ids, _ask, { edit }) => edit(label, [operation(ids)]));

export const extrudeCurves = changing('extrude', async (ids, ask, context) => {
  const lines = context.linesOf(ids);
  const base = lines[0]?.[0] ?? context.plane().origin;
  const axis = cplaneNormal(context.plane());
  const offsetTo = (point: RhinoPoint) => vector(point).sub(vector(base)).projectOnVector(axis);
  const preview = (point: RhinoPoint) =>
    lines.map((line) => line.map((corner) => vector(corner).add(offsetTo(point)).toArray()));
  const question = { prompt: 'Extrusion distance', base, axis: axis.toArray(), preview };
  const answer = await ask.getLengthOrPoint(question, 1);
  const along = typeof answer === 'number' ? axis.clone().multiplyScalar(answer) : offsetTo(answer);
  const operations = ids.map(
    (curve) => ({ op: 'rh.create', kind: 'extrude', curve, vector: along.toArray() }) as const,
  );
  await context.edit('Extrude', operations);
});

export const moveObjects = changing('move', async (ids, ask, { edit }) => {
  const from = await ask.getPoint({ prompt: 'Point to move from' });
  const to = await ask.getPoint({ prompt: 'Point to move to', base: from });
  const matrix = toRhinoMatrix(translationBetween(from, to));
  await edit('Move', [{ op: 'rh.transform', ids, matrix, copy: false }]);
});

export const copyObjects = changing('copy', async (ids, ask, { edit, undoEdit }) => {
  const base = await ask.getPoint({ prompt: 'Point to move from' });
  const prompt = 'Point to copy to. Press Enter when done';
  // Neither copies nor their undo are awaited, so that the user can go on while Rhino is still working.
  const copies: ReturnType<typeof edit>[] = [];
  for (;;) {
    const to = await ask.getNextPoint({ prompt, base });
    if (to === 'undo') {
      const last = copies.pop();
      if (!last) return;
      void undoEdit(last);
    } else if (to) {
      const matrix = toRhinoMatrix(translationBetween(base, to));
      copies.push(edit('Copy', [{ op: 'rh.transform', ids, matrix, copy: true }]));
    } else return;
  }
});

/** Asks for a number, which the user can type or show with two points. `measure` computes it from these points. */
async function askOrMeasure(
  ask: RhinoQuestions,
  prompt: string,
  fallback: number,
  base: RhinoPoint,
  measure: (first: RhinoPoint, second: RhinoPoint) => number,
): Promise<number> {
  const question = { prompt: `${prompt} or first reference point`, base };
  const first = await ask.getNumberOrPoint(question, fallback);
  if (typeof first === 'number') return first;
  const preview = () => [[base, first]];
  const second = await ask.getPoint({ prompt: 'Second reference point', base, preview });
  const measured = measure(first, second);
  if (!Number.isFinite(measured)) throw new Error('Pick reference points away from the center');
  return measured;
}

export const rhinoRotateCommand = changing('rotate', async (ids, ask, context) => {
  const center = await ask.getPoint({ prompt: 'Center of rotation' });
  const angle = await askOrMeasure(ask, 'Angle in degrees', 90, center, (first, second) => {
    const plane = context.plane();
    return cplaneAngle(center, second, plane) - cplaneAngle(center, first, plane);
  });
  const turn = new Matrix4().makeRotationAxis(cplaneNormal(context.plane()), MathUtils.degToRad(angle));
  const matrix = toRhinoMatrix(transformAbout(center, turn));
  await context.edit('Rotate', [{ op: 'rh.transform', ids, matrix }]);
});

export const rhinoScaleCommand = changing('scale', async (ids, ask, { edit }) => {
  const base = await ask.getPoint({ prompt: 'Base point' });
  const factor = await askOrMeasure(
    ask,
    'Scale factor',
    2,
    base,
    (first, second) => distanceBetween(base, second) / distanceBetween(base, first),
  );
  if (factor === 0) throw new Error('The scale factor must not be 0');
  const matrix = toRhinoMatrix(transformAbout(base, new Matrix4().makeScale(factor, factor, factor)));
  await edit('Scale', [{ op: 'rh.transform', ids, matrix }]);
});

export const rhinoMirrorCommand = changing('mirror', async (ids, ask, context) => {
  const start = await ask.getPoint({ prompt: 'Start of mirror plane' });
  const end = await ask.getPoint({ prompt: 'End of mirror plane', base: start });
  const along = vector(end).sub(vector(start)).normalize();
  const { x, y, z } = along.cross(cplaneNormal(context.plane())).normalize();
  // With a zero normal, the reflection would copy every object onto itself.
  if (x === 0 && y === 0 && z === 0) throw new Error('Pick two different points on the construction plane');
  const reflection = new Matrix4(
    1 - 2 * x * x,
    -2 * x * y,
    -2 * x * z,
    0,
    -2 * x * y,
    1 - 2 * y * y,
    -2 * y * z,
    0,
    -2 * x * z,
    -2 * y * z,
    1 - 2 * z * z,
    0,
    0,
    0,
    0,
    1,
  );
  const matrix = toRhinoMatrix(transformAbout(start, reflection));
  await context.edit('Mirror', [{ op: 'rh.transform', ids, matrix, copy: true }]);
});
