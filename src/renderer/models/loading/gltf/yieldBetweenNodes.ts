import type { GLTFLoaderPlugin, GLTFParser } from 'three/addons/loaders/GLTFLoader.js';
import { ReadProblem } from '../../../app/files/readAs';
import { yieldToEventLoop } from '../../yieldToEventLoop';

const TURN_MS = 20;

/** Lets the page respond between the nodes of a file. Otherwise, the reader would block it until the end. */
export function yieldBetweenNodes(parser: GLTFParser): GLTFLoaderPlugin {
  refuseCycles(parser.json.nodes ?? []);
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
function refuseCycles(nodes: readonly { readonly children?: readonly number[] }[]): void {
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
    throw new ReadProblem("This glTF file can't be read: some of its parts contain each other.");
  }
}
