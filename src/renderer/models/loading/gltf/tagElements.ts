import { LineSegments, type Object3D } from 'three';
import { ownElementTag, setElementTag } from '../../elementTags';
import type { ElementDescriptor } from '../../preparedModel';
import { isMesh } from '../isMesh';
import { meshTags } from '../meshTags';
import { meaningfulName, metadataId, metadataOf } from './metadata';

/** Tags the nodes that represent the elements of a scene. */
export function tagElements(scene: Object3D): void {
  const tagOf = meshTags();
  scene.traverse((mesh) => {
    if (!isMesh(mesh) && !(mesh instanceof LineSegments)) return;
    const nodes = selfAndAncestors(mesh, scene);
    // Lines without an id are drawn but aren't elements.
    if (!isMesh(mesh) && !nodes.some(metadataId)) return;
    // The id of an ancestor takes precedence over the name of the mesh, because files name each piece of an
    // element.
    const node = nodes.find(metadataId) ?? nodes.find(meaningfulName) ?? mesh;
    if (ownElementTag(node) === null) setElementTag(node, metadataId(node) ?? tagOf(meaningfulName(node)));
  });
}

function selfAndAncestors(mesh: Object3D, scene: Object3D): readonly Object3D[] {
  const nodes: Object3D[] = [];
  for (let at: Object3D | null = mesh; at !== null && at !== scene; at = at.parent) nodes.push(at);
  return nodes;
}

export function describeNode(node: Object3D, id: string): ElementDescriptor {
  const metadata = metadataOf(node);
  const hasId = metadataId(node) !== undefined;
  const kind = hasId ? [metadata('family'), metadata('type')].filter(Boolean).join(': ') : '';
  // The reader also stores the node's own name here, which is often just the id of the element.
  const name = metadata('name');
  const kindOfNode = isMesh(node) ? 'Mesh' : 'Object';
  return {
    id,
    name: (name !== id && name) || kind || node.name || undefined,
    type: (hasId && metadata('category')) || metadata('type') || (hasId ? 'Element' : kindOfNode),
    storey: metadata('level') ?? metadata('layer'),
  };
}
