import { Vector3 } from 'three';
import { expect, test } from 'vitest';
import type { RhinoView, RhinoViewName } from '../editorTypes';
import { rhinoToViewer, viewerToRhino } from '../scene/frame';
import { rhinoTestView } from '../testing/views';
import {
  aimCamera,
  fillRect,
  newCamera,
  pixelAt,
  planePoint,
  raycasterAt,
  setNearPlane,
  withOtherProjection,
} from './viewCameras';

const viewOf = (name: RhinoViewName, width: number, height: number): RhinoView => ({
  name,
  camera: newCamera(name),
  rect: { x: 0, y: 0, width, height },
  // The tested functions don't use the element.
  element: {} as HTMLElement,
});
const center = new Vector3(40, 5, -30);

test.each([
  ['Top', 400, 300],
  ['Perspective', 200, 600],
  ['Right', 150, 600],
] as const)('%s shows the whole model in a view of any proportions', (name, width, height) => {
  const view = viewOf(name, width, height);
  aimCamera(view, center, 8);
  const across = Math.min(width, height) * pixelAt(view, center);
  expect(across).toBeGreaterThan(16);
  expect(across).toBeLessThan(24);
  expect(raycasterAt(view, width / 2, height / 2).ray.distanceToPoint(center)).toBeLessThan(1e-6);
  // The model stays completely visible when the cell changes its proportions. Restoring the proportions also
  // restores the view.
  const size = pixelAt(view, center);
  const narrow = { ...view, rect: { x: 0, y: 0, width: 100, height: 700 } };
  fillRect(narrow);
  expect(100 * pixelAt(narrow, center)).toBeCloseTo(across);
  fillRect(view);
  expect(pixelAt(view, center)).toBeCloseTo(size);
});

test.each(['Top', 'Front', 'Right', 'Perspective'] as const)('%s shows a model of any size', (name) => {
  const view = viewOf(name, 400, 300);
  for (const radius of [0.01, 8, 200_000]) {
    aimCamera(view, center, radius);
    setNearPlane(view.camera, center);
    view.camera.updateMatrixWorld();
    const away = view.camera.getWorldDirection(new Vector3());
    for (const side of [-radius, radius]) {
      const depth = center.clone().addScaledVector(away, side).project(view.camera).z;
      expect(Math.abs(depth)).toBeLessThan(1);
    }
  }
});

test.each([8, 200])(
  'a perspective view of a model with a radius of %i m can tell a window from its wall',
  (radius) => {
    const view = viewOf('Perspective', 400, 300);
    aimCamera(view, center, radius);
    setNearPlane(view.camera, center);
    view.camera.updateMatrixWorld();
    const away = view.camera.getWorldDirection(new Vector3());
    const depthAt = (distance: number) =>
      center.clone().addScaledVector(away, distance).project(view.camera).z * 0.5 * 2 ** 24;
    expect(depthAt(0.1) - depthAt(0)).toBeGreaterThan(2);
  },
);

test('switching between parallel and perspective keeps the size of objects', () => {
  const view = viewOf('Front', 400, 300);
  aimCamera(view, center, 8);
  const size = pixelAt(view, center);
  const perspective = { ...view, camera: withOtherProjection(view, center) };
  expect(pixelAt(perspective, center)).toBeCloseTo(size);
  const back = { ...view, camera: withOtherProjection(perspective, center) };
  expect(pixelAt(back, center)).toBeCloseTo(size);
  const towards = back.camera.getWorldDirection(new Vector3());
  expect(towards.distanceTo(new Vector3(0, 0, -1))).toBeLessThan(1e-6);
});

test('points are found on the construction plane even if the model is far from its origin', () => {
  const frame = { scale: 1, origin: [500_000, 5_000_000, 400] } as const;
  const through = rhinoToViewer(frame, [0, 0, 0]);
  const at = (name: RhinoViewName) => {
    const point = planePoint(rhinoTestView(name), 220, 80, through);
    return viewerToRhino(frame, point ?? expect.fail('no point')).map(Math.round);
  };
  expect(at('Top')).toEqual([500_001, 5_000_001, 0]);
  expect(at('Front')).toEqual([500_001, 0, 401]);
});
