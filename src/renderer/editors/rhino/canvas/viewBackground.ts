import { Color, SRGBColorSpace } from 'three';
import type { RhinoDisplaySettings } from '../editorTypes';

type Background = Pick<RhinoDisplaySettings, 'background' | 'colors'>;

export function viewBackground({ background, colors: [one, two, three, four] }: Background): string {
  switch (background) {
    case 'app':
      return 'var(--canvas)';
    case 'solid':
      return one;
    case 'gradient2':
      return `linear-gradient(to bottom, ${one}, ${two})`;
    case 'gradient4':
      return `conic-gradient(from 45deg, ${[two, four, three, one, two].join(', ')})`;
    case 'transparent':
      return 'repeating-conic-gradient(#cfd1d6 0 25%, #eceef1 0 50%) 0 0 / 16px 16px';
  }
}

/** Number of colours that each background uses. */
const COLORS = { solid: 1, gradient2: 2, gradient4: 4 } as const;

/** Whether a background is so dark that dark lines would be invisible. */
export function isDarkBackground({ background, colors }: Background, isDarkTheme: boolean): boolean {
  if (background === 'app') return isDarkTheme;
  if (background === 'transparent') return false;
  const used = colors.slice(0, COLORS[background]);
  const lightness = used.map((color) => new Color(color).getHSL({ h: 0, s: 0, l: 0 }, SRGBColorSpace).l);
  return lightness.reduce((sum, value) => sum + value, 0) / used.length < 0.4;
}
