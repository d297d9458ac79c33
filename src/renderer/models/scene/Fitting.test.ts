import { Box3, BoxGeometry, Group, Mesh, OrthographicCamera, PerspectiveCamera, Vector3 } from 'three';
import { OrbitControls } from 'three/examples/jsm/controls/OrbitControls.js';
import { expect, test } from 'vitest';
import { Fitting } from './Fitting';

function viewOf(main: Box3) {
  const perspective = new PerspectiveCamera(50, 1.5);
  const controls = new OrbitControls(perspective, null);
  controls.enableDamping = true;
  const viewport = {
    perspective,
    ortho: new OrthographicCamera(),
    activeCamera: perspective,
    mode: '3d' as const,
    side: 'south' as const,
    container: new Group().add(new Mesh(new BoxGeometry(20, 10, 30)), new Mesh(new BoxGeometry(4000, 1, 1))),
    controls,
    reach: 10,
    viewedModel: () => ({ pickHit: () => null, visibleBox: () => null, mainBox: () => main }),
    requestRender: () => {},
  };
  return { ...viewport, fitting: new Fitting(viewport) };
}

test('a view that nobody moved is fitted again after its size has changed', () => {
  // Rounding differs from place to place.
  for (let place = 0; place < 50; place += 1) {
    const main = new Box3(new Vector3(place / 7, 0, 0), new Vector3(20 + place / 3, 10, 30));
    const { fitting, controls, perspective } = viewOf(main);
    fitting.showMain();
    for (let frame = 0; frame < 5; frame += 1) controls.update();
    expect(fitting.showsMain).toBe(true);

    const before = perspective.position.clone();
    perspective.aspect = 0.3;
    fitting.repeat();
    expect(perspective.position.distanceTo(before)).toBeGreaterThan(1);
  }
});

test('elements far from the main part can be seen, and a moved view is kept', () => {
  const { fitting, perspective } = viewOf(new Box3(new Vector3(-10, -5, -15), new Vector3(10, 5, 15)));
  fitting.showMain();
  expect(perspective.position.length()).toBeLessThan(100);
  expect(perspective.far).toBeGreaterThan(4000);

  perspective.position.x += 1;
  const moved = perspective.position.clone();
  fitting.repeat();
  expect([fitting.showsMain, perspective.position.equals(moved)]).toEqual([false, true]);
});
