import { useState } from 'react';
import { Mesh, Vector3 } from 'three';
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js';
import { ElementScene } from '../elements/ElementScene';
import type { PreparedModel } from '../preparedModel';
import { boxModel } from './boxModel';

const boxes = () =>
  boxModel(
    Array.from({ length: 50_000 }, (_, at) => ({
      id: `e${at}`,
      size: [0.6, 1, 0.6],
      at: [at % 50, Math.floor(at / 2500) * 1.5, Math.floor(at / 50) % 50],
    })),
  );

const WAYS: Readonly<Record<string, (model: PreparedModel) => Promise<unknown>>> = {
  'by element': async (model) => (await ElementScene.build(model, { hasEdges: false })).dispose(),
  plainly: async ({ root }) => {
    root.updateMatrixWorld();
    const placed = root.children.flatMap((box) =>
      box instanceof Mesh ? box.geometry.clone().applyMatrix4(box.matrixWorld) : [],
    );
    mergeGeometries(placed).dispose();
  },
};

/**
 * Calls the library with plain arrays, as views do. The engine then compiles its functions for all kinds of
 * arrays, which makes them slower.
 */
function callAsViewsDo(): void {
  for (let turn = 0; turn < 200_000; turn += 1) new Vector3(turn, 0, 0).toArray([]);
}

/** Merges large models and shows how long each took in ms. */
function Merging() {
  const [times, setTimes] = useState<readonly number[]>([]);
  const merge = async (way: (model: PreparedModel) => Promise<unknown>) => {
    callAsViewsDo();
    const model = boxes();
    const start = performance.now();
    await way(model);
    setTimes([...times, Math.round(performance.now() - start)]);
  };
  return (
    <>
      {Object.entries(WAYS).map(([name, way]) => (
        <button key={name} type="button" className="mr-4 underline" onClick={() => merge(way)}>
          Merge {name}
        </button>
      ))}
      <output>{times.join(' ')}</output>
    </>
  );
}

export default { 'One large model after another': () => <Merging /> };
