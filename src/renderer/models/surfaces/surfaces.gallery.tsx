import { useEffect, useRef } from 'react';
import { MeshStandardMaterial } from 'three';
import type { ArchicadSurface, SurfacesFile, SurfaceTexture } from '../../../shared/cad/archicad/surfaces';
import { uuidToIfcGuid } from '../../../shared/cad/ifcGuid';
import { fakeDolva } from '../../dev/fakeDolva';
import { ElementScene } from '../elements/ElementScene';
import { createModelViewport } from '../scene/ModelViewport';
import { boxModel } from '../testing/boxModel';
import { applyArchicadSurfaces } from './applyArchicadSurfaces';

/** Creates an image that is blue at the top, red at the bottom left and transparent at the bottom right. */
async function picture(): Promise<Uint8Array> {
  const canvas = new OffscreenCanvas(64, 64);
  const context = canvas.getContext('2d');
  if (context) {
    context.fillStyle = 'blue';
    context.fillRect(0, 0, 64, 32);
    context.fillStyle = 'red';
    context.fillRect(0, 32, 32, 32);
  }
  return new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer());
}

const texture = (alpha: SurfaceTexture['alpha'], file = 'textures/a.png'): SurfaceTexture => ({
  name: 'a',
  file,
  xSize: 1,
  ySize: 1,
  rotation: 0,
  mirrorX: false,
  mirrorY: false,
  alpha,
});

const surface = (name: string, more: Partial<ArchicadSurface> = {}): ArchicadSurface => ({
  name,
  color: [0, 0.8, 0],
  transparency: 0,
  ...more,
});

const surfaces = [
  surface('Colour'),
  surface('Colour behind the picture', { texture: texture('color') }),
  surface('Holes in the picture', { texture: texture('transparency') }),
  surface('Picture that is gone', { texture: texture('none', 'textures/gone.png') }),
  surface('Painted face', { color: [1, 1, 0] }),
];
/** Material names of the boxes in the exported model. The last one is defined by a library part. */
const materials = [...surfaces.slice(0, 4).map(({ name }) => name), 'Colour', 'Fabric'];

const guidOf = (at: number) => `${at}0000000-0000-4000-8000-000000000000`;

const file: SurfacesFile = {
  version: 1,
  surfaces,
  objects: [{ guid: guidOf(5), material: 'FABRIC', texture: { ...texture('none'), fromCorner: true } }],
  // Only the front of one box is painted. In Archicad, all boxes are ten metres further east.
  faces: surfaces.map((_, at) => ({
    guid: guidOf(at),
    box: [at * 2 + 10, 0, 0, at * 2 + 11, 1, 1],
    planes: at === 4 ? [[4, 0, -1, 0, 0]] : [[0, 0, 0, 1, 9]],
  })),
};

const core = fakeDolva({
  fs: {
    readFileBuffer: async (path) => {
      if (path.endsWith('/surfaces.json')) return new TextEncoder().encode(JSON.stringify(file));
      if (path.endsWith('/a.png')) return picture();
      throw new Error(`There is no ${path}`);
    },
  },
});

/** Shows a row of boxes from the south. */
function Boxes() {
  const area = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const { current } = area;
    if (!current) return;
    const before = globalThis.dolva;
    globalThis.dolva = core.api;
    const viewport = createModelViewport(current);
    const loading = new AbortController();
    const model = boxModel(
      materials.map((name, at) => ({
        id: uuidToIfcGuid(guidOf(at)) ?? '',
        size: [1, 1, 1],
        at: [at * 2 + 0.5, 0, -0.5],
        material: new MeshStandardMaterial({ name, color: 'black' }),
      })),
    );
    const show = async () => {
      await applyArchicadSurfaces(model, '/house/model.ifc', loading.signal);
      const scene = await ElementScene.build(model, { signal: loading.signal });
      viewport.container.add(scene.root);
      viewport.setMode('side');
      viewport.fit();
      current.dataset.shown = 'true';
    };
    show().catch((error: unknown) => {
      if (!loading.signal.aborted) console.error(error);
    });
    return () => {
      loading.abort();
      viewport.dispose();
      model.dispose();
      globalThis.dolva = before;
    };
  }, []);
  return <div ref={area} className="h-60 w-240 rounded-lg border" />;
}

export default { 'Surfaces of Archicad on a model': Boxes };
