import { bar, DURATION, smooth } from './beats';
import { viewAt } from './camera';
import { DRAWING } from './drawing';
import { HALL } from './hall';
import { drawLockup } from './lockup';
import { type Light, Stage } from './Stage';
import { renderScore } from './score';
import { LIGHTS } from './shaders';
import { unit } from './solids';

const screen = document.querySelector('canvas') as HTMLCanvasElement;
const RATE = 30;
const size = { width: 2560, height: 1440 };
Object.assign(screen, size);
const picture = screen.getContext('2d', { willReadFrequently: true }) as CanvasRenderingContext2D;
const model = Object.assign(document.createElement('canvas'), size);
const stage = new Stage(model, HALL, DRAWING);

/** Returns the lights: the sun, and a uniform sky. */
function lightsAt(time: number): readonly Light[] {
  const dusk = smooth(bar(8, 2), bar(10), time);
  const angle = -1.5 + time * 0.028;
  const way = unit([Math.sin(angle), 0.85 - 0.3 * dusk, Math.cos(angle)]);
  const dawn = 0.2 + 0.8 * smooth(0, bar(3), time);
  const power = 1.15 * dawn * (1 - dusk);
  const sunlight: Light = { way, colour: [power, power * 0.95, power * 0.88] };
  const sky = Array.from({ length: LIGHTS - 1 }, (_, i): Light => {
    const up = (i + 0.5) / (LIGHTS - 1);
    const turn = i * 2.39996;
    const flat = Math.sqrt(1 - up * up);
    const power = 0.05 * dawn * (1 - 0.6 * dusk + 2 * smooth(bar(11), bar(12), time));
    return {
      way: [flat * Math.cos(turn), up, flat * Math.sin(turn)],
      colour: [power * 0.9, power, power * 1.15],
    };
  });
  return [sunlight, ...sky];
}

/** Returns the brightness of the lamps, which are turned on at sunset. */
const lampsAt = (time: number) => smooth(bar(8, 3), bar(10), time) * (1 - smooth(bar(11), bar(12), time));

function drawField(): void {
  const { width, height } = size;
  picture.save();
  picture.translate(-0.069 * width, 0.485 * height);
  picture.scale(0.886 * width, 0.696 * height);
  const field = picture.createRadialGradient(0, 0, 0, 0, 0, 1);
  field.addColorStop(0, '#1d1d1f');
  field.addColorStop(1, '#09090c');
  picture.fillStyle = field;
  picture.fillRect(-2, -2, 4, 4);
  picture.restore();
}

/** Returns a slight noise pattern, which hides the visible steps in dark gradients. */
function grainOf(side: number): CanvasPattern | null {
  const tile = new ImageData(side, side);
  let seed = 1;
  for (let i = 0; i < tile.data.length; i += 4) {
    seed = (seed * 48_271) % 2_147_483_647;
    tile.data.set([255, 255, 255, seed % 3], i);
  }
  const sheet = Object.assign(document.createElement('canvas'), { width: side, height: side });
  sheet.getContext('2d')?.putImageData(tile, 0, 0);
  return picture.createPattern(sheet, 'repeat');
}
const grain = grainOf(512);

function drawFrame(time: number): void {
  drawField();
  if (time < bar(13)) {
    stage.draw(time, viewAt(time, size.width / size.height), lightsAt(time), lampsAt(time));
    picture.drawImage(model, 0, 0);
  }
  drawLockup(picture, time);
  picture.fillStyle = grain ?? 'transparent';
  picture.fillRect(0, 0, size.width, size.height);
}

/** Functions that `make.mjs` calls in the page. They return files as data URLs. */
const film = {
  frames: Math.round(DURATION * RATE),
  frame(index: number): string {
    drawFrame(index / RATE);
    return screen.toDataURL('image/jpeg', 0.97);
  },
  /** Returns the samples of both channels alternately, as 32-bit floats. */
  async score(): Promise<string> {
    const score = await renderScore();
    const left = score.getChannelData(0);
    const right = score.getChannelData(1);
    const samples = new Float32Array(score.length * 2).map((_, i) => (i % 2 ? right : left)[i >> 1] ?? 0);
    return new Promise((resolve) => {
      const reader = new FileReader();
      reader.onload = () => resolve(reader.result as string);
      reader.readAsDataURL(new Blob([samples]));
    });
  },
};
Object.assign(globalThis, { film });
