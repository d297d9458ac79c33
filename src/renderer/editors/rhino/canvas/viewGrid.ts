import {
  BufferGeometry,
  Float32BufferAttribute,
  Group,
  LineBasicMaterial,
  LineSegments,
  type Sphere,
} from 'three';
import type { RhinoFrame, RhinoViewName } from '../editorTypes';
import { rhinoToViewer } from '../scene/frame';

const MAJOR_EVERY = 5;
/** Extent of the grid, as a multiple of the model's radius. */
const REACH = 3;

/** Returns the grid of a construction plane, in the XZ plane. */
function rhinoViewGrid(extent: number, step: number, major: number): Group {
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
  return new Group().add(grey(lines.minor, 0.16), grey(lines.major, 0.34));
}

/** Returns the axes of a construction plane, to the right and upwards. */
function planeAxes(end: number): LineSegments {
  const axes = segments(
    [0, 0, 0, end, 0, 0, 0, 0, 0, 0, 0, -end],
    new LineBasicMaterial({ vertexColors: true, depthWrite: false }),
  );
  const [red, green] = [
    [0.85, 0.2, 0.2],
    [0.2, 0.7, 0.3],
  ] as const;
  axes.geometry.setAttribute('color', new Float32BufferAttribute([...red, ...red, ...green, ...green], 3));
  return axes;
}

const originOf = (frame: RhinoFrame) => rhinoToViewer(frame, [0, 0, 0]);

/**
 * Returns a grid for each view, in its construction plane. The spacing depends on the radius of the model.
 */
export function viewGrids({ center, radius }: Sphere, frame: RhinoFrame): ReadonlyMap<RhinoViewName, Group> {
  const step = 10 ** Math.floor(Math.log10(Math.max(radius, 1e-6) / 5));
  const major = step * MAJOR_EVERY;
  const origin = originOf(frame);
  const offset = center.clone().sub(origin);
  // If the model is far from the origin, the grid is moved there by whole grid cells. The axes stay at the
  // origin.
  const near = origin.clone();
  if (offset.length() > REACH * radius) near.add(offset.divideScalar(major).round().multiplyScalar(major));
  const grid = (name: RhinoViewName) => {
    const lines = rhinoViewGrid(REACH * radius, step, MAJOR_EVERY);
    const axes = planeAxes(Math.ceil((REACH * radius) / step) * step);
    lines.position.copy(near);
    axes.position.copy(origin);
    // The horizontal grid stays at the height of the origin. The depth of vertical grids is invisible, so
    // they move with the model to stay within the drawing range.
    if (name === 'Top' || name === 'Perspective') lines.position.y = origin.y;
    for (const part of [lines, axes]) {
      if (name === 'Front') part.rotation.x = Math.PI / 2;
      if (name === 'Right') part.rotation.set(Math.PI / 2, 0, -Math.PI / 2);
    }
    const made = new Group().add(lines, axes);
    made.visible = false;
    return [name, made] as const;
  };
  return new Map([grid('Top'), grid('Front'), grid('Right'), grid('Perspective')]);
}

/** Returns the vertical axis of the model. */
export function zAxisLine(radius: number, frame: RhinoFrame): LineSegments {
  const line = segments(
    [0, 0, 0, 0, REACH * radius, 0],
    new LineBasicMaterial({ color: '#3060d0', depthWrite: false }),
  );
  line.position.copy(originOf(frame));
  line.visible = false;
  return line;
}

const segments = (points: readonly number[], material: LineBasicMaterial) =>
  new LineSegments(
    new BufferGeometry().setAttribute('position', new Float32BufferAttribute(points, 3)),
    material,
  );
