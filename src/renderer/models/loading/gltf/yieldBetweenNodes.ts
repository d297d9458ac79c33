import type { GLTFLoaderPlugin, GLTFParser } from 'three/addons/loaders/GLTFLoader.js';
import { ReadProblem } from '../../../app/files/readAs';
import { yieldToEventLoop } from '../../yieldToEventLoop';

const TURN_MS = 20;
/** Maximum number of parts in all nodes. The page can't hold more objects. */
const MAX_PARTS = 500_000;
/** Maximum number of values that a file may claim without containing them. Each takes up to four bytes. */
const MAX_MISSING_VALUES = 100_000_000;

/** The fields of a glTF file that are checked before it is read. */
interface GltfFile {
  readonly nodes?: readonly { readonly mesh?: number; readonly children?: readonly number[] }[];
  readonly meshes?: readonly { readonly primitives?: readonly unknown[] }[];
  readonly accessors?: readonly {
    readonly bufferView?: number;
    readonly count?: number;
    readonly type?: string;
  }[];
}

/** Lets the page respond between the nodes of a file. Otherwise, the reader would block it until the end. */
export function yieldBetweenNodes(parser: GLTFParser): GLTFLoaderPlugin {
  const file: GltfFile = parser.json;
  refuseCycles(file.nodes ?? []);
  refuseClaims(file);
  let began = performance.now();
  let turn = Promise.resolve();
  const next = async () => {
    if (performance.now() - began < TURN_MS) return;
    await yieldToEventLoop();
    began = performance.now();
  };
  return {
    name: 'turns',
    loadNode: (index) => {
      turn = turn.then(next);
      return turn.then(() => parser.loadNode(index));
    },
  };
}

/**
 * Throws if nodes contain each other. The reader would wait forever, because each node waits for its
 * children.
 */
function refuseCycles(nodes: NonNullable<GltfFile['nodes']>): void {
  const parents = new Map<number, number>();
  for (const { children = [] } of nodes) {
    for (const child of children) parents.set(child, (parents.get(child) ?? 0) + 1);
  }
  const free = [...nodes.keys()].filter((node) => !parents.has(node));
  // The list grows during the loop.
  for (const node of free) {
    for (const child of nodes[node]?.children ?? []) {
      const left = (parents.get(child) ?? 0) - 1;
      parents.set(child, left);
      if (left === 0) free.push(child);
    }
  }
  if (free.length < nodes.length) {
    throw new ReadProblem('This glTF file can’t be read: some of its parts contain each other.');
  }
}

const VALUES_OF_TYPE: Readonly<Record<string, number>> = {
  SCALAR: 1,
  VEC2: 2,
  VEC3: 3,
  VEC4: 4,
  MAT2: 4,
  MAT3: 9,
  MAT4: 16,
};

/**
 * Throws if a file stands for far more than it contains. A small file can use a mesh of thousands of parts
 * thousands of times, or claim points without data, which are all zero.
 */
function refuseClaims({ nodes = [], meshes = [], accessors = [] }: GltfFile): void {
  const parts = nodes.reduce((sum, { mesh = -1 }) => sum + (meshes[mesh]?.primitives?.length ?? 0), 0);
  if (parts > MAX_PARTS) {
    throw new ReadProblem(
      `This glTF file has ${parts.toLocaleString('en-US')} parts, which is more than a window can show.`,
    );
  }
  const missing = accessors
    .filter(({ bufferView }) => bufferView === undefined)
    .reduce((sum, { count = 0, type = '' }) => sum + count * (VALUES_OF_TYPE[type] ?? 1), 0);
  if (missing > MAX_MISSING_VALUES) {
    throw new ReadProblem('This glTF file can’t be read: most of its points have no data.');
  }
}
