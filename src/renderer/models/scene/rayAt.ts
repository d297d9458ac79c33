import { Raycaster, Vector2 } from 'three';
import type { ModelViewport } from './ModelViewport';

/**
 * Returns the ray for a point in the window. It is limited to the distances that are drawn, so that it can't
 * hit anything invisible.
 */
export function rayAt(viewport: ModelViewport, clientX: number, clientY: number): Raycaster {
  const { canvas, activeCamera, cut } = viewport;
  const { left, top, width, height } = canvas.getBoundingClientRect();
  const point = new Vector2(((clientX - left) / width) * 2 - 1, 1 - ((clientY - top) / height) * 2);
  const raycaster = new Raycaster();
  activeCamera.updateMatrixWorld();
  raycaster.setFromCamera(point, activeCamera);
  raycaster.near = activeCamera.near;
  raycaster.far = activeCamera.far;
  if (!cut) return raycaster;
  const crossing = raycaster.ray.distanceToPlane(cut) ?? Number.POSITIVE_INFINITY;
  const beginsAbove = cut.distanceToPoint(raycaster.ray.origin) < 0;
  if (beginsAbove) raycaster.near = Math.max(raycaster.near, crossing);
  else raycaster.far = Math.min(raycaster.far, crossing);
  return raycaster;
}
