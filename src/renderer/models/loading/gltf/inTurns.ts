import type { GLTFLoaderPlugin, GLTFParser } from 'three/addons/loaders/GLTFLoader.js';
import { yieldToEventLoop } from '../../yieldToEventLoop';

const TURN_MS = 20;

/** The reader would do all its work in one go. This gives the page its turn between the nodes. */
export function inTurns(parser: GLTFParser): GLTFLoaderPlugin {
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
