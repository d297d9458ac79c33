import { DirectionalLight, HemisphereLight, type Light } from 'three';

/** Creates calm daylight from above, with a weaker light from behind so that no side is too dark. */
export function createLights(): readonly Light[] {
  const sky = new HemisphereLight('#ffffff', '#9a9a9e', 1.1);
  sky.position.set(0, 50, 0);
  const key = new DirectionalLight('#ffffff', 1.2);
  key.position.set(5, 10, 7.5);
  const fill = new DirectionalLight('#ffffff', 0.4);
  fill.position.set(-6, 4, -8);
  return [sky, key, fill];
}
