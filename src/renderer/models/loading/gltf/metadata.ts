import type { Object3D } from 'three';
import type { Point3 } from '../../../../shared/records/look';

/** Returns a value that the exporter stored with a node of a glTF file. */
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

/** Returns the name of a node, unless it is a number that an exporter or the reader generated. */
export function meaningfulName({ name }: Object3D): string | undefined {
  return name !== '' && !/^mesh_\d+(_\d+)?(_instance_\d+)?$/.test(name) ? name : undefined;
}

/** Returns the levels that elements refer to. The file has no list of levels. */
export function levelsIn(scene: Object3D): readonly { readonly name: string }[] {
  const names = new Set<string>();
  scene.traverse((node) => {
    const name = metadataOf(node)('level');
    if (name !== undefined) names.add(name);
  });
  return Array.from(names, (name) => ({ name }));
}

/**
 * Returns the coordinates in the project of the scene's zero point, in metres. Exports from Rhino state them in
 * the unit of the document.
 */
export function frameOriginIn({ userData }: Object3D): Point3 | undefined {
  const { origin, unit_scale_m: unit } = userData as Readonly<Record<string, unknown>>;
  if (!Array.isArray(origin) || typeof unit !== 'number') return undefined;
  const [x, y, z] = origin.map((value) => Number(value) * unit);
  return [x, y, z].every(Number.isFinite) ? ([x, y, z] as unknown as Point3) : undefined;
}
