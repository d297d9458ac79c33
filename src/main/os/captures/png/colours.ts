import type { Picture } from '../../../../shell/shell';

/** Rows of bytes in the order that PNG wants: red, green, blue and, where there is any, alpha. */
export interface ColourRows {
  readonly bytes: Uint8Array;
  readonly bytesPerPixel: 3 | 4;
  readonly bytesPerRow: number;
}

/** The system multiplies alpha into the colours; a PNG keeps them apart. */
export function toColourRows({ width, height, pixels }: Picture): ColourRows {
  const bytesPerPixel = isOpaque(pixels) ? 3 : 4;
  const bytesPerRow = width * bytesPerPixel;
  const bytes = new Uint8Array(bytesPerRow * height);
  for (let from = 0, to = 0; from < pixels.length; from += 4, to += bytesPerPixel) {
    const alpha = pixels[from + 3] ?? 0;
    const factor = alpha === 0 ? 1 : 255 / alpha;
    for (let channel = 0; channel < 3; channel += 1) {
      bytes[to + channel] = Math.min(255, Math.round((pixels[from + 2 - channel] ?? 0) * factor));
    }
    if (bytesPerPixel === 4) bytes[to + 3] = alpha;
  }
  return { bytes, bytesPerPixel, bytesPerRow };
}

function isOpaque(pixels: Uint8Array): boolean {
  for (let alpha = 3; alpha < pixels.length; alpha += 4) if (pixels[alpha] !== 255) return false;
  return true;
}
