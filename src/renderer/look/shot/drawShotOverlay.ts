import type { LegendEntry } from '../../../shared/records/look';
import { lengthText } from '../../kit/text/typedNumber';
import { FOCUS } from './typeColours';

const INK = '#1d2129';
const WHITE = '#ffffff';
const PANEL = 'rgba(255, 255, 255, 0.94)';
const PANEL_LINE = 'rgba(29, 33, 41, 0.22)';
const FONT = 'Inter, "Inter Variable", system-ui, -apple-system, "Segoe UI", sans-serif';

/** Image width to which the sizes below apply. Larger images have larger tags. */
const PLAIN_WIDTH = 1024;
const TAG_RADIUS = 10;

export const tagRadius = (width: number): number => TAG_RADIUS * Math.max(1, width / PLAIN_WIDTH);

export interface OverlayTag {
  readonly tag: number;
  readonly at: readonly [x: number, y: number];
  readonly focus: boolean;
}

/** Text and marks drawn over an image. */
export interface ShotOverlay {
  readonly title: string;
  readonly tags: readonly OverlayTag[];
  /** Whether a tag at this position would cover something that must stay readable. */
  readonly isCovering?: (at: OverlayTag['at']) => boolean;
  /** Direction of north in degrees, clockwise from the top of the image. Without it, there is no north arrow. */
  readonly north?: number;
  /** Size of a pixel in metres. If it is above 0, the image gets a scale bar. */
  readonly metresPerPixel?: number;
  readonly legend?: readonly LegendEntry[];
}

type Context = CanvasRenderingContext2D;

export function drawShotOverlay(
  ctx: Context,
  { title, tags, isCovering, north, metresPerPixel = 0, legend = [] }: ShotOverlay,
): void {
  const pen = new OverlayPen(ctx);
  ctx.save();
  ctx.textBaseline = 'middle';
  pen.tags(tags, isCovering);
  pen.title(title);
  if (north !== undefined) pen.northArrow((north * Math.PI) / 180);
  if (metresPerPixel > 0) pen.scaleBar(metresPerPixel);
  if (legend.length > 0) pen.legend(legend);
  ctx.restore();
}

class OverlayPen {
  readonly #width: number;
  readonly #height: number;
  readonly #scale: number;

  constructor(private readonly ctx: Context) {
    this.#width = ctx.canvas.width;
    this.#height = ctx.canvas.height;
    this.#scale = Math.max(1, this.#width / PLAIN_WIDTH);
  }

  #font(weight: number, size: number): void {
    this.ctx.font = `${weight} ${size * this.#scale}px ${FONT}`;
  }

  #panel(x: number, y: number, width: number, height: number, radius: number): void {
    const { ctx } = this;
    ctx.beginPath();
    ctx.roundRect(x, y, width, height, radius * this.#scale);
    this.#fillPanel();
  }

  #fillPanel(): void {
    const { ctx } = this;
    ctx.fillStyle = PANEL;
    ctx.fill();
    ctx.strokeStyle = PANEL_LINE;
    ctx.lineWidth = this.#scale;
    ctx.stroke();
  }

  #text(text: string, x: number, y: number, align: CanvasTextAlign, colour: string, widest?: number): void {
    const { ctx } = this;
    ctx.textAlign = align;
    ctx.fillStyle = colour;
    ctx.fillText(text, x, y, widest);
  }

  tags(tags: readonly OverlayTag[], isCovering: ShotOverlay['isCovering']): void {
    const radius = tagRadius(this.#width);
    const labels = placeTagLabels(
      tags.map(({ at }) => at),
      radius,
      this.#width,
      this.#height,
      isCovering,
    );
    tags.forEach((tag, index) => {
      this.#tag(tag, labels[index] ?? tag.at, radius);
    });
  }

  #tag({ tag, at, focus }: OverlayTag, [x, y]: OverlayTag['at'], radius: number): void {
    const ctx = this.ctx;
    const s = this.#scale;
    if (Math.hypot(x - at[0], y - at[1]) > 1) {
      ctx.strokeStyle = focus ? FOCUS : INK;
      ctx.fillStyle = ctx.strokeStyle;
      ctx.lineWidth = 1.25 * s;
      ctx.beginPath();
      ctx.moveTo(...at);
      ctx.lineTo(x, y);
      ctx.stroke();
      ctx.beginPath();
      ctx.arc(...at, 2.2 * s, 0, 2 * Math.PI);
      ctx.fill();
    }
    const text = String(tag);
    this.#font(700, text.length > 2 ? 9.5 : 11);
    const width = Math.max(2 * radius, ctx.measureText(text).width + 8 * s);
    ctx.beginPath();
    ctx.roundRect(x - width / 2, y - radius, width, 2 * radius, radius);
    ctx.fillStyle = focus ? FOCUS : WHITE;
    ctx.fill();
    ctx.strokeStyle = focus ? WHITE : INK;
    ctx.lineWidth = 1.5 * s;
    ctx.stroke();
    this.#text(text, x, y + 0.5 * s, 'center', focus ? WHITE : INK);
  }

  title(title: string): void {
    const s = this.#scale;
    this.#font(600, 12.5);
    const width = Math.min(this.#width - 16 * s, this.ctx.measureText(title).width + 16 * s);
    this.#panel(8 * s, 8 * s, width, 24 * s, 6);
    this.#text(title, 16 * s, 20.5 * s, 'left', INK, width - 16 * s);
  }

  northArrow(angle: number): void {
    const ctx = this.ctx;
    const s = this.#scale;
    const x = this.#width - 26 * s;
    const y = 30 * s;
    ctx.beginPath();
    ctx.arc(x, y, 17 * s, 0, 2 * Math.PI);
    this.#fillPanel();
    const turned = (right: number, down: number) =>
      [
        x + (right * Math.cos(angle) - down * Math.sin(angle)) * s,
        y + (right * Math.sin(angle) + down * Math.cos(angle)) * s,
      ] as const;
    ctx.beginPath();
    ctx.moveTo(...turned(0, -12));
    ctx.lineTo(...turned(6, 6));
    ctx.lineTo(...turned(0, 2));
    ctx.lineTo(...turned(-6, 6));
    ctx.closePath();
    ctx.fillStyle = INK;
    ctx.fill();
    this.#font(700, 9);
    this.#text('N', ...turned(0, 12), 'center', INK);
  }

  scaleBar(metresPerPixel: number): void {
    const ctx = this.ctx;
    const s = this.#scale;
    const length = niceScaleLength(metresPerPixel * this.#width * 0.22);
    const bar = length / metresPerPixel;
    const label = length >= 1 ? `${length} m` : lengthText(length);
    this.#font(600, 11);
    const x = 12 * s;
    const y = this.#height - 16 * s;
    this.#panel(x - 4 * s, y - 12 * s, bar + ctx.measureText(label).width + 26 * s, 22 * s, 5);
    ctx.fillStyle = INK;
    ctx.fillRect(x, y - 2 * s, bar, 4 * s);
    for (const end of [x, x + bar]) ctx.fillRect(end - 0.75 * s, y - 6 * s, 1.5 * s, 12 * s);
    this.#text(label, x + bar + 10 * s, y, 'left', INK);
  }

  legend(entries: readonly LegendEntry[]): void {
    const ctx = this.ctx;
    const s = this.#scale;
    this.#font(500, 11);
    const widest = Math.max(...entries.map(({ type }) => ctx.measureText(type).width));
    const width = Math.min(this.#width * 0.4, widest + 34 * s);
    const height = entries.length * 16 * s + 10 * s;
    const left = this.#width - 8 * s - width;
    const top = this.#height - 8 * s - height;
    this.#panel(left, top, width, height, 6);
    entries.forEach(({ type, color }, row) => {
      const middle = top + (5 + row * 16 + 8) * s;
      ctx.fillStyle = color;
      ctx.fillRect(left + 8 * s, middle - 5 * s, 10 * s, 10 * s);
      this.#text(type, left + 24 * s, middle, 'left', INK, width - 30 * s);
    });
  }
}

/** Returns the positions of the tags: at their anchors, or next to them if the place is taken. */
export function placeTagLabels(
  anchors: readonly OverlayTag['at'][],
  radius: number,
  width: number,
  height: number,
  isCovering: ShotOverlay['isCovering'] = () => false,
): readonly OverlayTag['at'][] {
  const placed: OverlayTag['at'][] = [];
  const isFree = ([x, y]: OverlayTag['at']) =>
    x > radius &&
    x < width - radius &&
    y > radius &&
    y < height - radius &&
    placed.every(([otherX, otherY]) => Math.hypot(x - otherX, y - otherY) >= 2.1 * radius) &&
    !isCovering([x, y]);
  const within = (value: number, size: number) => Math.min(Math.max(value, radius), size - radius);
  for (const anchor of anchors) {
    let spot = isFree(anchor) ? anchor : undefined;
    for (let ring = 1; ring <= 4 && !spot; ring += 1) {
      for (let eighth = 0; eighth < 8 && !spot; eighth += 1) {
        const angle = (eighth / 8) * 2 * Math.PI + 0.4 * ring;
        const distance = 2.2 * radius * ring;
        const beside = [
          anchor[0] + Math.cos(angle) * distance,
          anchor[1] + Math.sin(angle) * distance,
        ] as const;
        if (isFree(beside)) spot = beside;
      }
    }
    placed.push(spot ?? [within(anchor[0], width), within(anchor[1], height)]);
  }
  return placed;
}

/** Returns the largest value of the series 1, 2, 5, 10, 20 … that is not larger than the given length. */
export function niceScaleLength(length: number): number {
  if (!(length > 0)) return 1;
  const power = 10 ** Math.floor(Math.log10(length));
  return [5 * power, 2 * power].find((nice) => nice <= length) ?? power;
}
