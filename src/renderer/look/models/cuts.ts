import { type Box3, Plane, Vector3 } from 'three';
import { LOOK_LIMITS, type LookShot, type ShotSection } from '../../../shared/records/look';
import { metres } from '../numbers';
import type { ShotLevel } from './selection';

/**
 * Distance in metres by which every cut is shifted. Faces often lie exactly in the cutting plane and would be
 * drawn only partly.
 */
const CUT_OFFSET = 0.001;

/** A plane that cuts the model along an axis of the scene. */
export interface CutPlane {
  readonly axis: 'x' | 'y' | 'z';
  readonly at: number;
  /** 1 keeps the part with larger coordinates, -1 the part with smaller ones. */
  readonly keeps: 1 | -1;
  /** The same plane as an object of the 3D library. */
  readonly plane: Plane;
}

/** The cuts of a shot, with their description. */
export interface ShotCut {
  readonly planes: readonly CutPlane[];
  readonly text: string;
}

/** The cut of a section, and the direction from which it is viewed. */
export interface SectionCut extends ShotCut {
  readonly title: string;
  /** Direction from the model to the camera, in scene coordinates. */
  readonly direction: Vector3;
}

function cutPlane(axis: CutPlane['axis'], at: number, keeps: CutPlane['keeps']): CutPlane {
  const normal = new Vector3();
  normal[axis] = keeps;
  return { axis, at, keeps, plane: new Plane(normal, -keeps * at) };
}

/** Returns the cut of a plan. Without a level, the model has no storeys, as a road or a terrain. */
export function planCut(
  visible: Box3,
  level: ShotLevel | null,
  { cut_height }: LookShot,
): ShotCut & { readonly title: string } {
  if (!level && cut_height === undefined) {
    return {
      planes: [],
      text: 'nothing is cut, because the model has no storeys: pass `cut_height` to cut it above its lowest point',
      title: 'Plan · model from above',
    };
  }
  const { name, floor } = level ?? { name: undefined, floor: visible.min.y };
  const above = cut_height ?? LOOK_LIMITS.defaultCutHeight;
  const height = floor + above;
  return {
    planes: [cutPlane('y', height - CUT_OFFSET, -1)],
    text: `plan cut ${metres(above)} m above ${name ?? 'the lowest point'} (z = ${metres(height)}); everything above it is removed`,
    title: `Plan · ${name ?? 'model'} · cut ${metres(above)} m`,
  };
}

/**
 * Returns a cut that keeps everything between the floor of a level and the next one. Used if the elements
 * don't contain their storey.
 */
export function levelCut({ name, floor, next }: ShotLevel): ShotCut {
  const from = floor - 0.02;
  const planes = [cutPlane('y', from - CUT_OFFSET, 1)];
  if (next === undefined) return { planes, text: `only ${name}: z from ${metres(from)} up` };
  const to = next - 0.02;
  planes.push(cutPlane('y', to - CUT_OFFSET, -1));
  return { planes, text: `only ${name}: z from ${metres(from)} to ${metres(to)}` };
}

export function sectionCut({ x, y, look: wanted }: ShotSection, visible: Box3, notes: string[]): SectionCut {
  if (x !== undefined) {
    const look = wanted === 'west' ? 'west' : 'east';
    if (wanted && wanted !== look) notes.push(`a cut at x looks east or west; looking ${look}`);
    const keeps = look === 'east' ? 1 : -1;
    return {
      planes: [cutPlane('x', x + keeps * CUT_OFFSET, keeps)],
      text: `section at x = ${metres(x)}, looking ${look}; the part ${look === 'east' ? 'west' : 'east'} of it is removed`,
      title: `Section x = ${metres(x)} · looking ${look}`,
      direction: new Vector3(-keeps, 0, 0),
    };
  }
  const at = y ?? -visible.getCenter(new Vector3()).z;
  if (y === undefined) {
    notes.push(`no section x or y given: cut through the middle at y = ${metres(at)}`);
  }
  const look = wanted === 'south' ? 'south' : 'north';
  if (wanted && wanted !== look) notes.push(`a cut at y looks north or south; looking ${look}`);
  // North is the negative Z direction of the scene.
  const keeps = look === 'north' ? -1 : 1;
  return {
    planes: [cutPlane('z', -at + keeps * CUT_OFFSET, keeps)],
    text: `section at y = ${metres(at)}, looking ${look}; the part ${look === 'north' ? 'south' : 'north'} of it is removed`,
    title: `Section y = ${metres(at)} · looking ${look}`,
    direction: new Vector3(0, 0, -keeps),
  };
}

/** Returns the part of a box that remains after the cuts, or null if there is none. */
export function keptBox(box: Box3, planes: readonly CutPlane[]): Box3 | null {
  const result = box.clone();
  for (const { axis, at, keeps } of planes) {
    if (keeps > 0) result.min[axis] = Math.max(result.min[axis], at);
    else result.max[axis] = Math.min(result.max[axis], at);
  }
  return result.isEmpty() ? null : result;
}
