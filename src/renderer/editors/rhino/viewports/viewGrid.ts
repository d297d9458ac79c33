import { BufferGeometry, Float32BufferAttribute, Group, LineBasicMaterial, LineSegments } from 'three';
import type { RhinoViewName } from '../editorTypes';

const MAJOR_EVERY = 5;
/** How far it reaches, by the radius of the model. */
const REACH = 3;

/** The grid of a construction plane, flat in its own XZ plane. The axes run from the middle to the right and up. */
export function rhinoViewGrid(extent: number, step: number, major: number): Group {
  const count = Math.ceil(extent / step);
  const end = count * step;
  const lines = { minor: [] as number[], major: [] as number[] };
  for (let line = -count; line <= count; line += 1) {
    const at = line * step;
    lines[line % major === 0 ? 'major' : 'minor'].push(at, 0, -end, at, 0, end, -end, 0, at, end, 0, at);
  }
  const grey = (points: readonly number[], opacity: number) =>
    segments(
      points,
      new LineBasicMaterial({ color: '#8a8a8a', transparent: true, opacity, depthWrite: false }),
    );
  const axes = segments(
    [0, 0, 0, end, 0, 0, 0, 0, 0, 0, 0, -end],
    new LineBasicMaterial({ vertexColors: true, depthWrite: false }),
  );
  const [red, green] = [
    [0.85, 0.2, 0.2],
    [0.2, 0.7, 0.3],
  ] as const;
  axes.geometry.setAttribute('color', new Float32BufferAttribute([...red, ...red, ...green, ...green], 3));
  return new Group().add(grey(lines.minor, 0.16), grey(lines.major, 0.34), axes);
}

/** One for each view, as its plane lies, in steps that suit a model of this radius. */
export function viewGrids(radius: number): ReadonlyMap<RhinoViewName, Group> {
  const step = 10 ** Math.floor(Math.log10(Math.max(radius, 1e-6) / 5));
  const grid = (name: RhinoViewName) => {
    const made = rhinoViewGrid(REACH * radius, step, MAJOR_EVERY);
    if (name === 'Front') made.rotation.x = Math.PI / 2;
    if (name === 'Right') made.rotation.z = Math.PI / 2;
    made.visible = false;
    return [name, made] as const;
  };
  return new Map([grid('Top'), grid('Front'), grid('Right'), grid('Perspective')]);
}

/** The world's upward axis. */
export function zAxisLine(radius: number): LineSegments {
  const line = segments(
    [0, 0, 0, 0, REACH * radius, 0],
    new LineBasicMaterial({ color: '#3060d0', depthWrite: false }),
  );
  line.visible = false;
  return line;
}

const segments = (points: readonly number[], material: LineBasicMaterial) =>
  new LineSegments(
    new BufferGeometry().setAttribute('position', new Float32BufferAttribute(points, 3)),
    material,
  );
