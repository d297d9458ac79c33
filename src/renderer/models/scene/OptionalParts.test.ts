import { Group, Object3D, PerspectiveCamera } from 'three';
import { expect, test, vi } from 'vitest';
import { OptionalParts, setOptional } from './OptionalParts';

test('lines of a slow model are hidden while the view moves', () => {
  vi.useFakeTimers();
  const lines = new Object3D();
  const faces = new Object3D();
  setOptional(lines, true);
  const camera = new PerspectiveCamera();
  const redraw = vi.fn();
  const parts = new OptionalParts(new Group().add(lines, faces), redraw);
  const drawn = (waited: number, moves = true) => {
    // The view still moves by invisible steps when it comes to rest.
    camera.position.x += moves ? 1 : 1e-4;
    parts.choose(camera, waited);
    return [lines, faces].map(({ layers }) => layers.test(camera.layers));
  };
  // A single slow frame doesn't hide the lines.
  expect([80, 5, 80, 80].map((waited) => drawn(waited)[0])).toEqual([true, true, true, true]);
  expect([drawn(80), drawn(5)]).toEqual([
    [false, true],
    [false, true],
  ]);
  expect(redraw).not.toHaveBeenCalled();
  vi.runAllTimers();
  expect(redraw).toHaveBeenCalledOnce();
  expect(drawn(5, false)).toEqual([true, true]);
  vi.useRealTimers();
});
