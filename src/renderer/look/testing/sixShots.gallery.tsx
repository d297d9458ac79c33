import { useState } from 'react';
import { Scene, WebGLRenderer } from 'three';
import type { LookShot } from '../../../shared/records/look';
import { GlassButton } from '../../kit/controls/GlassButton';
import { createLights } from '../../models/scene/lights';
import { sampleHouse } from '../../models/testing/sampleHouse';
import { drawModelShot } from '../models/drawModelShot';
import { frameShot } from '../models/framing';
import { indexLookModel, type LookModel } from '../models/LookModel';
import { selectElements } from '../models/selection';

const SIZE = { width: 1024, height: 768 };

const SHOTS: readonly LookShot[] = [
  { view: '3d' },
  { view: '3d', camera: { preset: 'north', tilt: 40 } },
  { view: 'plan', level: 1 },
  { view: 'section', section: { x: 2 } },
  { view: 'elevation' },
  { view: '3d', style: 'by_type' },
];

let loaded: Promise<LookModel> | undefined;
const house = () => {
  const source = { key: '', path: '', prepared: { status: 'ready', app: 'none', path: '' } };
  loaded ??= indexLookModel(source, sampleHouse());
  return loaded;
};

async function look(): Promise<readonly string[]> {
  const model = await house();
  const pictures: string[] = [];
  for (const [place, shot] of SHOTS.entries()) {
    pictures.push((await drawModelShot(model, shot, place + 1, SIZE.width, SIZE.height)).png);
  }
  return pictures;
}

let renderer: WebGLRenderer | undefined;
const bare = new Scene().add(sampleHouse().root, ...createLights());

/** Draws the same views with the 3D library alone. */
async function drawPlainly(): Promise<readonly string[]> {
  const model = await house();
  renderer ??= new WebGLRenderer({ antialias: true, preserveDrawingBuffer: true });
  renderer.setSize(SIZE.width, SIZE.height, false);
  const pictures: string[] = [];
  for (const shot of SHOTS) {
    const { camera, planes } = frameShot(model, shot, selectElements(model, shot, []), SIZE, []);
    renderer.clippingPlanes = planes.map(({ plane }) => plane);
    renderer.render(bare, camera);
    pictures.push(renderer.domElement.toDataURL('image/png'));
  }
  return pictures;
}

function Pictures({
  name,
  draw,
}: {
  readonly name: string;
  readonly draw: () => Promise<readonly string[]>;
}) {
  const [pictures, setPictures] = useState<readonly string[]>([]);
  const [took, setTook] = useState<number>();
  const start = async () => {
    setTook(undefined);
    const begun = performance.now();
    const drawn = await draw();
    setTook(performance.now() - begun);
    setPictures(drawn);
  };
  return (
    <div className="flex flex-col gap-3" data-pictures={name} data-took={took}>
      <GlassButton className="self-start" onClick={start}>
        {name}
      </GlassButton>
      <div className="grid grid-cols-3 gap-2">
        {pictures.map((picture, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the order of the images never changes
          <img key={place} src={picture} alt={`${name} ${place + 1}`} />
        ))}
      </div>
    </div>
  );
}

export default {
  'What the agent sees': () => <Pictures name="Look" draw={look} />,
  'The same from the 3D library alone': () => <Pictures name="Draw plainly" draw={drawPlainly} />,
};
