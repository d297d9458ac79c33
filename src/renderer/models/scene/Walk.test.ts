import { PerspectiveCamera, Vector3 } from 'three';
import { beforeEach, expect, test, vi } from 'vitest';
import type { ModelViewport } from './ModelViewport';
import { Walk } from './Walk';

let camera: PerspectiveCamera;
let canvas: EventTarget;
let walk: Walk;

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['performance'] });
  vi.stubGlobal('window', new EventTarget());
  camera = new PerspectiveCamera();
  canvas = Object.assign(new EventTarget(), { clientWidth: 100 });
  const viewport = {
    canvas,
    activeCamera: camera,
    controls: { target: new Vector3(0, 0, -10) },
    mode: '3d',
    reach: 10,
    setInteracting: () => {},
    requestRender: () => {},
  };
  walk = new Walk(viewport as unknown as ModelViewport, new AbortController().signal);
  return () => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  };
});

const key = (type: 'keydown' | 'keyup', code: string, more = {}) =>
  canvas.dispatchEvent(Object.assign(new Event(type), { code, ...more }));

/** Advances until the walk stops. Returns the time that it took in seconds. */
function rest(): number {
  for (let frame = 1; frame < 200; frame += 1) {
    vi.advanceTimersByTime(20);
    if (!walk.advance()) return frame * 0.02;
  }
  return Number.POSITIVE_INFINITY;
}

test('a tap shorter than a frame moves the view a little', () => {
  key('keydown', 'KeyW');
  key('keyup', 'KeyW');
  expect(rest()).toBeLessThan(1);
  expect(camera.position.z).toBeLessThan(-0.1);
  expect(camera.position.z).toBeGreaterThan(-1);
});

test('held keys move the view at a constant speed until a shortcut is pressed', () => {
  key('keydown', 'KeyW');
  key('keydown', 'KeyD');
  expect(rest()).toBe(Number.POSITIVE_INFINITY);
  expect(camera.position.length()).toBeCloseTo(4 * 6, -0.5);
  expect(camera.position.x).toBeCloseTo(-camera.position.z);
  key('keydown', 'ControlLeft', { ctrlKey: true });
  expect(rest()).toBeLessThan(1);
});
