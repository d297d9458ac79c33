import { PerspectiveCamera, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { turnView } from './turnView';

function view() {
  const camera = new PerspectiveCamera(50, 1);
  camera.position.set(0, 2, 10);
  const target = new Vector3(0, 2, 0);
  camera.lookAt(target);
  return { camera, target };
}

test('looking around keeps the camera in place and stops before the zenith', () => {
  const { camera, target } = view();
  turnView(camera, target, camera.position, -Math.PI / 2, 0);
  expect(camera.position.toArray()).toEqual([0, 2, 10]);
  expect(target.distanceTo(new Vector3(10, 2, 10))).toBeCloseTo(0);
  turnView(camera, target, camera.position, 0, -9);
  expect(target.y).toBeCloseTo(12, 2);
  turnView(camera, target, camera.position, 0, 0.01);
  expect(target.x).toBeGreaterThan(0.1);
});

test('orbiting a point keeps its position on the screen', () => {
  const { camera, target } = view();
  const pivot = new Vector3(1, 1, 4);
  const place = () => {
    camera.updateMatrixWorld();
    return pivot.clone().project(camera);
  };
  const before = place();
  turnView(camera, target, pivot, 0.7, 0.3);
  expect(place().distanceTo(before)).toBeCloseTo(0);
  expect(camera.position.distanceTo(new Vector3(0, 2, 10))).toBeGreaterThan(1);
});
