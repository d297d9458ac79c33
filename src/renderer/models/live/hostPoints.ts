import { Plane, Vector3 } from 'three';
import type { ModelViewport } from '../scene/ModelViewport';
import { rayAt } from '../scene/rayAt';
import type { HostPoint } from './hostViewTypes';
import type { IdCodec } from './idCodec';
import type { PatchedScene } from './PatchedScene';

/** Returns the point of the model below a position in the window, in metres of the document. */
export function hostPointAt(
  viewport: ModelViewport,
  scene: PatchedScene | null,
  { fromModel }: IdCodec,
  clientX: number,
  clientY: number,
): HostPoint | null {
  const raycaster = rayAt(viewport, clientX, clientY);
  const { ray } = raycaster;
  const hit = scene?.pickHit(raycaster) ?? null;
  const point = new Vector3();
  if (hit) ray.at(hit.distance, point);
  else {
    const centre = scene?.visibleBox()?.getCenter(new Vector3()) ?? new Vector3();
    const across = viewport.activeCamera.getWorldDirection(new Vector3());
    if (!ray.intersectPlane(new Plane().setFromNormalAndCoplanarPoint(across, centre), point)) return null;
  }
  const { x, y, z } = point;
  return { x, y: -z, z: y, id: hit && fromModel(hit.id) };
}

/** Returns the vertical position of a height on the canvas, or null if this isn't a side view. */
export function screenYOfHeight({ mode, ortho, canvas }: ModelViewport, height: number): number | null {
  if (mode !== 'side') return null;
  ortho.updateMatrixWorld();
  const point = new Vector3(ortho.position.x, height, ortho.position.z);
  return ((1 - point.project(ortho).y) / 2) * canvas.clientHeight;
}
