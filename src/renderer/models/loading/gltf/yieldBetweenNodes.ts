import type { GLTFLoaderPlugin, GLTFParser } from 'three/addons/loaders/GLTFLoader.js';
import { ReadProblem } from '../../../app/files/readAs';
import { yieldToEventLoop } from '../../yieldToEventLoop';

const TURN_MS = 20;

/** The reader would do all its work in one go. This gives the page its turn between the nodes. */
export function yieldBetweenNodes(parser: GLTFParser): GLTFLoaderPlugin {
  refuseRings(parser.json.nodes ?? []);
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

/** Each node waits for its children, so those that contain each other would wait for ever. */
function refuseRings(nodes: readonly { readonly children?: readonly number[] }[]): void {
  const parents = new Map<number, number>();
  for (const { children = [] } of nodes) {
    for (const child of children) parents.set(child, (parents.get(child) ?? 0) + 1);
  }
  const free = [...nodes.keys()].filter((node) => !parents.has(node));
  // Grows while it is walked through.
  for (const node of free) {
    for (const child of nodes[node]?.children ?? []) {
      const left = (parents.get(child) ?? 0) - 1;
      parents.set(child, left);
      if (left === 0) free.push(child);
    }
  }
  if (free.length < nodes.length) {
    throw new ReadProblem("This glTF file can't be read: some of its parts contain each other.");
  }
}
