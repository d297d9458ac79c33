import { fillRuleOf, traceArc, traceDot, traceLine, traceRings } from '../../plans/draw/screen';
import type { PlanDrawable, PlanHit, PlanScene, PlanView } from '../../plans/planTypes';
import { textBlockBox } from '../../plans/scene/texts';
import { tagRadius } from '../shot/drawShotOverlay';
import { PICK_SCALE, type PickImage, pickSize } from '../shot/pickedElements';
import { shotCanvas } from '../shot/shotCanvas';

/**
 * Spreads element numbers over all colours, so that blended colours at edges rarely match another element.
 */
const ID_HASH = 10368889;
const COLOURS = 2 ** 24;
const LINE = 1.5;

/**
 * Finds out which element each pixel shows. The result refers to elements by their index in `guids`.
 * `isLayered` is used for drawings in which later elements cover earlier ones, such as sections.
 */
export function pickDrawing(
  { hits, drawables }: Pick<PlanScene, 'hits' | 'drawables'>,
  { scale, ox, oy }: PlanView,
  width: number,
  height: number,
  isLayered: boolean,
): PickImage & { readonly guids: readonly string[] } {
  const size = { width: pickSize(width), height: pickSize(height) };
  const { context } = shotCanvas(size.width, size.height, 'No 2D canvas for the element pass');
  const view = { scale: scale * PICK_SCALE, ox: ox * PICK_SCALE, oy: oy * PICK_SCALE };
  const guids = [...new Set(hits.map(({ element }) => element))];
  const codes = new Map(guids.map((guid, place) => [guid, ((place + 1) * ID_HASH) % COLOURS]));
  const places = new Map([...codes.values()].map((code, place) => [code, place]));

  context.fillStyle = '#000000';
  context.fillRect(0, 0, size.width, size.height);
  context.lineWidth = LINE;
  context.lineJoin = 'round';
  const takeColourOf = (element: string) => {
    const colour = `#${(codes.get(element) ?? 0).toString(16).padStart(6, '0')}`;
    context.fillStyle = colour;
    context.strokeStyle = colour;
  };
  if (isLayered) {
    for (const drawable of drawables) {
      takeColourOf(drawable.element);
      paint(context, view, drawable);
    }
  } else {
    // Small elements are drawn last, so that they stay visible.
    for (const hit of [...hits].sort((one, other) => other.area - one.area)) {
      takeColourOf(hit.element);
      paintHit(context, view, hit);
    }
  }

  const { data } = context.getImageData(0, 0, size.width, size.height);
  const elements = new Int32Array(size.width * size.height);
  for (let at = 0; at < elements.length; at += 1) {
    const red = data[at * 4] ?? 0;
    const green = data[at * 4 + 1] ?? 0;
    const blue = data[at * 4 + 2] ?? 0;
    elements[at] = places.get((red << 16) | (green << 8) | blue) ?? -1;
  }
  const covering = coveringTexts(drawables, view, size, tagRadius(width) * PICK_SCALE);
  return { ...size, elements, guids, covering };
}

function paintHit(context: CanvasRenderingContext2D, view: PlanView, hit: PlanHit): void {
  traceRings(
    context,
    view,
    hit.rings.filter((ring) => ring.length > 1),
  );
  context.fill(fillRuleOf(hit));
  context.stroke();
}

/** Draws a drawable as in the drawing, but in a single colour. */
function paint(context: CanvasRenderingContext2D, view: PlanView, drawable: PlanDrawable): void {
  switch (drawable.kind) {
    case 'polygon': {
      const { fill, rings, rule = 'evenodd' } = drawable;
      if (fill.kind === 'none' && !fill.background) return;
      traceRings(context, view, rings);
      context.fill(rule);
      return;
    }
    case 'text':
      traceRings(context, view, [textBlockBox(drawable)]);
      context.fill();
      return;
    case 'dot':
      traceDot(context, view, drawable.at, LINE);
      context.fill();
      return;
    case 'arc':
      traceArc(context, view, drawable);
      context.stroke();
      return;
    default: {
      const lines = drawable.kind === 'path' ? [drawable.points] : drawable.edges.map(({ a, b }) => [a, b]);
      context.beginPath();
      for (const line of lines) traceLine(context, view, line, 'closed' in drawable && drawable.closed);
      context.stroke();
    }
  }
}

/** Returns the pixels at which a tag would cover a text. */
function coveringTexts(
  drawables: readonly PlanDrawable[],
  view: PlanView,
  { width, height }: Pick<PickImage, 'width' | 'height'>,
  radius: number,
): Uint8Array {
  const { context } = shotCanvas(width, height, 'No 2D canvas for the texts');
  context.lineWidth = 2 * radius;
  context.lineJoin = 'round';
  for (const drawable of drawables) {
    if (drawable.kind !== 'text') continue;
    const { position, lines, minPx = 0 } = drawable;
    // Texts with `minPx` are enlarged to a readable size.
    const least = (Math.min(...lines.map(({ size }) => size)) * view.scale) / PICK_SCALE;
    const grown = Math.max(1, minPx / least);
    const box = textBlockBox(drawable).map(({ x, y }) => ({
      x: position.x + (x - position.x) * grown,
      y: position.y + (y - position.y) * grown,
    }));
    traceRings(context, view, [box]);
    context.fill();
    context.stroke();
  }
  const { data } = context.getImageData(0, 0, width, height);
  return Uint8Array.from({ length: width * height }, (_, at) => (data[at * 4 + 3] ? 1 : 0));
}
