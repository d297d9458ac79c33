import { useEffect, useRef } from 'react';
import { Mesh, MeshStandardMaterial, type Object3D } from 'three';
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js';
import { ElementScene } from '../elements/ElementScene';
import type { PreparedModel } from '../preparedModel';
import { createModelViewport } from '../scene/ModelViewport';
import { boxModel } from './boxModel';

const COUNT = 50_000;
const ACROSS = 50;

const materials = ['#b8694d', '#ece9e2', '#3d434c', '#8fb7cc', '#bdbcb8'].map(
  (color) => new MeshStandardMaterial({ color }),
);

/** Creates a large block of 50,000 boxes, like a building full of furniture. */
const block = () =>
  boxModel(
    Array.from({ length: COUNT }, (_, at) => ({
      id: `e${at}`,
      size: [0.6, 0.6 + (at % 7) * 0.1, 0.6],
      at: [at % ACROSS, Math.floor(at / ACROSS ** 2) * 1.5, Math.floor(at / ACROSS) % ACROSS],
      ...(materials[at % materials.length] && { material: materials[at % materials.length] }),
    })),
  );

/** Draws an object made from the block. The arrow keys turn it. */
function Turning({
  name,
  make,
}: {
  readonly name: string;
  make(block: PreparedModel, signal: AbortSignal): Promise<Object3D>;
}) {
  const area = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (!area.current) return;
    const viewport = createModelViewport(area.current);
    viewport.canvas.ariaLabel = name;
    const making = new AbortController();
    const { signal } = making;
    const show = async () => {
      viewport.container.add(await make(block(), signal));
      viewport.fit();
      viewport.canvas.dataset.shown = 'true';
    };
    show().catch((error: unknown) => {
      if (!signal.aborted) console.error(error);
    });
    return () => {
      making.abort();
      viewport.dispose();
    };
  }, [name, make]);
  return <div ref={area} className="h-100 w-200 rounded-lg border" />;
}

const asElements = async (model: PreparedModel, signal: AbortSignal) =>
  (await ElementScene.build(model, { signal })).root;

async function asOneMesh({ root }: PreparedModel): Promise<Object3D> {
  root.updateMatrixWorld();
  const boxes = root.children.flatMap((box) =>
    box instanceof Mesh ? box.geometry.clone().applyMatrix4(box.matrixWorld) : [],
  );
  return new Mesh(mergeGeometries(boxes), materials[0]);
}

export default {
  'A model of 50,000 elements': () => <Turning name="elements" make={asElements} />,
  'The same triangles in one mesh': () => <Turning name="mesh" make={asOneMesh} />,
};
