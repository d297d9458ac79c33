import { OrthographicCamera } from 'three';
import { rhinoViewPresets } from '../canvas/viewPresets';
import type { RhinoView, RhinoViewName } from '../editorTypes';

/** Returns a parallel view of 400 × 200 pixels, with 5 cm per pixel and the origin in the centre. */
export function rhinoTestView(name: RhinoViewName): RhinoView {
  const camera = new OrthographicCamera(-10, 10, 5, -5, -100, 100);
  const { from, up } = rhinoViewPresets[name];
  camera.up.copy(up);
  camera.position.copy(from).multiplyScalar(10);
  camera.lookAt(0, 0, 0);
  camera.updateProjectionMatrix();
  // The tested code doesn't use the element.
  const element = undefined as unknown as HTMLElement;
  return { name, element, camera, rect: { x: 0, y: 0, width: 400, height: 200 } };
}
