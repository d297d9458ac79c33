import { useEffect, useState } from 'react';
import type { LookResult, LookShot } from '../../../shared/records/look';
import { lookAtModel } from '../lookAtModel';
import { fakeRevit } from './fakeRevit';

const SHOTS: readonly LookShot[] = [
  { view: 'drawing' },
  { view: 'drawing', style: 'by_type', focus: ['OST_Doors', 'none'], show_only: ['wall'] },
  { view: 'drawing', drawing: 'Lights' },
  { view: 'drawing', drawing: 'A102', area: [0.5, 0.5, 1, 1], focus: ['wall'] },
  { view: 'drawing', drawing: 'A101 Plans', zoom: 2 },
  { view: 'drawing', drawing: 'Nowhere' },
];

/** Returns an image with four quarters in different colours. */
async function picture(width: number): Promise<Uint8Array> {
  const canvas = new OffscreenCanvas(width, width / 2);
  const context = canvas.getContext('2d');
  for (const [place, colour] of ['red', 'green', 'blue', 'gold'].entries()) {
    if (context) context.fillStyle = colour;
    context?.fillRect(((place % 2) * width) / 2, (Math.floor(place / 2) * width) / 4, width / 2, width / 4);
  }
  return new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer());
}

let drawn: Promise<LookResult> | undefined;

/** Draws the shots once, although React runs each effect twice in development. */
function drawShots(): Promise<LookResult> {
  if (drawn) return drawn;
  const before = globalThis.dolva;
  globalThis.dolva = fakeRevit({ picture }).api;
  const request = { id: '1', path: '/House.rvt', refresh: false, width: 512, height: 384, shots: SHOTS };
  drawn = lookAtModel(request).finally(() => {
    globalThis.dolva = before;
  });
  return drawn;
}

function Drawings() {
  const [result, setResult] = useState<LookResult>();
  useEffect(() => {
    void drawShots().then(setResult);
  }, []);
  if (!result?.ok) return <p>{result?.error ?? 'Drawing …'}</p>;
  const results = result.shots.map(({ png: _png, ...shot }) => shot);
  return (
    <div className="grid grid-cols-3 gap-2" data-results={JSON.stringify(results)}>
      {result.shots.map(({ shot, title, png, notes }) => (
        <figure key={shot}>
          {png && <img src={png} alt={title} />}
          <figcaption className="text-xs">{notes?.join('; ')}</figcaption>
        </figure>
      ))}
    </div>
  );
}

export default { 'Drawings of a Revit project, as the agent sees them': Drawings };
