import {
  BoxGeometry,
  BufferGeometry,
  Float32BufferAttribute,
  Group,
  LineBasicMaterial,
  LineSegments,
  Matrix4,
  Mesh,
  MeshBasicMaterial,
  PerspectiveCamera,
  SphereGeometry,
  Vector3,
} from 'three';
import { expect, test } from 'vitest';
import { writeRhinoGlb } from '../../../../shared/cad/rhino/glb';
import { loadGltf } from '../../../models/loading/gltf/gltfLoader';
import { rhinoTestView } from '../testing/views';
import { DrawnModel } from './DrawnModel';
import { rhinoMatrixToViewer, rhinoToViewer, toRhinoMatrix, viewerToRhino } from './frame';
import { RhinoWireOverlay } from './RhinoWireOverlay';
import { readWires } from './wireRecords';

const above = rhinoTestView('Top');
const camera = new PerspectiveCamera(35, 2, 0.01, 1000);
camera.position.set(30, 24, 30);
camera.lookAt(0, 0, 0);
camera.updateMatrixWorld();
const aside = { ...rhinoTestView('Perspective'), camera };

const lines = (id: string, ...points: readonly number[]) => {
  const geometry = new BufferGeometry().setAttribute('position', new Float32BufferAttribute(points, 3));
  const made = new LineSegments(geometry, new LineBasicMaterial({ color: '#000000' }));
  made.userData = { id, type: 'Curve' };
  return made;
};

test('a line can be picked anywhere along its length, from above and from the side', async () => {
  const wires = new RhinoWireOverlay(await readWires(new Group().add(lines('long', -8, 0, 0, 8, 0, 0))));
  // The pointer is first 5 and then 7 pixels away from the line, near its end.
  expect(wires.pick(above, 350, 105)).toMatchObject({ id: 'long', point: new Vector3(7.5, 0, 0) });
  expect(wires.pick(above, 350, 107)).toBeNull();
  const end = new Vector3(7.5, 0, 0).project(camera);
  const at = [((end.x + 1) / 2) * aside.rect.width, ((1 - end.y) / 2) * aside.rect.height] as const;
  expect(wires.pick(aside, ...at)?.point.x).toBeCloseTo(7.5);
  wires.setFilter(() => false);
  expect(wires.pick(aside, ...at)).toBeNull();
  wires.dispose();
});

test('a selection rectangle finds objects that lie inside it, or all that it crosses', async () => {
  const model = new Group().add(lines('long', -8, 0, 0, 8, 0, 0), lines('short', -1, 0, 1, 1, 0, 1));
  const wires = new RhinoWireOverlay(await readWires(model));
  const found = (x0: number, x1: number, mode: 'inside' | 'touching') =>
    wires.idsInRect(above, { x0, y0: 90, x1, y1: 130 }, mode);
  expect(found(150, 250, 'inside')).toEqual(['short']);
  expect(found(150, 250, 'touching')).toEqual(['long', 'short']);
  expect(found(250, 300, 'touching')).toEqual(['long']);
  wires.dispose();
});

test('objects without lines use the edges of their meshes, and patches replace them', async () => {
  const mesh = new Mesh(new BoxGeometry(2, 2, 2), new MeshBasicMaterial());
  mesh.userData = { id: 'box' };
  mesh.position.x = 4;
  const wires = new RhinoWireOverlay(await readWires(new Group().add(mesh)));
  expect(wires.wires.get('box')?.positions).toHaveLength(12 * 6);
  expect(wires.box().min).toEqual(new Vector3(3, -1, -1));
  wires.applyPatch(await readWires(new Group().add(lines('box', 0, 0, 0, 1, 0, 0))), ['box']);
  expect(wires.box().max.x).toBeCloseTo(1);
  wires.applyPatch(new Map(), ['box']);
  expect(wires.box().isEmpty()).toBe(true);
  wires.dispose();
});

test('a mesh without edges, such as a tree, is drawn with its triangles', async () => {
  const mesh = new Mesh(new SphereGeometry(2, 32, 16), new MeshBasicMaterial());
  mesh.userData = { id: 'tree' };
  mesh.position.x = 4;
  const wires = new RhinoWireOverlay(await readWires(new Group().add(mesh)));
  expect(wires.box().min.x).toBeCloseTo(2);
  expect(wires.box().max.x).toBeCloseTo(6);
  wires.dispose();
});

test('points and transforms are converted between model and scene', () => {
  const frame = { scale: 0.001, origin: [1000, 2000, 0] } as const;
  const drawn = rhinoToViewer(frame, [1000, 2500, 5000]);
  expect(drawn.toArray()).toEqual([0, 5, -0.5]);
  expect(viewerToRhino(frame, drawn)).toEqual([1000, 2500, 5000]);
  const turn = new Matrix4().makeTranslation(1000, 0, 500).multiply(new Matrix4().makeRotationZ(Math.PI / 2));
  expect(toRhinoMatrix(turn).slice(8, 12)).toEqual([0, 0, 1, 500]);
  const moved = drawn.clone().applyMatrix4(rhinoMatrixToViewer(frame, turn));
  const [x, y, z] = new Vector3(1000, 2500, 5000).applyMatrix4(turn).toArray();
  expect(moved.distanceTo(rhinoToViewer(frame, [x, y, z]))).toBeLessThan(1e-9);
});

test('a drawn model reads its unit and origin from the file', async () => {
  const extras = { units: 'Millimeters', unit_scale_m: 0.001, origin: [500_000, 0, 0] } as const;
  const bytes = Uint8Array.from(writeRhinoGlb([], extras));
  const { signal } = new AbortController();
  const drawn = await DrawnModel.build(await loadGltf(bytes), [], { signal });
  expect(drawn.frame).toEqual({ scale: 0.001, origin: [500_000, 0, 0] });
  drawn.dispose();
});
