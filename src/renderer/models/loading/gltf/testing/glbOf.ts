interface GlbNode {
  readonly name?: string;
  readonly extras?: Readonly<Record<string, unknown>>;
  readonly mesh?: number;
  readonly children?: readonly number[];
}

interface GlbMesh {
  readonly name?: string;
  /** Number of pieces, such as one for each material. */
  readonly pieces?: number;
}

/** Creates a GLB file. Each mesh has pieces of one triangle, whose legs are one metre long. */
export async function glbOf(
  nodes: readonly GlbNode[],
  meshes: readonly GlbMesh[] = [{}],
  sceneExtras?: Readonly<Record<string, unknown>>,
): Promise<Uint8Array<ArrayBuffer>> {
  const corners = Float32Array.of(0, 0, 0, 1, 0, 0, 0, 1, 0);
  const children = new Set(nodes.flatMap((node) => node.children ?? []));
  const document = {
    asset: { version: '2.0' },
    scene: 0,
    scenes: [{ nodes: [...nodes.keys()].filter((node) => !children.has(node)), extras: sceneExtras }],
    nodes,
    meshes: meshes.map(({ name, pieces = 1 }) => ({
      name,
      primitives: Array.from({ length: pieces }, () => ({ attributes: { POSITION: 0 } })),
    })),
    accessors: [
      { bufferView: 0, componentType: 5126, count: 3, type: 'VEC3', min: [0, 0, 0], max: [1, 1, 0] },
    ],
    bufferViews: [{ buffer: 0, byteLength: corners.byteLength }],
    buffers: [{ byteLength: corners.byteLength }],
  };
  const json = JSON.stringify(document);
  const padded = json.padEnd(Math.ceil(json.length / 4) * 4);
  const length = 12 + 8 + padded.length + 8 + corners.byteLength;
  const numbers = (...values: readonly number[]) => Uint32Array.from(values);
  const pieces = [
    'glTF',
    numbers(2, length),
    numbers(padded.length),
    'JSON',
    padded,
    numbers(corners.byteLength),
    'BIN\0',
    corners,
  ];
  return new Uint8Array(await new Blob(pieces).arrayBuffer());
}
