import { mkdirSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { PNG } from 'pngjs';

const SIZE = 256;

type Colour = readonly [red: number, green: number, blue: number, alpha?: number];

/** Returns a pseudo-random number from 0 to 1, which is always the same for the same position. */
const grain = (x: number, y: number): number => {
  const wave = Math.sin(x * 12.9898 + y * 78.233) * 43758.5453;
  return wave - Math.floor(wave);
};

const shaded = ([red, green, blue]: Colour, by: number, alpha = 255): Colour => [
  red * by,
  green * by,
  blue * by,
  alpha,
];

/**
 * Functions that return the colour of a texture at a position. Coordinates run from 0 to 1, to the right and
 * down.
 */
const pictures: Readonly<Record<string, (x: number, y: number) => Colour>> = {
  'brick wall.png': (x, y) => {
    const row = Math.floor(y * 8);
    const across = x * 4 + (row % 2) / 2;
    const isJoint = (y * 8) % 1 < 0.12 || across % 1 < 0.05;
    return isJoint ? [200, 192, 180] : shaded([176, 92, 66], 0.8 + 0.35 * grain(Math.floor(across) % 4, row));
  },
  'Oak Planks.png': (x, y) => {
    const plank = Math.floor(x * 5);
    const lines = 0.94 + 0.06 * Math.sin(40 * x + 3 * Math.sin(2 * Math.PI * y + plank));
    return (x * 5) % 1 < 0.03
      ? [96, 68, 42]
      : shaded([194, 150, 100], lines * (0.85 + 0.2 * grain(plank, 3)));
  },
  'Roof Tiles.png': (x, y) => {
    const wave = 0.75 + 0.3 * Math.sin(2 * Math.PI * ((x * 4) % 1));
    return shaded([158, 88, 68], (y * 3) % 1 < 0.08 ? 0.4 : wave);
  },
  'Leaves.png': (x, y) => {
    const column = Math.floor(x * 8);
    const row = Math.floor(y * 8);
    const isLeaf = Math.hypot(((x * 8) % 1) - 0.5, ((y * 8) % 1) - 0.5) < 0.62;
    return shaded([96, 140, 78], 0.7 + 0.5 * grain(column, row), isLeaf ? 255 : 0);
  },
  /** The image contains only the threads. Between them, the colour of the surface is visible. */
  'Woven.png': (x, y) => {
    const isThread = (x * 8) % 1 < 0.35 !== (y * 8) % 1 < 0.35;
    return [235, 235, 230, isThread ? 150 : 0];
  },
};

function pictureOf(colourAt: (x: number, y: number) => Colour): Buffer {
  const png = new PNG({ width: SIZE, height: SIZE });
  for (let pixel = 0; pixel < SIZE * SIZE; pixel += 1) {
    const [red, green, blue, alpha = 255] = colourAt((pixel % SIZE) / SIZE, Math.floor(pixel / SIZE) / SIZE);
    png.data.set(
      [red, green, blue, alpha].map((part) => Math.min(255, part)),
      pixel * 4,
    );
  }
  return PNG.sync.write(png);
}

let folder = '';

/** Returns the folder of the library with its textures, which the first call creates. */
export function libraryFolder(): string {
  if (folder !== '') return folder;
  folder = join(tmpdir(), 'dolva-simulated-library');
  mkdirSync(join(folder, 'Textures'), { recursive: true });
  for (const [name, colourAt] of Object.entries(pictures)) {
    writeFileSync(join(folder, 'Textures', name), pictureOf(colourAt));
  }
  return folder;
}
