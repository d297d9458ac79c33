import { Group, Plane, Vector3 } from 'three';
import { beforeEach, expect, test } from 'vitest';
import type { RhinoPoint } from '../../../../shared/cad/rhino/document';
import type { RhinoEngine } from '../editorTypes';
import { rhinoTestView } from '../testing/views';
import { RhinoGumball, type RhinoGumballHandle } from './RhinoGumball';
import { pixelAt, raycasterAt } from './viewCameras';

const top = rhinoTestView('Top');
const engine: RhinoEngine = {
  views: new Map([['Top', top]]),
  overlays: new Group(),
  cameraOf: () => null,
  setCamera() {},
  setProjection() {},
  subscribe: () => () => {},
  requestRender() {},
  ray: (view, x, y) => raycasterAt(view, x, y).ray,
  pixelAt,
  planePoint: (view, x, y) =>
    raycasterAt(view, x, y).ray.intersectPlane(new Plane(new Vector3(0, 1, 0)), new Vector3()),
  capturePng: () => Promise.reject(new Error('nothing is drawn')),
  captureForRender: () => Promise.reject(new Error('nothing is drawn')),
};

/** A point 1 m to the right of the origin, in a model in millimetres. The view shows it at 220, 100. */
const ANCHOR: RhinoPoint = [1000, 0, 0];
let handles: RhinoGumball;
beforeEach(() => {
  handles = new RhinoGumball(engine);
  handles.place(ANCHOR, { scale: 0.001, origin: [0, 0, 0] });
});

test.each<[x: number, y: number, string | null]>([
  [316, 100, 'move 0'],
  [278, 100, 'scale 0'],
  [220, 4, 'move 1'],
  [220, 42, 'scale 1'],
  [220 + 44, 100 - 44, 'rotate 2'],
  [245, 100, 'move 0'],
  // Seen from above, the vertical arrow and two of the arcs would cover these handles, so they are ignored.
  [230, 100, 'move 0'],
  [220, 73, 'move 1'],
  [150, 150, null],
])('finds the handle at %i, %i', (x, y, found) => {
  const handle = handles.hit(top, x, y);
  expect(handle && `${handle.kind} ${handle.axis}`).toBe(found);
  handles.place(null, { scale: 1, origin: [0, 0, 0] });
  expect(handles.hit(top, x, y)).toBeNull();
});

type Place = readonly [x: number, y: number];

test.each<[string, RhinoGumballHandle, from: Place, to: Place, moved: RhinoPoint]>([
  ['an arrow moves the objects', { kind: 'move', axis: 0 }, [316, 100], [336, 130], [3000, 500, 0]],
  [
    'an arrow that points at the viewer does nothing',
    { kind: 'move', axis: 2 },
    [220, 100],
    [300, 100],
    [2000, 500, 0],
  ],
  [
    'a box scales the objects along its axis',
    { kind: 'scale', axis: 0 },
    [270, 100],
    [320, 100],
    [3000, 500, 0],
  ],
  ['scaling never mirrors the objects', { kind: 'scale', axis: 0 }, [270, 100], [120, 100], [1001, 500, 0]],
  [
    'scaling from the centre does nothing',
    { kind: 'scale', axis: 0 },
    [220, 100],
    [320, 100],
    [2000, 500, 0],
  ],
  ['an arc rotates the objects', { kind: 'rotate', axis: 2 }, [282, 100], [220, 38], [500, 1000, 0]],
])('%s', (_what, handle, from, to, moved) => {
  expect(handles.update(...to)).toBeNull();
  handles.begin(top, handle, ...from);
  const point = new Vector3(2000, 500, 0).applyMatrix4(handles.update(...to) ?? expect.fail('no transform'));
  expect(point.distanceTo(new Vector3(...moved))).toBeLessThan(1e-6);
  handles.end();
  expect(handles.update(...to)).toBeNull();
});

test.each<[RhinoGumballHandle, text: string, to: Place, moved: RhinoPoint | null]>([
  [{ kind: 'move', axis: 0 }, '500', [336, 130], [2500, 500, 0]],
  [{ kind: 'move', axis: 0 }, '500', [296, 100], [1500, 500, 0]],
  [{ kind: 'move', axis: 0 }, '+0.5m', [296, 100], [2500, 500, 0]],
  [{ kind: 'scale', axis: 0 }, '3', [320, 100], [4000, 500, 0]],
  [{ kind: 'scale', axis: 0 }, '0', [320, 100], null],
  [{ kind: 'rotate', axis: 2 }, '90', [240, 40], [500, 1000, 0]],
  [{ kind: 'rotate', axis: 2 }, 'x', [240, 40], null],
])('while %o is dragged, the typed value %s replaces that of the pointer', (handle, text, to, moved) => {
  handles.begin(top, handle, 316, 100);
  handles.update(...to);
  const point = new Vector3(2000, 500, 0);
  const transform = handles.typed(text, 0.001);
  expect(transform && point.applyMatrix4(transform).toArray().map(Math.round)).toEqual(moved);
});
