import { BufferAttribute, type BufferGeometry, Mesh, type Object3D, SkinnedMesh, Vector3 } from 'three';
import { eachInSlices } from '../eachInSlices';
import { isMesh } from './isMesh';

/**
 * Replaces the meshes that have bones or active morph targets by plain meshes in their current pose. The
 * vertices of such a mesh are in its raw pose, and in the scale of the raw pose: a person can be 100 times
 * too small without the bones.
 */
export async function poseMeshes(scene: Object3D, signal?: AbortSignal): Promise<void> {
  scene.updateMatrixWorld(true);
  const meshes: Mesh[] = [];
  scene.traverse((object) => {
    if (isMesh(object) && isDeformed(object)) meshes.push(object);
  });
  const pose = (mesh: Mesh) => {
    const posed = new Mesh().copy(mesh, false);
    try {
      posed.geometry = posedGeometry(mesh);
    } catch {
      // The mesh lacks bones. It keeps its raw pose.
      posed.geometry = posedGeometry(posed);
    }
    replaceObject(mesh, posed);
  };
  await eachInSlices(meshes, pose, signal ? { signal } : {});
}

/** Puts an object in the place of another one, whose children it takes. */
export function replaceObject(old: Object3D, replacement: Object3D): void {
  const { parent } = old;
  for (const child of [...old.children]) replacement.add(child);
  if (!parent) return;
  parent.children[parent.children.indexOf(old)] = replacement;
  replacement.parent = parent;
  old.parent = null;
}

function isDeformed(mesh: Mesh): boolean {
  if (!mesh.geometry.getAttribute('position')) return false;
  return mesh instanceof SkinnedMesh || mesh.morphTargetInfluences?.some(Boolean) === true;
}

function posedGeometry(mesh: Mesh): BufferGeometry {
  const geometry = mesh.geometry.clone();
  const vector = new Vector3();
  for (const name of ['position', 'normal']) {
    const count = geometry.getAttribute(name)?.count ?? 0;
    // The file can store integers, which are too coarse for the result.
    const values = new Float32Array(count * 3);
    for (let vertex = 0; vertex < count; vertex += 1) {
      mesh.getVertexAttribute(name, vertex, vector);
      if (name === 'normal') vector.normalize();
      vector.toArray(values, vertex * 3);
    }
    if (count > 0) geometry.setAttribute(name, new BufferAttribute(values, 3));
  }
  geometry.morphAttributes = {};
  for (const name of ['tangent', 'skinIndex', 'skinWeight']) geometry.deleteAttribute(name);
  geometry.boundingBox = null;
  geometry.boundingSphere = null;
  return geometry;
}
