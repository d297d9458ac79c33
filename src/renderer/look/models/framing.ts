import { Box3, OrthographicCamera, PerspectiveCamera, Vector3 } from 'three';
import { roundTo } from '../../../shared/geometry/roundTo';
import type { LookShot, LookSide, ShotResult } from '../../../shared/records/look';
import { mainElements } from '../../models/elements/mainElements';
import type { SceneElement } from '../../models/elements/SceneElement';
import { metres } from '../numbers';
import { type Outlier, outlierNote } from '../outlierNote';
import { decimalsFor, toModel, toScene } from './axes';
import { frameOrthographic, framePerspective, NORTH, presetDirection, UP } from './cameras';
import { type CutPlane, keptBox, levelCut, planCut, sectionCut } from './cuts';
import { highWindowsNote } from './highWindows';
import type { LookModel } from './LookModel';
import { facingOf } from './north';
import { groundLevel, type ShotSelection } from './selection';

const SIDES: Readonly<Record<LookSide, Vector3>> = {
  north: new Vector3(0, 0, -1),
  south: new Vector3(0, 0, 1),
  east: new Vector3(1, 0, 0),
  west: new Vector3(-1, 0, 0),
};
/** Camera elevation in degrees above which the image gets a north arrow. */
const STEEP = 80;

export interface ShotFraming {
  readonly title: string;
  readonly camera: PerspectiveCamera | OrthographicCamera;
  /** Description of the camera for the agent. */
  readonly cameraInfo: NonNullable<ShotResult['camera']>;
  readonly planes: readonly CutPlane[];
  readonly cut?: string;
  readonly northUp: boolean;
  readonly metresPerPixel?: number;
}

/** Determines the cuts and the camera of a shot. */
export function frameShot(
  model: LookModel,
  shot: LookShot,
  selection: ShotSelection,
  { width, height }: { readonly width: number; readonly height: number },
  notes: string[],
): ShotFraming {
  const visible = visibleBox(model, shot, selection, notes);
  const aspect = width / height;
  const frameOf = (planes: readonly CutPlane[]) => {
    const frame = frameBox(model, shot, selection, visible);
    const remaining = keptBox(frame, planes);
    // Without a level, a plan shows the ground floor.
    const advice = shot.view === 'plan' && !selection.level ? ': pass `level` to see another storey' : '';
    if (!remaining) notes.push(`nothing is left on the kept side of the cut${advice}`);
    return remaining ?? frame;
  };
  const fromSide = (box: Box3, direction: Vector3, up: Vector3) => {
    const camera = new OrthographicCamera();
    const metresPerPixel = frameOrthographic(camera, box, direction, up, aspect, height);
    const decimals = decimalsFor(box);
    const cameraInfo = {
      projection: 'orthographic',
      position: toModel(camera.position, decimals),
      look_at: toModel(box.getCenter(new Vector3()), decimals),
      metres_per_pixel: roundTo(metresPerPixel, decimals + 2),
    } as const;
    return { camera, cameraInfo, metresPerPixel };
  };

  switch (shot.view) {
    case 'plan': {
      const level = selection.level ?? groundLevel(model);
      const { planes, text, title } = planCut(visible, level, shot);
      const [cut] = planes;
      if (cut && level) notes.push(...highWindowsNote(model, selection, level, cut.at));
      return { ...fromSide(frameOf(planes), UP, NORTH), title, planes, cut: text, northUp: true };
    }
    case 'section': {
      const { planes, text, title, direction } = sectionCut(shot.section ?? {}, visible, notes);
      return { ...fromSide(frameOf(planes), direction, UP), title, planes, cut: text, northUp: false };
    }
    case 'elevation': {
      const { side = 'south' } = shot;
      const facing = facingOf(side, model.model.north ?? 0);
      const title = `Elevation · ${side} side${facing === side ? '' : `, which faces ${facing}`}`;
      return { ...fromSide(frameOf([]), SIDES[side], UP), title, planes: [], northUp: false };
    }
    default: {
      const { level, levelIsEmpty } = selection;
      const cut = level && levelIsEmpty ? levelCut(level) : null;
      const planes = cut?.planes ?? [];
      const { label, ...view } = perspectiveView(model, shot, frameOf(planes), aspect);
      const title = `3D · ${level ? `${level.name} ` : ''}${label}`;
      return { ...view, title, planes, ...(cut && { cut: cut.text }) };
    }
  }
}

function perspectiveView(model: LookModel, shot: LookShot, frame: Box3, aspect: number) {
  const { position, look_at, zoom, ...turn } = shot.camera ?? {};
  const decimals = decimalsFor(frame);
  const describeCamera = (camera: PerspectiveCamera, target: Vector3) =>
    ({
      projection: 'perspective',
      position: toModel(camera.position, decimals),
      look_at: toModel(target, decimals),
      fov: camera.fov,
    }) as const;
  if (position && look_at) {
    const far = 10 * model.bounds.getSize(new Vector3()).length() + 1000;
    const camera = new PerspectiveCamera(60, aspect, 0.05, far);
    const target = toScene(look_at);
    camera.position.copy(toScene(position));
    camera.lookAt(target);
    const label = `eye at ${position.map(metres).join(', ')}`;
    return { label, camera, cameraInfo: describeCamera(camera, target), northUp: false };
  }
  const { direction, elevation, label } = presetDirection(turn);
  const camera = new PerspectiveCamera(50, aspect);
  framePerspective(camera, frame, direction, zoom);
  const target = frame.getCenter(new Vector3());
  return { label, camera, cameraInfo: describeCamera(camera, target), northUp: elevation > STEEP };
}

/** Returns the box around the visible elements, without those that lie far from the rest. */
function visibleBox(
  model: LookModel,
  { area }: LookShot,
  { shown, rest, focus }: ShotSelection,
  notes: string[],
): Box3 {
  const shapes = [...shown.flatMap((index) => model.elements[index]?.shape ?? []), ...rest];
  const { box, distant } = mainElements(shapes);
  if (box.isEmpty()) {
    notes.push('nothing is drawn: every element is filtered out');
    return model.bounds.clone();
  }
  if (distant.length > 0 && !area && focus.size === 0)
    notes.push(outlierNote('model', distant.map(outlierOf)));
  return box;
}

export function outlierOf({ id, ref, box }: SceneElement): Outlier {
  const [x, y] = toModel(box.getCenter(new Vector3()));
  return { name: `${ref.type || 'Element'} ${ref.name || id}`, x, y };
}

/**
 * Returns the box that the image shows: the elements in focus, otherwise the requested area, otherwise
 * everything.
 */
function frameBox(model: LookModel, { area }: LookShot, { focus }: ShotSelection, visible: Box3): Box3 {
  const box = new Box3();
  for (const index of focus) {
    const shape = model.elements[index]?.shape;
    if (shape) box.union(shape.box);
  }
  if (!box.isEmpty()) {
    const size = box.getSize(new Vector3());
    // Shows what is around the elements, but no more than there is around small parts.
    const surroundings = Math.min(1, 0.15 * visible.getSize(new Vector3()).length());
    return box.expandByScalar(Math.max(surroundings, 0.15 * Math.max(size.x, size.y, size.z)));
  }
  if (area?.length === 6) {
    const [x0 = 0, y0 = 0, z0 = 0, x1 = 0, y1 = 0, z1 = 0] = area;
    return box.setFromPoints([toScene([x0, y0, z0]), toScene([x1, y1, z1])]);
  }
  if (area?.length === 4) {
    const [x0 = 0, y0 = 0, x1 = 0, y1 = 0] = area;
    return box.setFromPoints([toScene([x0, y0, visible.min.y]), toScene([x1, y1, visible.max.y])]);
  }
  return visible.clone();
}
