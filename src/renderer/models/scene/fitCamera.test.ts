import { Box3, OrthographicCamera, PerspectiveCamera, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { fitPerspective, fitPlan, fitSide } from './fitCamera';

/** A low, wide box away from the origin. */
const box = new Box3(new Vector3(100, 0, 50), new Vector3(140, 6, 60));

function edges(camera: PerspectiveCamera | OrthographicCamera): Box3 {
  camera.updateMatrixWorld();
  const seen = new Box3();
  for (const x of [box.min.x, box.max.x]) {
    for (const y of [box.min.y, box.max.y]) {
      for (const z of [box.min.z, box.max.z]) seen.expandByPoint(new Vector3(x, y, z).project(camera));
    }
  }
  return seen;
}

test.each([0.4, 1, 3])('the 3D view fits the whole box tightly with an aspect ratio of %s', (aspect) => {
  const camera = new PerspectiveCamera(50, aspect);
  fitPerspective(camera, box);
  const { min, max } = edges(camera);
  const farthest = Math.max(-min.x, max.x, -min.y, max.y);
  expect(farthest).toBeLessThan(1);
  expect(farthest).toBeGreaterThan(0.85);
});

test('a plan has north up, and a side view looks from its side', () => {
  const camera = new OrthographicCamera();
  fitPlan(camera, box, 1);
  expect(camera.top).toBeCloseTo(22);
  camera.updateMatrixWorld();
  expect(new Vector3(120, 0, 50).project(camera).y).toBeGreaterThan(0);

  fitSide(camera, box, 1, 'north');
  expect(camera.top).toBeCloseTo(23);
  camera.updateMatrixWorld();
  expect(new Vector3(140, 0, 50).project(camera).x).toBeLessThan(0);
  fitSide(camera, box, 1, 'west');
  expect(camera.top).toBeCloseTo(5.75);
});
