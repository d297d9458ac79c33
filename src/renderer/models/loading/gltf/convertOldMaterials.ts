import type { GLTFLoaderPlugin, GLTFParser } from 'three/addons/loaders/GLTFLoader.js';

/** Name of the extension that older files use for materials. The glTF reader no longer supports it. */
const OLD = 'KHR_materials_pbrSpecularGlossiness';

interface GltfMaterial {
  pbrMetallicRoughness?: object;
  readonly extensions?: {
    readonly [OLD]?: {
      readonly diffuseFactor?: readonly number[];
      readonly diffuseTexture?: object;
      readonly glossinessFactor?: number;
    };
  };
}

/** Gives materials of the kind "specular glossiness" an ordinary colour and texture. */
export function convertOldMaterials(parser: GLTFParser): GLTFLoaderPlugin {
  const materials: readonly GltfMaterial[] = parser.json.materials ?? [];
  for (const material of materials) {
    const old = material.extensions?.[OLD];
    // Some files contain both kinds, so that every program can show them.
    if (!old || Object.keys(material.pbrMetallicRoughness ?? {}).some((key) => key.startsWith('base')))
      continue;
    material.pbrMetallicRoughness = {
      baseColorFactor: old.diffuseFactor,
      baseColorTexture: old.diffuseTexture,
      metallicFactor: 0,
      roughnessFactor: 1 - (old.glossinessFactor ?? 1),
    };
  }
  return { name: OLD };
}
