import type { Object3D } from 'three';

/** What exporters write to a node of a glTF file beside its geometry. */
export type NodeMetadata = (key: string) => string | undefined;

const ID_KEYS = ['id', 'element_id', 'elementId'];

export function metadataOf({ userData }: Object3D): NodeMetadata {
  return (key) => {
    const value: unknown = userData[key];
    if (typeof value === 'number' && Number.isFinite(value)) return String(value);
    return typeof value === 'string' && value.trim() !== '' ? value : undefined;
  };
}

export function metadataId(node: Object3D): string | undefined {
  const metadata = metadataOf(node);
  return ID_KEYS.map(metadata).find((id) => id !== undefined);
}

/** Exporters and readers number what has no name of its own. */
export function meaningfulName({ name }: Object3D): string | undefined {
  return name !== '' && !/^mesh_\d+(_\d+)?(_instance_\d+)?$/.test(name) ? name : undefined;
}

/** Those that the elements name; the file has no list of them. */
export function levelsIn(scene: Object3D): readonly { readonly name: string }[] {
  const names = new Set<string>();
  scene.traverse((node) => {
    const name = metadataOf(node)('level');
    if (name !== undefined) names.add(name);
  });
  return Array.from(names, (name) => ({ name }));
}
